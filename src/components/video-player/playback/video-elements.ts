import { videoSrcOf } from '../../../shared/media-paths.ts';
import { mediaUrl } from '../../app/rpc/media-url.ts';
import { playableAddress } from './video-source.ts';

/** Elements outside the page that may have a file open. */
export const preloadedVideos = new Set<HTMLVideoElement>();

/** Elements whose file the main process has asked back: they get none until it is done with it. */
export const releasedVideos = new WeakSet<HTMLVideoElement>();

export function createVideo(): HTMLVideoElement {
  const video = document.createElement('video');
  // Its pictures may be copied into notes then, also where the file comes from another address than the page.
  video.crossOrigin = 'anonymous';
  // With 'auto' the browser reads far ahead before it shows anything: a long match opened twice as slowly.
  video.preload = 'metadata';
  video.playsInline = true;
  video.disablePictureInPicture = true;
  video.tabIndex = -1;
  Object.assign(video.style, { display: 'block', width: '100%', height: '100%' });
  return video;
}

/** Gives the element its file, unless someone else feeds it or the file has been asked back. */
export function playPath(video: HTMLVideoElement, path: string | undefined) {
  if (path === undefined) delete video.dataset.videoPath;
  else video.dataset.videoPath = path;
  if ((path !== undefined && video.dataset.progressivePov === path) || releasedVideos.has(video)) return;
  const address = path === undefined ? null : mediaUrl(playableAddress(videoSrcOf(path)));
  // A file that was rewritten meanwhile has a mark behind its address.
  if (address === (video.getAttribute('src')?.split('#')[0] ?? null)) return;
  if (address) video.src = address;
  else {
    video.removeAttribute('src');
    video.load();
  }
}

/** Takes the element out of the page for good. One that is only forgotten keeps its file open. */
export function discardVideo(video: HTMLVideoElement) {
  video.remove();
  playPath(video, undefined);
}
