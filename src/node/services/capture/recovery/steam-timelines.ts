/*
 * Turns timeline files into match windows: each file is read as text, checked against the schemas,
 * and every phase with a map tag becomes a window that carries the events around it. Unreadable
 * input shrinks to an empty result at each stage instead of rejecting. The windows come out sorted
 * by start, which is the order that `mergeMatchWindows` relies on, since it compares each window
 * with the last merged one only. The round numbers in event titles help it to tell a resumed match
 * from a new one.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { gameAppId } from '../recording/clip-name.ts';

/**
 * Takes 12.5 as well as "12.5". A string with a sign, an exponent or spaces fails the check.
 */
const numeric = z.union([
  z.number(),
  z
    .string()
    .regex(/^\d+(\.\d+)?$/)
    .transform(Number),
]);

const timelineEntry = z.object({
  type: z.enum(['phase', 'event']),
  /** Ms after the start of the timeline. */
  time: numeric,
  duration: numeric.optional(),
  tags: z.array(z.object({ group: z.string(), name: z.string().default(''), icon: z.string().default('') })).optional(),
  title: z.string().optional(),
  description: z.string().optional(),
  icon: z.string().optional(),
});

const timelineFile = z.object({
  /** Seconds since 1970. */
  daterecorded: numeric,
  entries: z.array(z.unknown()),
});

export type TimelineEntry = z.infer<typeof timelineEntry>;
type TimelineEvent = { epochMs: number; entry: TimelineEntry };

/** One match as Steam's timeline has it. */
export type MatchWindow = {
  map: string;
  /** Lower case, such as `competitive`. */
  mode: string;
  startEpochS: number;
  endEpochS: number;
  /** In order of time. */
  events: TimelineEvent[];
};

/** Events come a little before and after the match they belong to. */
const [beforeMs, afterMs] = [5000, 30_000];

/** The matches that Steam noted beside its recordings, by start. What can't be read is left out. */
export async function readSteamTimelines(recordingRoot: string, appId = gameAppId): Promise<MatchWindow[]> {
  const folder = join(recordingRoot, 'timelines');
  const names = await readdir(folder).catch(() => []);
  // The anchors and fixed digit counts keep other ids out: for id 10,
  // `timeline_1012345678_123456.json` matches, but the same name with 100 for 10 has a digit too
  // many.
  const isTimeline = new RegExp(String.raw`^timeline_${appId}\d{8}_\d{6}\.json$`);
  const windows = await Promise.all(
    names.filter((name) => isTimeline.test(name)).map(async (name) => windowsOf(await readText(join(folder, name)))),
  );
  return windows.flat().toSorted((a, b) => a.startEpochS - b.startEpochS);
}

const readText = (path: string) => readFile(path, 'utf8').catch(() => '');

function windowsOf(text: string): MatchWindow[] {
  const file = parseFile(text);
  if (!file?.daterecorded) return [];
  const startMs = file.daterecorded * 1000;
  // Each entry is checked on its own, so one of an unknown type drops out without taking the whole
  // file along.
  const entries = file.entries.flatMap((entry) => timelineEntry.safeParse(entry).data ?? []);
  const events = entries
    .filter(({ type }) => type === 'event')
    .map((entry) => ({ epochMs: startMs + entry.time, entry }))
    .toSorted((a, b) => a.epochMs - b.epochMs);
  return entries.flatMap(({ type, time, duration = 0, tags }) => {
    const map = tags?.find(({ group }) => group === 'Map');
    if (type !== 'phase' || !map) return [];
    // With a recording start of 1000 s, a time of 5000 and a duration of 60000, the phase runs
    // from 1005000 to 1065000 ms and takes events from 1000000 to 1095000.
    const [fromMs, toMs] = [startMs + time, startMs + time + duration];
    // The icon wins over the name: `map_icon_de_dust2` gives `de_dust2`, while a map without such
    // an icon and named "Dust II" gives `dust_ii`.
    return [
      {
        map: map.icon.startsWith('map_icon_')
          ? map.icon.slice('map_icon_'.length)
          : map.name.toLowerCase().replace(/\s+/g, '_'),
        mode: tags?.find(({ group }) => group === 'Mode')?.name.toLowerCase() || 'unknown',
        startEpochS: fromMs / 1000,
        endEpochS: toMs / 1000,
        events: events.filter(({ epochMs }) => epochMs >= fromMs - beforeMs && epochMs <= toMs + afterMs),
      },
    ];
  });
}

function parseFile(text: string) {
  try {
    return timelineFile.parse(JSON.parse(text));
  } catch {
    return undefined;
  }
}

const roundStart = /^Start of round (\d+)/i;

export const roundOf = ({ title }: TimelineEntry) => {
  const round = roundStart.exec(title ?? '')?.[1];
  return round === undefined ? undefined : Number(round);
};

export const roundsOf = ({ events }: MatchWindow) => events.flatMap(({ entry }) => roundOf(entry) ?? []);

/** Joins the stretches of one match: the player may have lost the connection, or the game. */
export function mergeMatchWindows(windows: readonly MatchWindow[], gapSeconds = 1200): MatchWindow[] {
  const merged: MatchWindow[] = [];
  for (const window of windows) {
    const last = merged.at(-1);
    const [firstRound] = roundsOf(window);
    // A first round of 1 means a new match, even on the same map minutes later; without any round
    // title the other conditions decide. With the default gap, a stretch that ended at 5000 s is
    // continued by one starting at 6199 s, not at 6200 s.
    const goesOn =
      last &&
      last.map === window.map &&
      last.mode === window.mode &&
      window.startEpochS - last.endEpochS < gapSeconds &&
      window.startEpochS >= last.startEpochS &&
      (firstRound === undefined || firstRound > 1);
    if (goesOn) {
      // A later stretch may end before the earlier one does, so the end never moves back. `last`
      // is a copy made below, which leaves the caller's windows unchanged.
      last.endEpochS = Math.max(last.endEpochS, window.endEpochS);
      last.events = [...last.events, ...window.events].toSorted((a, b) => a.epochMs - b.epochMs);
    } else merged.push({ ...window, events: [...window.events] });
  }
  return merged;
}
