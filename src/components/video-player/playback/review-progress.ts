import { useEffect } from 'react';
import { client } from '../../app/rpc/procedures.ts';

/** Each report is written into the match's file. */
const intervalMs = 10_000;

/** Keeps the match from being cleaned up under the user, also while it is paused. */
export function useShownMatch(videoPath: string) {
  useEffect(() => {
    const showing = client.video.showing.subscribe(
      { videoPath },
      { onError: (error) => console.error('video.showing ended:', error) },
    );
    return () => showing.unsubscribe();
  }, [videoPath]);
}

/** Tells the library how far the match has been watched. */
export function useReviewProgress(video: HTMLVideoElement | null, videoPath: string, enabled = true) {
  useEffect(() => {
    if (!video || !enabled) return undefined;
    let lastMs = performance.now();
    const report = (watchedSeconds: number) => {
      const totalSeconds = video.duration;
      if (!Number.isFinite(totalSeconds) || video.dataset.videoPath !== videoPath) return;
      lastMs = performance.now();
      client.video.updateReviewProgress.mutate({ videoPath, watchedSeconds, totalSeconds }).catch(() => {});
    };
    const onTime = () => {
      if (!video.paused && performance.now() - lastMs >= intervalMs) report(video.currentTime);
    };
    const onEnd = () => report(video.duration);
    const listening = new AbortController();
    const { signal } = listening;
    video.addEventListener('timeupdate', onTime, { signal });
    video.addEventListener('ended', onEnd, { signal });
    return () => listening.abort();
  }, [video, videoPath, enabled]);
}
