import { useEffect, useEffectEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { idInAddress } from '../../app/addresses.ts';
import { remembered } from '../../app/window-memory.ts';
import type { Playback } from './playback.ts';
import { warmUpVideo } from './warm-up.ts';

/** A match left this close to its end begins anew. */
const finishedSeconds = 15;
const keptMatches = 100;
const keepEveryMs = 5000;

/** Where the user left each match, in seconds; the last one at the end. */
const places = remembered<Record<string, number>>('tolvanex.places.v1', {});

function keepPlace(videoPath: string, seconds: number) {
  const { [videoPath]: _, ...others } = places.get();
  places.set({ ...Object.fromEntries(Object.entries(others).slice(1 - keptMatches)), [videoPath]: seconds });
}

/** Opens a match that is about to be clicked, at the place where it will play. */
export function warmUpMatch(videoPath: string) {
  const shown = document.querySelector<HTMLVideoElement>('[data-picture-box] video');
  if (shown?.dataset.videoPath !== videoPath) warmUpVideo(videoPath, places.get()[videoPath] ?? 0);
}

/** Keeps the place of the match while it is watched. */
function useKeepPlace(video: HTMLVideoElement | null, videoPath: string) {
  useEffect(() => {
    if (!video) return undefined;
    let place: number | undefined;
    let keptAtMs = performance.now();
    const keep = () => {
      if (place === undefined) return;
      keptAtMs = performance.now();
      keepPlace(videoPath, place);
    };
    const onTime = ({ type }: Event) => {
      // A file that is being replaced stands at 0 for a moment.
      if (video.dataset.videoPath !== videoPath || !(video.duration > 0)) return;
      place = video.currentTime < video.duration - finishedSeconds ? video.currentTime : 0;
      if (type === 'pause' || performance.now() - keptAtMs >= keepEveryMs) keep();
    };
    const listening = new AbortController();
    for (const event of ['timeupdate', 'pause']) video.addEventListener(event, onTime, { signal: listening.signal });
    return () => {
      listening.abort();
      keep();
    };
  }, [video, videoPath]);
}

/**
 * An opened match plays at once, from where the user left it; one that the user only comes back to waits. An address
 * with a `time` begins there instead, once: it loses what it asked for, so that a reload stays where it is.
 */
export function useStartPlace(playback: Playback, video: HTMLVideoElement | null, videoPath: string) {
  const { pathname, search, state } = useLocation();
  const navigate = useNavigate();
  // The app shows a new match by itself, and the rail leads back to the last one: neither must make a sound.
  const isReturn = (state as { isReturn?: boolean } | null)?.isReturn === true;
  const isChosen = idInAddress(pathname) !== undefined && !isReturn;
  useKeepPlace(video, videoPath);

  const begin = useEffectEvent((act: () => void) => {
    if (!new URLSearchParams(search).has('time')) act();
  });
  useEffect(() => begin(() => playback.seek(places.get()[videoPath] ?? 0)), [playback, videoPath]);
  // A match that is chosen while it is shown goes on from where it stands.
  useEffect(() => begin(() => isChosen && playback.play()), [playback, videoPath, isChosen]);

  useEffect(() => {
    const query = new URLSearchParams(search);
    const asked = query.get('time');
    if (asked === null) return;
    const seconds = Number(asked);
    if (asked !== '' && Number.isFinite(seconds)) playback.seek(seconds);
    if (query.has('play')) playback.play();
    // Asked for another place meanwhile: that address must not be lost.
    if (!window.location.hash.endsWith(search)) return;
    for (const name of ['time', 'play', 'note']) query.delete(name);
    void navigate({ pathname, search: query.toString() }, { replace: true });
  }, [playback, pathname, search, navigate]);
}
