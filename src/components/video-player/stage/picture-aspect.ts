import { displayAspect, setPictureFill, shouldFillWide } from './picture-rect.ts';

/** Keeps `--picture-aspect` of the stage true to the video in the box. Answers how to stop. */
export function followPictureAspect(box: HTMLElement, stretchNarrow: boolean): () => void {
  const read = () => {
    const video = box.querySelector('video');
    if (!video?.videoWidth || !video.videoHeight) return;
    const aspect = video.videoWidth / video.videoHeight;
    setPictureFill(video, shouldFillWide(aspect, stretchNarrow));
    const stage = box.closest<HTMLElement>('[data-picture-stage]') ?? box;
    stage.style.setProperty('--picture-aspect', String(displayAspect(aspect, stretchNarrow)));
  };
  read();
  const changes = new MutationObserver(read);
  changes.observe(box, { childList: true, subtree: true });
  // Media events don't bubble.
  const events = ['loadedmetadata', 'resize'];
  for (const event of events) box.addEventListener(event, read, true);
  return () => {
    changes.disconnect();
    for (const event of events) box.removeEventListener(event, read, true);
  };
}
