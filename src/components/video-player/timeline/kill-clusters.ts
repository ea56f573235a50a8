/*
 * Turns the kills within the visible part of the track into marks that don't cover each other.
 * Rapid kills are first taken apart into their single kills, so its own output can be fed back in
 * at another zoom. Kills of one round that would touch are merged from left to right, then the
 * remaining marks are pushed apart, and the pixel positions become percentages of the view.
 */
import type { KillMarker, RapidKillMarker, TimelineMarker } from './markers.ts';

/** The part of the video on the track, and the track's measures. */
export type TrackView = { startSeconds: number; spanSeconds: number; widthPx: number };

/**
 * Percents run parallel to kills and keep the unshifted places, while x is the mark's centre in
 * pixels and may be moved later.
 */
type Cluster = { kills: KillMarker[]; percents: number[]; x: number };

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** Keeps kills from covering each other at this zoom: those that would touch become one mark. */
export function killClusters(
  markers: readonly TimelineMarker[],
  { startSeconds, spanSeconds, widthPx }: TrackView,
  markerPx: number,
  gapPx = 3,
): (KillMarker | RapidKillMarker)[] {
  const pxPerPercent = Math.max(0, widthPx) / 100;
  const percentOf = ({ videoTime }: KillMarker) => ((videoTime - startSeconds) / spanSeconds) * 100;
  const kills = markers
    .flatMap((marker) => {
      if (marker.type === 'rapidKill') return marker.kills;
      return marker.type === 'kill' || marker.type === 'headshot' ? marker : [];
    })
    .filter((kill) => percentOf(kill) >= 0 && percentOf(kill) <= 100)
    .toSorted((a, b) => a.videoTime - b.videoTime);

  const clusters: Cluster[] = [];
  for (const kill of kills) {
    // With 1 px per second, 6 px marks and a 3 px gap, kills at 100 and 108 leave 2 px and merge
    // at 104. One at 112 again leaves 2 px and joins them, at the mean of all three, 106.67.
    let cluster: Cluster = { kills: [kill], percents: [percentOf(kill)], x: percentOf(kill) * pxPerPercent };
    // A merged mark sits further left than the kill just added, so it may now touch the cluster
    // before it and has to be checked again.
    for (;;) {
      const last = clusters.at(-1);
      const touches = last?.kills[0]!.round === kill.round && cluster.x - last!.x - markerPx < gapPx;
      if (!touches) break;
      clusters.pop();
      const percents = [...last!.percents, ...cluster.percents];
      cluster = { kills: [...last!.kills, ...cluster.kills], percents, x: mean(percents) * pxPerPercent };
    }
    clusters.push(cluster);
  }
  spreadOut(clusters, markerPx, gapPx);
  return clusters.map(({ kills: merged, percents, x }) =>
    markerOf(merged, pxPerPercent > 0 ? x / pxPerPercent : percents[0]!),
  );
}

/** Kills of different rounds never merge: they move apart instead, as far as they have room. */
function spreadOut(clusters: Cluster[], markerPx: number, gapPx: number) {
  for (let pass = 0; pass < 3; pass++) {
    let moved = false;
    for (let i = 1; i < clusters.length; i++) {
      const [left, right] = [clusters[i - 1]!, clusters[i]!];
      // Marks of 6 px at 100 and 108 lack 1 px of a 3 px gap, so each gives way by half, to 99.5
      // and 108.5.
      const overlap = gapPx - (right.x - left.x - markerPx);
      if (overlap <= 0.01) continue;
      left.x -= overlap / 2;
      right.x += overlap / 2;
      moved = true;
    }
    if (!moved) return;
  }
}

function markerOf(kills: KillMarker[], positionPercentage: number): KillMarker | RapidKillMarker {
  const [first] = kills;
  if (kills.length === 1) return { ...first!, positionPercentage };
  const { videoTime, timestamp, round } = first!;
  return {
    type: 'rapidKill',
    killCount: kills.length,
    kills,
    timespan: kills.at(-1)!.videoTime - videoTime,
    weapons: kills.map(({ weapon }) => weapon),
    videoTime,
    timestamp,
    round,
    positionPercentage,
  };
}
