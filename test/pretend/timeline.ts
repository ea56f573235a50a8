/*
 * Turns match scripts into the timeline file of a recording: for each match one phase that spans
 * it, followed by its moments. Wall-clock times become ms since `startMs`, written as text.
 * `steamStamp` also names the recording folders, so clips and timelines follow the same clock
 * format.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { MatchScript } from './match-script.ts';

export type TimelineEntry = {
  type: 'phase' | 'event';
  /** Ms after the start of the timeline, as text. */
  time: string;
  duration?: string;
  tags?: { group: string; name: string; icon: string }[];
  title?: string;
  description?: string;
  icon?: string;
};

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** `20240131_180000`: how Steam names what it recorded. */
export function steamStamp(atMs: number, localTime = false): string {
  // The offset is negative east of Greenwich. At UTC+1 it is -60 minutes, so subtracting it makes
  // 18:00 UTC print as 190000.
  const offsetMs = localTime ? new Date(atMs).getTimezoneOffset() * 60_000 : 0;
  // The limit of 6 drops the milliseconds, so a time is cut to its second and not rounded.
  const [year, month, day, ...time] = new Date(atMs - offsetMs).toISOString().split(/\D/, 6).map(Number) as number[];
  return `${year}${twoDigits(month ?? 0)}${twoDigits(day ?? 0)}_${time.map(twoDigits).join('')}`;
}

/**
 * A map or mode that isn't listed here appears under its raw name.
 */
const mapNames: Record<string, string> = { de_dust2: 'Dust II', de_mirage: 'Mirage', de_nuke: 'Nuke' };
const modeNames: Record<string, string> = { competitive: 'Competitive', scrimcomp2v2: 'Wingman' };

/** Steam's own notes on the matches played during one recording. */
export function writeTimeline(recordingRoot: string, startMs: number, matches: readonly MatchScript[]) {
  const after = (atMs: number) => String(Math.round(atMs - startMs));
  const entries = matches.flatMap(({ map, mode, posts, moments }): TimelineEntry[] => {
    const played = posts.filter(({ payload }) => payload.map);
    // Without a single post from a map, both fall back to `startMs`, which gives a phase of length
    // 0 at time 0.
    const [first, last] = [played[0]?.atMs ?? startMs, played.at(-1)?.atMs ?? startMs];
    const tags = [
      { group: 'Map', name: mapNames[map] ?? map, icon: `map_icon_${map}` },
      { group: 'Mode', name: modeNames[mode] ?? mode, icon: 'mode_icon' },
    ];
    const phase: TimelineEntry = { type: 'phase', time: after(first), duration: String(last - first), tags };
    return [phase, ...moments.map(({ atMs, ...moment }) => ({ ...moment, time: after(atMs) }))];
  });
  const folder = join(recordingRoot, 'timelines');
  mkdirSync(folder, { recursive: true });
  // Always in UTC, and with nothing between 730 and the date: `timeline_73020260131_180000.json`.
  const file = join(folder, `timeline_730${steamStamp(startMs)}.json`);
  writeFileSync(file, JSON.stringify({ daterecorded: String(Math.floor(startMs / 1000)), entries }));
  return file;
}
