import { utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Side } from '../../src/shared/records/basics.ts';
import type { MatchEvent } from '../../src/shared/records/match-event.ts';
import type { MatchMetadata, Sidecar } from '../../src/shared/records/sidecar.ts';

export type SmallMatch = {
  /** Of its files. */
  name: string;
  /** Missing for a match that was never given one. */
  id?: string;
  mapName?: string;
  /** Won and lost rounds in their order: `WWL`. */
  rounds?: string;
  /** Wall-clock ms. */
  endedMs?: number;
  kept?: boolean;
  /**
   * Laid over the finished record field by field: a `metadata` given here replaces the whole
   * derived one.
   */
  sidecar?: Partial<Sidecar>;
};

const otherSide = (side: Side): Side => (side === 'CT' ? 'T' : 'CT');

/**
 * For `WL` from 0: round 1 starts at 0 with 0-0 and ends at 90,000 with 1-0; round 2 starts at
 * 100,000 and ends at 190,000 with 1-1.
 */
function eventsOf(rounds: string, startMs: number): MatchEvent[] {
  // Counted by team, not by side, so the score stays right when the sides change after round 12.
  const won = { us: 0, them: 0 };
  return rounds.split('').flatMap((result, i): MatchEvent[] => {
    const [round, playerTeam] = [i + 1, i < 12 ? 'CT' : 'T'] satisfies [number, Side];
    // A function, because the start needs the score before this round is counted and the end needs
    // the one after.
    const scores = () =>
      playerTeam === 'CT' ? { ctScore: won.us, tScore: won.them } : { ctScore: won.them, tScore: won.us };
    const timestamp = startMs + i * 100_000;
    const start: MatchEvent = { type: 'roundStart', timestamp, round, playerTeam, ...scores() };
    if (result === 'W') won.us++;
    else won.them++;
    const winTeam = result === 'W' ? playerTeam : otherSide(playerTeam);
    return [start, { type: 'roundEnd', timestamp: timestamp + 90_000, round, winTeam, ...scores() }];
  });
}

/** Puts a match into a library folder that can be listed, filed and deleted, but not watched. Answers its video. */
export function writeSmallMatch(folder: string, match: SmallMatch): string {
  const { name, id, mapName = 'de_mirage', rounds = 'WWWLW', endedMs = Date.now(), kept = false, sidecar } = match;
  // `WWWLW` starts 500 seconds before `endedMs`, and its last round ends 10 seconds before it.
  const startMs = endedMs - rounds.length * 100_000;
  // Agrees with `eventsOf` only while `rounds` holds nothing but `W` and `L`.
  const wins = rounds.replaceAll('L', '').length;
  // The side of the last round played: 12 rounds still end as CT, 13 as T.
  const playerTeam: Side = rounds.length > 12 ? 'T' : 'CT';
  const [own, other] = [wins, rounds.length - wins];
  const scores = playerTeam === 'CT' ? { ctScore: own, tScore: other } : { ctScore: other, tScore: own };
  const metadata = { ...(id && { id }), mapName, ...scores, playerTeam, timestamp: endedMs } as MatchMetadata;
  const record: Sidecar = {
    schemaVersion: 2,
    metadata,
    events: eventsOf(rounds, startMs),
    videoStartTime: startMs,
    ...(kept && { reviewProgress: { watchedSeconds: 0, totalSeconds: 0, lastWatchedAt: endedMs, bucket: 'keep' } }),
    ...sidecar,
  };
  // The folder has to exist already; a match of the same name is overwritten.
  writeFileSync(join(folder, `${name}.json`), JSON.stringify(record));
  const videoPath = join(folder, `${name}.mkv`);
  writeFileSync(videoPath, 'a small video');
  // Takes seconds, not ms. Without it the video would be as new as the test run.
  utimesSync(videoPath, endedMs / 1000, endedMs / 1000);
  return videoPath;
}
