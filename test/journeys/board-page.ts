/*
 * Builds the small page in the `board` folder with Vite, puts a generated match beside it as JSON
 * files, serves both on the local machine and opens them in a browser. The files are written after
 * the build, because the build empties its output folder. The caller gets the page together with
 * the played match and its artifact, so it can compare what is drawn with what happened. `errors`
 * goes on filling while the page is open, and `close` has to be called to end the browser and the
 * server and to remove the folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { chromium } from 'playwright-core';
import { build, preview } from 'vite';
import { sliceRounds } from '../../src/node/services/demo/artifact/slice-rounds.ts';
import { findBrowser } from '../../src/node/shell/find-browser.ts';
import { radarCalibrationOf } from '../../src/shared/maps/radar-calibration.ts';
import type { ArtifactRound } from '../../src/shared/records/artifact.ts';
import { writeMapFiles } from '../pretend/maps/map-maker.ts';
import { type MatchOptions, playMatch } from '../pretend/match-maker/play-match.ts';
import { artifactOf } from '../pretend/match-maker/to-artifact.ts';

/**
 * The content of `match.json`. It passes through JSON, so only plain values survive in it.
 */
export type MatchOnPage = { mapName: string; radars: string[]; rounds: ArtifactRound[]; povSteamId: string };

/** Typed arrays don't survive JSON. */
const plainArrays = (_key: string, value: unknown) =>
  ArrayBuffer.isView(value) ? Array.from(value as unknown as ArrayLike<number>) : value;

/**
 * Width and height set the browser's viewport; the rest goes to playMatch.
 */
type PageOptions = MatchOptions & { width?: number; height?: number };

/** A played match on a page with nothing but the board, in a browser. `window.boardOnPage` drives it. */
export async function openBoardPage({ width = 1024, height = 560, ...options }: PageOptions = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'tolvanex-board-'));
  const shared = { configFile: false, root: join(import.meta.dirname, 'board'), logLevel: 'error' } as const;
  await build({
    ...shared,
    plugins: [react(), tailwindcss()],
    build: { outDir: folder, emptyOutDir: true, target: 'esnext' },
  });
  const played = playMatch(options);
  const artifact = artifactOf(played);
  const { mapName, rounds, players } = artifact;
  writeMapFiles(folder, played.map);
  // A map without calibration gives an empty list and not an error.
  const radars = radarCalibrationOf(mapName)?.levels.map(({ image }) => image) ?? [];
  // The first player is the one whose point of view counts, so a match needs at least one.
  const match: MatchOnPage = { mapName, radars, rounds, povSteamId: players[0]!.steamId };
  writeFileSync(join(folder, 'match.json'), JSON.stringify(match));
  const numbers = rounds.map(({ round }) => round);
  for (const [round, slice] of sliceRounds(artifact, numbers)) {
    // Without plainArrays a typed array of 1 and 2 would be written as an object with the keys "0"
    // and "1", not as a list.
    writeFileSync(join(folder, `round-${round}.json`), JSON.stringify(slice, plainArrays));
  }

  // Port 0 takes a free one, so several pages can be open side by side; the real address is read
  // from `resolvedUrls`.
  const server = await preview({ ...shared, build: { outDir: folder }, preview: { host: '127.0.0.1', port: 0 } });
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
  });
  const page = await browser.newPage({ viewport: { width, height } });
  // Collects uncaught errors and `console.error`. The listeners are in place before the page
  // loads, so errors while it starts count too.
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  await page.waitForFunction(() => window.boardOnPage?.board);
  return {
    page,
    played,
    artifact,
    errors,
    async close() {
      await browser.close();
      await server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
