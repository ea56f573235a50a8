import { useEffect, useEffectEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { ReviewProgress } from '../../../shared/records/sidecar.ts';
import type { Playback } from './playback.ts';

/** A match watched this close to its end begins anew. */
const finishedSeconds = 15;

export const resumeSeconds = ({ watchedSeconds, totalSeconds }: ReviewProgress) =>
  watchedSeconds < totalSeconds - finishedSeconds ? watchedSeconds : 0;

/**
 * An opened match plays at once, from where the user left it. An address with a `time` begins there instead, once:
 * it loses what it asked for, so that a reload stays where it is.
 */
export function useStartPlace(playback: Playback, match: LibraryVideo) {
  const { pathname, search } = useLocation();
  const navigate = useNavigate();

  const begin = useEffectEvent(() => {
    const { reviewProgress } = match;
    if (new URLSearchParams(search).has('time')) return;
    if (reviewProgress) playback.seek(resumeSeconds(reviewProgress));
    playback.play();
  });
  useEffect(() => begin(), [match.path]);

  useEffect(() => {
    const query = new URLSearchParams(search);
    const asked = query.get('time');
    if (asked === null) return;
    const seconds = Number(asked);
    if (asked !== '' && Number.isFinite(seconds)) playback.seek(Math.max(0, seconds));
    if (query.has('play')) playback.play();
    for (const name of ['time', 'play', 'note']) query.delete(name);
    void navigate({ pathname, search: query.toString() }, { replace: true });
  }, [playback, pathname, search, navigate]);
}
