/*
 * Runs the built app in its headless, Electron and browser shells and checks what each does at its
 * edges: start, requests, damaged files, links and quitting. Some tests drive a bare `AppProcess`,
 * where a line of output decides when the app is ready; others make typed calls through
 * `HeadlessApp` or use the page of the `app` they are given. The registered `end` kills what a
 * failed expectation would leave running. Quitting in order shows as exit code 0 and, in two
 * tests, as the last line of the log.
 */
import { mkdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import packageJson from '../../package.json' with { type: 'json' };
import type { Settings } from '../../src/shared/records/settings.ts';
import { AppProcess } from '../pretend/app-process.ts';
import { connectPage } from '../pretend/connect-page.ts';
import { HeadlessApp } from '../pretend/headless-app.ts';
import { journey } from './journey.ts';

journey('the headless shell speaks JSON lines, keeps the clock it is given and quits in order', async ({ pc }) => {
  const app = new AppProcess({ ...pc, shell: 'headless' });
  onTestFinished(() => app.end());
  const lines: unknown[] = [];
  // `push` answers the new length, at least 1, so the first line already counts as ready. The
  // callback goes on collecting lines after that, which `say` relies on.
  await app.start((line) => Boolean(lines.push(JSON.parse(line))));
  expect(lines).toEqual([{ kind: 'ready' }]);
  // Empties the array in place, because the output callback holds on to this very array. The
  // answers must then match in full and in order.
  const say = async (request: object, answers: unknown[]) => {
    lines.length = 0;
    app.write(`${JSON.stringify(request)}\n`);
    await expect.poll(() => lines).toEqual(answers);
  };
  const { version } = packageJson;
  await say({ id: 1, type: 'query', path: 'app.version' }, [
    { id: 1, kind: 'data', data: version },
    { id: 1, kind: 'done' },
  ]);
  // A refused request ends with its error line; no `done` follows.
  await say({ id: 2, type: 'mutation', path: 'app.openExternal', input: 'http://evil.example' }, [
    { id: 2, kind: 'error', error: expect.objectContaining({ message: expect.any(String) }) },
  ]);
  // A subscription stays open after its first data, so `done` comes only once a `stop` with the
  // same id 3 is sent.
  await say({ id: 3, type: 'subscription', path: 'app.ignoreStatus' }, [
    { id: 3, kind: 'data', data: { state: 'off', unavailable: 'cs2-not-running' } },
  ]);
  await say({ id: 3, type: 'stop' }, [{ id: 3, kind: 'done' }]);
  // Sets the clock that stamps the log. The pattern below leaves the seconds' last digit open, so
  // quitting may take just under ten seconds of that clock.
  app.write(`${JSON.stringify({ now: Date.UTC(2030, 0, 1) })}\n`);
  expect(await app.quit()).toBe(0);
  expect(app.log.at(-1)).toMatch(/^2030-01-01T00:00:0.*All services cleaned up$/);
});

journey('the Electron shell opens its window, answers the page and quits in order', async ({ pc }) => {
  // `AppProcess` starts each shell with Node's own binary, so the pretend Electron has to be
  // loaded through NODE_OPTIONS before the shell's code runs.
  const pretend = `--import=${import.meta.resolve('../pretend/electron/start.ts')}`;
  const app = new AppProcess({ ...pc, env: { ...pc.env, NODE_OPTIONS: pretend }, shell: 'electron' });
  onTestFinished(() => app.end());
  await app.start((line) => line === `The page got ${packageJson.version}`);
  expect(await app.quit()).toBe(0);
  expect(app.errors).toEqual([]);
  expect(app.log.at(-1)).toMatch(/All services cleaned up$/);
});

journey('settings outlive a restart, and a damaged file', async ({ pc }) => {
  const app = new HeadlessApp(pc);
  onTestFinished(() => app.process.end());
  // Starts the app anew and takes the first value that the settings subscription sends. The run
  // before must have quit, or two apps would share the profile.
  const storedFolder = async () => {
    await app.start();
    const { promise: settings, resolve } = Promise.withResolvers<Settings>();
    const reading = app.rpc.settings.get.subscribe(undefined, { onData: resolve });
    const { recordingPath } = await settings;
    reading.unsubscribe();
    return recordingPath;
  };
  await app.start();
  expect(await app.rpc.settings.save.mutate({ recordingPath: '/my recordings' })).toEqual({ success: true });
  await app.process.quit();
  expect(await storedFolder()).toBe('/my recordings');
  await app.process.quit();
  // Ten bytes can't hold the saved folder, so the value expected next has to come from somewhere
  // other than this file.
  truncateSync(join(pc.profile, 'settings.json'), 10);
  expect(await storedFolder()).toBe('/my recordings');
  expect(await app.process.quit()).toBe(0);
});

journey('a file that a service stumbles over keeps the app from nothing else', async ({ pc }) => {
  mkdirSync(join(pc.profile, 'capture'), { recursive: true });
  // Valid JSON with null where an event belongs: reading the file succeeds, and only its content
  // is wrong.
  const match = { events: [null], metadata: {}, videoStartTime: 1 };
  writeFileSync(join(pc.profile, 'capture', 'temp_events.json'), JSON.stringify(match));
  const app = new HeadlessApp(pc);
  onTestFinished(() => app.process.end());
  await app.start();
  expect(app.process.log.join('\n')).toContain('A service could not start:');
  expect(await app.rpc.settings.save.mutate({ outputPath: '/videos', videoTree: [] })).toEqual({ success: true });
  expect(await app.process.quit()).toBe(0);
});

journey('a dropped file reaches the main process as a path', async ({ app }) => {
  await app.open();
  // A File made by script has no place on disk, so the path that comes back must lead to a file
  // holding the same bytes.
  const path = await app.page.evaluate(() => window.windowBridge?.getPathForFile(new File(['demo'], 'match 1.dem')));
  expect(path).toMatch(/match 1\.dem$/);
  expect(readFileSync(path ?? '', 'utf8')).toBe('demo');
});

journey('the folder picker asks in the page until it gets a folder', async ({ pc }) => {
  const app = new AppProcess({ ...pc, shell: 'browser' });
  onTestFinished(() => app.end());
  const page = await connectPage(app);
  // One answer for each question: a bare name, a folder that does not exist, and a real one. The
  // first two are turned down, and each comes back as the suggestion of the next question.
  const answers = ['Videos', join(pc.profile, 'missing'), pc.profile];
  const asked: string[][] = [];
  page.talk.on('ask-folder', (...question: string[]) => {
    asked.push(question);
    return answers.shift();
  });
  expect(await page.client.settings.selectFolder.mutate()).toBe(pc.profile);
  expect(asked.map(([, suggestion]) => suggestion)).toEqual(['', 'Videos', join(pc.profile, 'missing')]);
});

journey('a second start hands its link to the running app', async ({ app, pc }) => {
  await app.open();
  // Shares the profile with the running app, which is how the two can meet. The link's route is
  // unknown on purpose: the first app's log then shows that it arrived.
  const second = new AppProcess({ ...pc, shell: 'browser', args: ['tolvanex://nowhere/at-all'] });
  await second.start((line) => line === 'Tolvanex runs already.');
  await second.quit();
  expect(app.process.log.at(-1)).toContain('Unrecognized deep link route: nowhere/at-all');
});

journey('where no browser can open, the app says where it is', async ({ pc }) => {
  // A `chromium` that fails at once. Its folder comes first in PATH below, so it is found before
  // an installed one.
  writeFileSync(join(pc.folder, 'chromium'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  // `AppProcess` spreads `env` last, so this TOLVANEX_NO_WINDOW replaces the '1' that it sets for
  // the other tests.
  const env = { ...pc.env, TOLVANEX_NO_WINDOW: '', PATH: [pc.folder, process.env.PATH].join(delimiter) };
  const app = new AppProcess({ profile: pc.profile, env, shell: 'browser' });
  onTestFinished(() => app.end());
  await app.start((line) => line.includes('Tolvanex is open at http://'));
  expect(await app.quit()).toBe(0);
});
