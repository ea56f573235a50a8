/*
 * Checks from end to end that a synced demo shows the tick that the video shows. A pretend match
 * is filmed so that its ticks can be read back from the picture, then recorded through a pretend
 * PC clock and drive, while its game-state posts go to LiveEvents. The saved sidecar and the
 * demo's rounds and kills pass through buildSync. Each judged frame's time is then turned into a
 * tick and compared with the tick in the picture. The cases each disturb one link of that chain.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { playMatch } from '../../../../../test/pretend/match-maker/play-match.ts';
import { artifactOf } from '../../../../../test/pretend/match-maker/to-artifact.ts';
import { postsOf } from '../../../../../test/pretend/match-maker/to-posts.ts';
import { createMatchSaver } from '../../../../../test/pretend/match-saver.ts';
import { seededRandom } from '../../../../../test/pretend/random.ts';
import { filmTicks, readTicks, recordFilm, type Scene, type Take } from '../../../../../test/pretend/tick-film.ts';
import { sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { tickForVideoTime } from '../../../../shared/replay/demo-clock.ts';
import { createAppEvents } from '../../../app-events.ts';
import type { GamePost } from '../../capture/detection/game-post.ts';
import { LiveEvents } from '../../capture/live-events/live-events.ts';
import { GameStateStore } from '../../game/game-state-store.ts';
import { buildSync } from './build-sync.ts';

const startMs = Date.UTC(2026, 0, 5, 18);
const played = playMatch({ rounds: 5, seed: 24, quick: true });
const { rounds, kills = [], players: roster } = artifactOf(played, { clouds: false });
const [, second, third] = rounds;
const log = { debug() {}, info() {}, warn() {}, error: console.error };

/**
 * The true time of a tick at 64 ticks a second: tick 640 falls 10 seconds after `startMs`.
 */
const trueMs = (tick: number) => startMs + (tick * 1000) / 64;
const endMs = trueMs(played.ticks);
/**
 * About 4.7 seconds after the third round's freeze time, so that clock jumps and the gap have
 * rounds on both sides.
 */
const midwayMs = trueMs(third!.freezeEndTick + 300);

const plainScene: Scene = {
  fromMs: startMs - 20_430,
  toMs: endMs + 9000,
  // The inverse of `trueMs`. The film begins 20.43 seconds before tick 0, so its first frames have
  // negative ticks.
  tickAt: (ms) => ((ms - startMs) * 64) / 1000,
};
const films = mkdtempSync(join(tmpdir(), 'tolvanex-in-step-'));
const plainFilm = join(films, 'plain');
// Filmed once and shared by the cases that disturb just the posts, the drive or the clock.
beforeAll(() => filmTicks(plainFilm, plainScene));
afterAll(() => rmSync(films, { recursive: true }));

type Case = {
  name: string;
  frames?: Pick<Scene, 'framesPerSecond' | 'isUneven'>;
  take?: Partial<Take>;
  /** Steam began a new recording after so long. */
  gap?: { fromMs: number; toMs: number };
  /** The server stood still from a tick on. */
  halt?: { tick: number; ms: number };
  lagMs?(random: () => number): number;
};

test.each<Case>([
  { name: 'game-state posts that come late', lagMs: (random) => (random() < 0.1 ? 500 * random() : 80 * random()) },
  { name: 'uneven and missing frames', frames: { framesPerSecond: 60, isUneven: true } },
  { name: 'a drive that is slow now and then', take: { writeDelayMs: (chunk) => (chunk % 3) * 400 } },
  { name: 'a clock that is put forward', take: { pcClock: (ms) => (ms > midwayMs ? ms + 3000 : ms) } },
  { name: 'a clock that is put back', take: { pcClock: (ms) => (ms > midwayMs ? ms - 4000 : ms) } },
  { name: 'a new recording within a round', gap: { fromMs: midwayMs, toMs: midwayMs + 11_370 } },
  { name: 'a server that stands still in freeze time', halt: { tick: second!.startTick + 100, ms: 60_000 } },
])('the demo shows the tick of the picture: $name', async (conditions) => {
  const { frames: framing, take, gap, halt, lagMs = (random) => 40 * random() } = conditions;
  const folder = mkdtempSync(join(films, 'pc-'));
  const haltMs = halt?.ms ?? 0;
  // Without a halt, Infinity leaves `tickAt` below as it is: the minimum is `ms` and the second
  // part is 0.
  const haltedMs = halt ? trueMs(halt.tick) : Infinity;
  const scene: Scene = {
    ...plainScene,
    ...framing,
    toMs: plainScene.toMs + haltMs,
    // Time runs up to the halt, stands for `haltMs` and goes on. With a halt at 100 s that lasts
    // 60 s, 130 s counts as 100 and 170 s as 110.
    tickAt: (ms) => plainScene.tickAt(Math.min(ms, haltedMs) + Math.max(0, ms - haltedMs - haltMs)),
  };
  // Nothing is filmed within the gap, and each side of it becomes a recording folder of its own.
  const scenes = gap
    ? [
        { ...scene, toMs: gap.fromMs },
        { ...scene, fromMs: gap.toMs },
      ]
    : [scene];
  const isPlain = !framing && !gap && !halt;
  const clipFolders: string[] = [];
  for (const [i, part] of scenes.entries()) {
    const film = isPlain ? plainFilm : join(folder, `film-${i}`);
    if (!isPlain) await filmTicks(film, part);
    // Chunks reach the drive 0 to 89 ms late, chunk 3 for example by 111 % 90 = 21 ms. `take`
    // comes last so that a case can replace either function.
    const pc: Take = { pcClock: (ms) => ms, writeDelayMs: (chunk) => (chunk * 37) % 90, ...take };
    clipFolders.push(await recordFilm(folder, film, part, pc));
  }

  const events: MatchEvent[] = [];
  // One object for the whole match: `setState` writes into it, so `getState` shows each change at
  // once.
  const state: GameState = new GameStateStore({ appEvents: createAppEvents() }).getState();
  const live = new LiveEvents({
    gameState: { getState: () => state, setState: (changes) => Object.assign(state, changes) },
    eventsFile: { add: (seen) => void events.push(...seen) },
    log,
  });
  const random = seededRandom(5);
  let lastMs = 0;
  for (const { atMs, payload } of postsOf(played, { startMs, lagMs: 0 }, 0, { everyTicks: 3 })) {
    // Posts never overtake each other. If one sent at 1000 ms arrives at 1400, the next one, due
    // at 1087, is held until 1400 too.
    lastMs = Math.max(lastMs, atMs + (atMs > haltedMs ? haltMs : 0) + lagMs(random));
    // The match's own clock keeps its pace when the PC's is set.
    live.see(payload as GamePost, Math.round(lastMs));
  }

  const eventsPath = join(folder, 'events.json');
  writeFileSync(eventsPath, JSON.stringify({ events }));
  const [gameStartTime, gameEndTime] = [startMs, endMs + haltMs];
  const saved = await createMatchSaver(folder, { log, findRecording: async () => clipFolders }).save(
    {
      gameStartTime,
      gameEndTime,
      map: 'de_mirage',
      gameMode: 'competitive',
      ctScore: 3,
      tScore: 2,
      playerTeam: 'CT',
      playerSteamId: roster[0]!.steamId,
    },
    eventsPath,
  );
  if (!saved.ok) throw saved.error;
  const sidecar = JSON.parse(readFileSync(sidecarPathOf(saved.videoPath), 'utf8')) as Sidecar & {
    videoStartTime: number;
  };
  const { sync } = buildSync({
    ...sidecar,
    demoRounds: rounds,
    demoKills: kills,
    tickrate: 64,
    povSteamId: roster[0]!.steamId,
    roster,
  });

  const frames = (await readTicks(saved.videoPath)).filter(({ tick }) => tick >= rounds[0]!.startTick);
  // pairRounds' stretches let the clock after a halt begin at the freeze end, so frames between
  // the halt and that tick aren't judged.
  const isHalting = (tick: number) => halt && tick >= halt.tick && tick < second!.freezeEndTick;
  const errors = frames
    .filter(({ tick }) => !isHalting(tick))
    .map(({ seconds, tick }) => Math.abs(tickForVideoTime(sync!, seconds, 'world', sidecar) - tick))
    .toSorted((a, b) => a - b);
  // The count keeps a film with few readable frames from passing. The errors rise, so `at(-6)`
  // passes over the five worst and holds the rest to 3 ticks, about 47 ms.
  expect(errors.length).toBeGreaterThan(4000);
  // Where frames are missing, the video tool may give the next one the time of the first of them.
  expect(errors.at(-6)).toBeLessThanOrEqual(3);
});
