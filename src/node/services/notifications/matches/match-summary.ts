/*
 * Condenses a match's sidecar into a small summary and words notifications from it. Summaries
 * carry null for what isn't known, and each text leaves such parts out or uses a general phrase.
 * The announcement and the replay text share the same title parts, highlight sentence and click
 * target, so they lead to the same moment of a video.
 */
import { mapDisplayName } from '../../../../shared/maps/map-names.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { guessPovPlayerName, ownNameTest } from '../../library/sidecar/pov-player.ts';
import { type Highlight, matchHighlights } from './match-highlights.ts';

export type MatchSummary = {
  videoPath: string;
  /**
   * Null for a missing or empty id. Click targets then use the video's path instead.
   */
  videoId: string | null;
  /** As shown. */
  map: string | null;
  score: { own: number; other: number } | null;
  /**
   * Null when the events don't show that the match was followed, as opposed to a real 0–0.
   */
  line: { kills: number; deaths: number } | null;
  highlight: Highlight | null;
  /** Wall-clock ms; 0 when unknown. */
  endedAt: number;
};

/** Where a click on a notification leads. */
export type MatchTarget = { videoId: string; time?: number };

/** `sidecar` with its events repaired. */
export function matchSummary(
  videoPath: string,
  sidecar: Sidecar,
  { povPlayerName = guessPovPlayerName(sidecar) }: { povPlayerName?: string } = {},
): MatchSummary {
  const { metadata, events, demo } = sidecar;
  const { ctScore, tScore, playerTeam } = metadata ?? {};
  // All three are needed: without the player's team it is unclear which score is their own.
  const hasScore = typeof ctScore === 'number' && typeof tScore === 'number' && playerTeam !== undefined;
  const isOwn = ownNameTest(demo, povPlayerName);
  // Rounds below 1 don't count, the same rule the highlights follow.
  const count = (type: 'kill' | 'death') =>
    events.filter((event) => event.type === type && event.round >= 1 && isOwn(event.playerName)).length;
  const line = { kills: count('kill'), deaths: count('death') };
  // A recorded round start proves that events were captured, so zero kills and deaths can be shown
  // as a fact. Without one, at least one kill or death is needed.
  const isFollowed = events.some(({ type }) => type === 'roundStart') || line.kills + line.deaths > 0;
  return {
    videoPath,
    videoId: metadata?.id || null,
    map: metadata?.mapName ? mapDisplayName(metadata.mapName) : null,
    score: !hasScore ? null : playerTeam === 'T' ? { own: tScore, other: ctScore } : { own: ctScore, other: tScore },
    line: isFollowed ? line : null,
    highlight: matchHighlights(sidecar, povPlayerName)[0] ?? null,
    endedAt: metadata?.timestamp ?? 0,
  };
}

/** "Mirage 13–9", as far as it is known. */
function summaryTitle({ map, score }: MatchSummary): string {
  // A missing score is null and gets filtered out, which leaves just the map or "Your match".
  return [map ?? 'Your match', score && `${score.own}–${score.other}`].filter(Boolean).join(' ');
}

/** A moment before the highlight, so that it can be seen coming. */
const targetOf = ({ videoId, videoPath, highlight }: MatchSummary): MatchTarget => ({
  videoId: videoId ?? videoPath,
  time: highlight ? Math.max(0, highlight.start - 5) : undefined,
});

/**
 * Titles of highlights are whole headings, so "Ace in round 12" can stand as a sentence of its
 * own.
 */
const watchIt = ({ highlight }: MatchSummary) =>
  highlight ? `${highlight.title}. Click to watch it.` : 'Click to watch it.';

export type ReadyText = { title: string; lines: string[]; target: MatchTarget };

/** What to say about matches that have just been saved, at least one. */
export function matchReadyText(summaries: readonly MatchSummary[], isFirstEver: boolean): ReadyText {
  // Sorts a copy. Matches with an unknown end have 0 and go last.
  const newestFirst = summaries.toSorted((a, b) => b.endedAt - a.endedAt);
  const newest = newestFirst[0]!;
  const count = summaries.length;
  if (count === 1) {
    // An unknown line becomes an empty array below, which `flat` removes, so no blank line is
    // shown.
    const { line } = newest;
    return {
      title: isFirstEver ? 'Your first match is ready' : summaryTitle(newest),
      lines: [line ? `You went ${line.kills}–${line.deaths}` : [], watchIt(newest)].flat(),
      target: targetOf(newest),
    };
  }
  // Three matches are named at most: with five, the text ends in "and 2 more".
  const more = count > 3 ? ` and ${count - 3} more` : '';
  // Takes the sorted list on purpose: `bestOf` replaces its pick only for a strictly heavier
  // highlight, so ties, and matches without highlights, go to the newest. The last text line, "the
  // newest one", depends on this.
  const best = bestOf(newestFirst);
  const { highlight } = best;
  return {
    title: isFirstEver ? `Your first ${count} matches are ready` : `${count} matches ready to review`,
    lines: [
      `${newestFirst.slice(0, 3).map(summaryTitle).join(' · ')}${more}`,
      highlight
        ? `Your best was ${highlight.label} on ${best.map ?? 'your match'}, round ${highlight.round}. Click to watch it.`
        : 'Click to watch the newest one.',
    ],
    target: targetOf(best),
  };
}

/** The match with the best highlight, else the first. */
export const bestOf = (summaries: readonly MatchSummary[]): MatchSummary =>
  summaries.reduce((best, one) => ((one.highlight?.weight ?? 0) > (best.highlight?.weight ?? 0) ? one : best));

/** What to say once a match has its 2D replay. */
export function replayReadyText(summary: MatchSummary): { title: string; body: string; target: MatchTarget } {
  // The score is shown only next to a highlight. Without one, the body is a fixed text even if the
  // score is known.
  const { map, score, highlight } = summary;
  return {
    title: map ? `${map}'s 2D replay is ready` : 'Your 2D replay is ready',
    body: highlight
      ? [score && `${score.own}–${score.other}.`, watchIt(summary)].filter(Boolean).join(' ')
      : 'Every round from above, with everyone on the map. Click to open it.',
    target: targetOf(summary),
  };
}
