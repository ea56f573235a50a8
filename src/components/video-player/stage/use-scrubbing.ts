/*
 * Reports a seek only once it has lasted 200 ms, by starting a timer when seeking begins and
 * dropping it when the seek ends, the video is emptied or an error comes.
 */
import { useEffect, useState } from 'react';
import { useVideo, type VideoHolder } from '../playback/video-holder.ts';

/** Most seeks are over before anyone could read a word about them. */
const delayMs = 200;

/** True while a seek takes its time. */
export function useScrubbing(holder: VideoHolder): boolean {
  const video = useVideo(holder);
  const [scrubbed, setScrubbed] = useState<HTMLVideoElement | null>(null);
  useEffect(() => {
    if (!video) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const listening = new AbortController();
    const { signal } = listening;
    const end = () => {
      clearTimeout(timer);
      timer = undefined;
      setScrubbed(null);
    };
    // Further seeks during a drag keep the running timer, so they don't put off the report.
    video.addEventListener('seeking', () => (timer ??= setTimeout(setScrubbed, delayMs, video)), { signal });
    for (const event of ['seeked', 'emptied', 'error']) video.addEventListener(event, end, { signal });
    return () => {
      listening.abort();
      clearTimeout(timer);
    };
  }, [video]);
  // Compared with the current video, so a state left over from a former one doesn't count.
  return video !== null && scrubbed === video;
}
