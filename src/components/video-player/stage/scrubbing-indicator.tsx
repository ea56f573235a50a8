/*
 * Shows a short status over the picture during a slow seek. The scrubbing hook decides whether it
 * appears, and the buffered end compared with the playback position picks the word.
 */
import { useCallback, useSyncExternalStore } from 'react';
import { useVideo, type VideoHolder } from '../playback/video-holder.ts';
import { useScrubbing } from './use-scrubbing.ts';

function isLoading(video: HTMLVideoElement | null) {
  if (!video) return false;
  const { buffered, currentTime } = video;
  // With nothing buffered this is 0, so any later position counts as loading.
  const reached = buffered.length > 0 ? buffered.end(buffered.length - 1) : 0;
  return reached < currentTime;
}

/** Says that a picture is on its way while the user looks for a place. */
export function ScrubbingIndicator({ holder }: { holder: VideoHolder }) {
  const video = useVideo(holder);
  const isScrubbing = useScrubbing(holder);
  // Kept stable per video, because React subscribes anew whenever this function changes.
  const subscribe = useCallback(
    (read: () => void) => {
      video?.addEventListener('progress', read);
      return () => video?.removeEventListener('progress', read);
    },
    [video],
  );
  const loading = useSyncExternalStore(subscribe, () => isLoading(video));
  if (!isScrubbing) return null;
  return (
    <p
      role="status"
      className="pointer-events-none absolute inset-x-0 bottom-6 mx-auto w-fit rounded-md bg-popover/90 px-2 py-1"
    >
      {loading ? 'Loading' : 'Scrubbing'}
    </p>
  );
}
