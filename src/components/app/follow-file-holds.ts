import { mediaAddressOf } from '../../shared/media-paths.ts';
import { playPath, preloadedVideos, releasedVideos } from '../video-player/playback/video-elements.ts';
import { OpenFiles } from './open-files.ts';
import { mediaUrl } from './rpc/media-url.ts';
import { client } from './rpc/procedures.ts';

/** The main process can't replace or delete a file that the window has open. */
export function followFileHolds() {
  const held = new OpenFiles({
    videos: () => [...document.querySelectorAll('video'), ...preloadedVideos],
    released: releasedVideos,
    addressOf: (videoPath) => mediaUrl(mediaAddressOf(videoPath)),
    play: playPath,
  });
  client.video.fileHolds.subscribe(undefined, {
    onData: (holds) => {
      held.take(holds);
      // Without the answer the main process goes on after a moment.
      if (holds.videoPaths.length > 0) client.video.closedFiles.mutate(holds).catch(() => {});
    },
    onError: (error) => console.error('video.fileHolds ended:', error),
  });
}
