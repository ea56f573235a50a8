/*
 * Decides whether a demo and a recording show the same match, and which player's view was
 * recorded. scoreLink rules out pairs by map and time, then has scorePlayer try each player who
 * may be the recorded one: buildSync lays the two clocks over each other, and that sync feeds the
 * checks of intervals, fights and winners. Any failed check ends in null. What survives carries
 * its metrics, by which dominantLink picks a winner, among players here and among recordings in
 * findRecording.
 */
import { tickrateOf } from '../../../../shared/game-constants.ts';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { DemoSync } from '../../../../shared/records/demo-snapshot.ts';
import type { MatchEventOf } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { wallMsForTick } from '../../../../shared/replay/demo-clock.ts';
import { roundEventOf } from '../../../../shared/replay/match-rounds.ts';
import { onRunningClock } from '../sync/cut-clock.ts';
import { buildSync, countFightsWithin } from '../sync/build-sync.ts';
import {
  closeTimeMs,
  eventSlackMs,
  leastComparedWinners,
  leastEventCoverage,
  leastPairedEvents,
  leastWinnerShare,
  linkWindowMs,
} from '../tuning.ts';
import { checkRoundIntervals } from './check-intervals.ts';

export type LinkCandidate = {
  videoPath: string;
  sidecar: Sidecar;
  /** Whether its artifact can be read; told by its snapshot when missing. */
  hasArtifact?: boolean;
};

/**
 * compareLinks sorts by these and `dominates` compares three of them; the winner counts are only
 * carried along, as scorePlayer has already judged them.
 */
export type LinkMetrics = {
  pairedEvents: number;
  medianAbsMs: number;
  coherentIntervals: number;
  totalIntervals: number;
  medianDeltaMs: number;
  eventCoverage: number;
  roundWinnerMatched: number;
  roundWinnerCompared: number;
  timeDiffMs?: number;
};

/**
 * `already-linked` fits as well as `link` does, but its recording has a sync and an artifact of
 * its own.
 */
export type Link = {
  kind: 'link' | 'already-linked';
  candidate: LinkCandidate;
  povSteamId: string;
  sync: DemoSync;
  metrics: LinkMetrics;
};

const nameOfMap = (name: string) => name.trim().toLowerCase();

/** Whether the demo is of the match that a recording shows, and whose eyes it shows it through. */
export function scoreLink(
  candidate: LinkCandidate,
  summary: ArtifactSummary,
  matchEndMs: number | undefined,
  knownPlayers: readonly string[],
): Link | null {
  const { metadata, demoOnly, proMatch, matchContext = {}, demo } = candidate.sidecar;
  if (demoOnly || proMatch || !metadata) return null;
  const mapName = nameOfMap(summary.mapName);
  // An empty map name matches nothing, or two records without one would pass as the same map.
  if (!mapName || nameOfMap(metadata.mapName) !== mapName) return null;
  // Stays undefined without a match end, and then neither rules the pair out nor helps a short
  // overlap.
  const timeDiffMs = matchEndMs === undefined ? undefined : Math.abs(metadata.timestamp - matchEndMs);
  if (timeDiffMs !== undefined && timeDiffMs > linkWindowMs) return null;

  // Several sources may name different people, so all of them are tried. Entries that are
  // undefined match nobody.
  const believed = [matchContext.povPlayerSteamId, demo?.povSteamId, ...knownPlayers];
  const players = summary.players.filter(
    ({ steamId, name }) => believed.includes(steamId) || name === matchContext.povPlayerName,
  );
  const links = players.map(({ steamId }) => scorePlayer(candidate, summary, steamId, timeDiffMs));
  // If two players fit about equally well, neither dominates and the whole recording stays
  // unlinked.
  return dominantLink(links.filter((link) => link !== null));
}

function scorePlayer(
  candidate: LinkCandidate,
  summary: ArtifactSummary,
  povSteamId: string,
  timeDiffMs: number | undefined,
): Link | null {
  const { sidecar } = candidate;
  const { rounds: demoRounds, kills: demoKills, players: roster } = summary;
  const tickrate = tickrateOf(summary);
  const { events, videoCuts } = sidecar;
  const { sync } = buildSync({ events, videoCuts, demoRounds, demoKills, tickrate, povSteamId, roster });
  // A sync has to be good and rest on enough paired events, since every later check places demo
  // ticks on the live clock by it.
  if (sync?.quality.grade !== 'good' || sync.quality.pairedEvents < leastPairedEvents) return null;

  // checkRoundIntervals knows nothing of video cuts, so the events pass through onRunningClock
  // with them first.
  const { ok, shortOverlap, coherentIntervals, totalIntervals, medianDeltaMs } = checkRoundIntervals(
    onRunningClock(events, videoCuts),
    demoRounds,
    sync,
  );
  const coverage = eventCoverage(sidecar, summary, povSteamId, sync);
  if (!ok || coverage < leastEventCoverage) return null;

  const winners = compareWinners(sidecar, summary, sync);
  const isCompared = winners.compared >= leastComparedWinners;
  // Winners can refuse a link only when enough of them were compared; a few odd ones are tolerated
  // up to the least share.
  if (isCompared && winners.matched / winners.compared < leastWinnerShare) return null;
  const isSure = isCompared && winners.matched === winners.compared;
  // Two intervals may agree by chance. They need support: either every compared winner matches,
  // and enough were compared, or the match ended close to the recording's time.
  if (shortOverlap && !isSure && !(timeDiffMs !== undefined && timeDiffMs <= closeTimeMs)) return null;

  // A caller that has checked the artifact has the last word; otherwise a file name in the
  // snapshot is enough.
  const hasArtifact = candidate.hasArtifact ?? Boolean(sidecar.demo?.artifactFile);
  const { pairedEvents, medianAbsMs } = sync.quality;
  return {
    kind: sidecar.demo?.sync && hasArtifact ? 'already-linked' : 'link',
    candidate,
    povSteamId,
    sync,
    metrics: {
      pairedEvents,
      medianAbsMs,
      coherentIntervals,
      totalIntervals,
      medianDeltaMs,
      eventCoverage: coverage,
      roundWinnerMatched: winners.matched,
      roundWinnerCompared: winners.compared,
      timeDiffMs,
    },
  };
}

/** The share of the player's kills and deaths that live events and demo have in common while both ran. */
function eventCoverage(
  { events }: Sidecar,
  { kills, rounds }: ArtifactSummary,
  povSteamId: string,
  sync: DemoSync,
): number {
  const seen = countFightsWithin(events, rounds, (tick) => wallMsForTick(sync, tick));
  // No fights seen means no evidence, and it would otherwise be a division by zero.
  if (seen === 0) return 0;
  const times = events.map(({ timestamp }) => timestamp);
  // The live span is widened by the slack at both ends, so that a kill at the very edge still
  // counts as within it.
  const [firstMs, lastMs] = [Math.min(...times) - eventSlackMs, Math.max(...times) + eventSlackMs];
  const inDemo = kills.filter(({ tick, attackerSteamId, victimSteamId }) => {
    const wallMs = wallMsForTick(sync, tick);
    return [attackerSteamId, victimSteamId].includes(povSteamId) && wallMs >= firstMs && wallMs <= lastMs;
  }).length;
  const { pairedEvents } = sync.quality;
  // The worse of both shares counts: 12 pairs of 16 seen and 15 in the demo give 0.75, not 0.8. So
  // surplus fights on either side lower it.
  return inDemo === 0 ? 0 : Math.min(1, pairedEvents / seen, pairedEvents / inDemo);
}

function compareWinners({ events }: Sidecar, { rounds }: ArtifactSummary, { roundOffset }: DemoSync) {
  const ends = events.filter((event): event is MatchEventOf<'roundEnd'> => event.type === 'roundEnd');
  const compared = rounds.flatMap(({ round, winner, knife }) => {
    // The offset turns the demo's round number into the live one: with an offset of 2, demo round
    // 5 is looked up as live round 3. Knife rounds and rounds without a winner or a live end are
    // not compared at all.
    const seen = knife || !winner ? undefined : roundEventOf(ends, round - roundOffset);
    return seen ? [seen.winTeam === winner] : [];
  });
  return { compared: compared.length, matched: compared.filter(Boolean).length };
}

/** The better link first. */
function compareLinks({ metrics: a }: Link, { metrics: b }: Link): number {
  // Never divides by zero for links from scorePlayer, as `ok` requires at least two intervals.
  const shareOf = ({ coherentIntervals, totalIntervals }: LinkMetrics) => coherentIntervals / totalIntervals;
  // An unknown time sorts last. Equal times are settled before the subtraction, because Infinity
  // minus Infinity is NaN.
  const [timeOfA, timeOfB] = [a.timeDiffMs ?? Infinity, b.timeDiffMs ?? Infinity];
  return (
    b.pairedEvents - a.pairedEvents ||
    b.coherentIntervals - a.coherentIntervals ||
    shareOf(b) - shareOf(a) ||
    b.eventCoverage - a.eventCoverage ||
    a.medianAbsMs + a.medianDeltaMs - (b.medianAbsMs + b.medianDeltaMs) ||
    (timeOfA === timeOfB ? 0 : timeOfA - timeOfB)
  );
}

/** The best of several, when there is nothing that speaks for another one. Better no link than a wrong one. */
export function dominantLink(links: readonly Link[]): Link | null {
  const [best, ...others] = links.toSorted(compareLinks);
  if (!best) return null;
  // A lone link passes, as there is no other to dominate.
  return others.every((other) => dominates(best.metrics, other.metrics)) ? best : null;
}

/**
 * The lead in paired events must be a real one, while the other two may be equal. With 25 pairs
 * against 20 but 9 coherent intervals against 10, nothing dominates.
 */
const dominates = (a: LinkMetrics, b: LinkMetrics) =>
  a.pairedEvents > b.pairedEvents && a.coherentIntervals >= b.coherentIntervals && a.eventCoverage >= b.eventCoverage;
