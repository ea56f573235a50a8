/*
 * Keeps which moment was opened last and binds the two jump shortcuts. A jump starts from the
 * video's present time, not from the moment opened last, so it stays right after the user has
 * moved the video. The list reports what it shows through `setListed`.
 */
import { useState } from 'react';
import { useShortcut } from '../../../keys/use-shortcut.ts';
import type { ReviewProps } from '../../review-parts.ts';
import { nextTarget } from '../../timeline/jump-targets.ts';
import { type MomentStop, panelParts } from '../panel-parts.ts';

type Opened = { id: string; fromKeyboard: boolean };

/** The keys go through the moments in time order: those that are listed, else all. */
export function useMomentKeys(page: ReviewProps, showTab: () => void) {
  const { seek, now } = page;
  const all = panelParts.useMoments(page);
  const [listed, setListed] = useState<readonly MomentStop[]>();
  const [opened, setOpened] = useState<Opened>();
  const open = ({ id, seconds }: MomentStop, fromKeyboard = false) => {
    setOpened({ id, fromKeyboard });
    seek(seconds);
  };
  const go = (direction: 1 | -1) => {
    // Sorts a copy, as the lists belong to others and needn't be in time order.
    const stops = (listed ?? all).toSorted((a, b) => a.seconds - b.seconds);
    const target = nextTarget(
      stops.map(({ seconds }) => seconds),
      now(),
      direction,
    );
    // The target is a time, not a moment: of two at the same second, the first in the sorted list
    // is opened.
    const stop = stops.find(({ seconds }) => seconds === target);
    if (!stop) return;
    showTab();
    open(stop, true);
  };
  // Depends on all moments, not the listed ones; with an empty list the keys stay bound but `go`
  // finds no stop.
  const options = { enabled: all.length > 0 };
  useShortcut('jump.prevMoment', () => go(-1), options);
  useShortcut('jump.nextMoment', () => go(1), options);
  return { all, opened, open, setListed };
}
