/*
 * Ties one Composer to a React page. The composer holds the state: it starts from the drafts kept
 * for the video and writes them back through `keep`, and the hook hands on its composition and
 * drafts. What it needs from the page is renewed as the page renders, while the composer itself
 * stays the same.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { videoSrcOf } from '../../../shared/media-paths.ts';
import type { ReviewProps } from '../review-parts.ts';
import { useMatchFacts } from '../use-match-facts.ts';
import { Composer } from './composer.ts';
import { takePicture } from './take-picture.ts';
import { type KeptDraft, keptDrafts } from './unfinished.ts';
import type { ClockLabel } from './use-note-clock.ts';

/** The page's composer, which takes its pictures and what is drawn on them from the page. */
export function useComposer(page: ReviewProps, labelAt: (seconds: number) => ClockLabel) {
  const { match, snapshot, now, pen } = page;
  const { rounds } = useMatchFacts(match.path, snapshot);
  const videoSrc = videoSrcOf(match.path);
  const [composer] = useState(() => {
    const keep = (unfinished: readonly KeptDraft[]) => keptDrafts.set(videoSrc, unfinished);
    return new Composer({ videoSrc, now, kept: keptDrafts.get(videoSrc), keep });
  });
  // Without a dependency list this runs after every render, so that a picture is taken with the
  // latest page, rounds and labels.
  useEffect(() => {
    const camera = { ...page, rounds, roundAt: (seconds: number) => labelAt(seconds).number };
    composer.setPage({ takePicture: (at) => takePicture(camera, at), pause: () => page.video?.pause() });
  });
  useEffect(() => pen.subscribe(() => composer.adopt()), [pen, composer]);
  // What is being written outlives the page as its draft.
  useEffect(() => () => composer.close(), [composer]);
  const composition = useSyncExternalStore(composer.subscribe, composer.get);
  const drafts = useSyncExternalStore(composer.subscribe, composer.getDrafts);
  return { composer, composition, drafts };
}
