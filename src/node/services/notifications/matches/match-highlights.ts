/*
 * Finds the moments of a match worth showing to its player. Multi-kills and won clutches come from
 * the recorded events, special single kills from the demo. They all get a weight on one common
 * scale, and after sorting by it only the heaviest of each round is kept. Wall-clock times are
 * turned into seconds of the video on the way.
 */
import type { PovKill } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEventOf } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { ownNameTest } from '../../library/sidecar/pov-player.ts';

/** Times in seconds of the video. */
export type Highlight = {
  kind: 'kills' | 'clutch' | 'feat';
  round: number;
  /** As a heading: "Ace in round 12". */
  title: string;
  /** Within a sentence: "an ace". */
  label: string;
  /**
   * Compared across all three kinds, so a change to one table shifts its rank against the others.
   */
  weight: number;
  start: number;
  end: number;
  /** The moment that makes the best picture. */
  frame: number;
  killTimes: number[];
};

/** The more unlikely, the heavier. */
const killWeights = [0, 0, 20, 60, 80, 100];
/**
 * Indexed by the number of opponents, up to 5. A 1v3 weighs 70, which beats a 3K at 60 but loses
 * to a 4K at 80.
 */
const clutchWeights = [0, 15, 45, 70, 85, 95];
const noScopeWeight = 40;

/**
 * One kill has no entry, which is how rounds with a single kill drop out.
 */
const multiKills: Record<number, [title: string, label: string]> = {
  2: ['2K', '2 kills'],
  3: ['3K', '3 kills'],
  4: ['4K', '4 kills'],
  5: ['Ace', 'an ace'],
};

type Feat = { title: string; label: string; weight: number };

/**
 * The first match wins, so the order matters: a no-scope that also went through a wall is called a
 * no-scope.
 */
function featOf({ noscope, throughSmoke, penetrated, attackerBlind }: PovKill): Feat | null {
  if (noscope && throughSmoke) {
    return { title: 'No-scope through smoke', label: 'a no-scope through smoke', weight: noScopeWeight + 2 };
  }
  if (noscope) return { title: 'No-scope kill', label: 'a no-scope', weight: noScopeWeight };
  if (throughSmoke) return { title: 'Kill through smoke', label: 'a kill through smoke', weight: 30 };
  if (penetrated) return { title: 'Wallbang', label: 'a wallbang', weight: 28 };
  if (attackerBlind) return { title: 'Kill while flashed', label: 'a kill while flashed', weight: 25 };
  return null;
}

/** The best moment of each round that has one, the best of all first. */
export function matchHighlights({ events, demo, videoStartTime }: Sidecar, povName: string | undefined): Highlight[] {
  // Without the start of the video no wall-clock time can be placed in it.
  if (!videoStartTime) return [];
  const secondsOf = (wallMs: number) => (wallMs - videoStartTime) / 1000;
  const isOwn = ownNameTest(demo, povName);
  // Leaves out rounds below 1, events marked as derived and those of other players.
  const own = <Type extends 'kill' | 'clutchStart' | 'clutchWin'>(type: Type) =>
    events.filter(
      (event): event is MatchEventOf<Type> =>
        event.type === type &&
        event.round >= 1 &&
        !event.derived &&
        isOwn((event as { playerName: string }).playerName),
    );
  const found: Highlight[] = [];
  // Needs at least one kill time, in ascending order, as the first and last become start and end.
  const add = (highlight: Omit<Highlight, 'start' | 'end' | 'frame'>) => {
    const { killTimes } = highlight;
    const end = killTimes.at(-1)!;
    found.push({ ...highlight, start: killTimes[0]!, end, frame: end });
  };

  const killsByRound = Map.groupBy(own('kill'), ({ round }) => round);
  for (const [round, kills] of killsByRound) {
    // More than five kills are treated as five, the last entry of both tables.
    const count = Math.min(kills.length, 5);
    const words = multiKills[count];
    if (!words) continue;
    const killTimes = kills.map(({ timestamp }) => secondsOf(timestamp));
    const [title, label] = words;
    add({ kind: 'kills', round, title: `${title} in round ${round}`, label, weight: killWeights[count]!, killTimes });
  }
  const starts = own('clutchStart');
  for (const { round, clutchSize, timestamp } of own('clutchWin')) {
    const size = Math.max(1, clutchSize);
    // The latest start of this round that isn't after the win. Without one, 0 lets all kills of
    // the round count.
    const startedAt = starts.findLast((start) => start.round === round && start.timestamp <= timestamp)?.timestamp ?? 0;
    const kills = killsByRound.get(round) ?? [];
    const inClutch = kills.filter((kill) => kill.timestamp >= startedAt);
    // With kills at 70, 80 and 81 and a clutch from 75, only 80 and 81 remain. If none fell during
    // the clutch, the whole round's kills are used, and a round without kills gives no highlight.
    const killTimes = (inClutch.length > 0 ? inClutch : kills).map((kill) => secondsOf(kill.timestamp));
    if (killTimes.length === 0) continue;
    const weight = clutchWeights[Math.min(size, 5)]!;
    add({
      kind: 'clutch',
      round,
      title: `Won a 1v${size} in round ${round}`,
      label: `a 1v${size} clutch`,
      weight,
      killTimes,
    });
  }
  for (const kill of demo?.povKills ?? []) {
    const feat = featOf(kill);
    if (feat) add({ kind: 'feat', round: kill.round, ...feat, killTimes: [secondsOf(kill.wallMs)] });
  }

  // On equal weight the later round comes first, then the later end.
  const bestFirst = found.toSorted((a, b) => b.weight - a.weight || b.round - a.round || b.end - a.end);
  const rounds = new Set<number>();
  // `add` answers the set, which is truthy, so the first highlight of a round passes and marks the
  // round as taken.
  return bestFirst.filter(({ round }) => !rounds.has(round) && rounds.add(round));
}
