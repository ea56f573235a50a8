// npm run dev: builds into dist-dev and goes on building. A change of the window reloads its page, any other restarts
// the app. Pages for developers exist only here: `import.meta.env.DEV` is true in no other build.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type BrowserContext, chromium } from 'playwright-core';
import { createBuilder, type Plugin, type Rolldown } from 'vite';
import { findBrowser } from '../src/node/shell/find-browser.ts';
import { root } from './setup.js';

// Vite takes `import.meta.env.DEV` from this variable, not from the mode, so it has to be set
// before the builder is created.
process.env.NODE_ENV = 'development';
const output = join(root, 'dist-dev');

const watching: Plugin = {
  name: 'build-for-developers',
  configEnvironment(_name, { build }) {
    if (!build?.outDir) return;
    // Keeps each environment's place below the folder: `dist/node` becomes `dist-dev/node`.
    build.outDir = build.outDir.replace(join(root, 'dist'), output);
    // Even without options this turns watching on, and the build calls below then return watchers.
    build.watch = {};
  },
};

let app: ChildProcess | undefined;
let window: BrowserContext | undefined;

async function startApp() {
  // TOLVANEX_PROFILE is only a default, as the caller's environment is spread after it;
  // TOLVANEX_NO_WINDOW comes last and cannot be overridden.
  app = spawn(process.execPath, ['--enable-source-maps', join(output, 'node/browser.js')], {
    env: { TOLVANEX_PROFILE: 'dev', ...process.env, TOLVANEX_NO_WINDOW: '1' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Runs until the app's output ends, so whoever awaits startApp waits for as long as the app
  // lives.
  for await (const line of createInterface(app.stdout!)) {
    console.log(line);
    const address = /http:\S+/.exec(line)?.[0];
    if (address) void showPage(address);
  }
}

async function stopApp() {
  if (!app || app.exitCode !== null || app.signalCode !== null) return;
  // Listens before the kill, so that the exit cannot be missed.
  const exit = once(app, 'exit');
  app.kill();
  await exit;
}

/** Opens the window, or moves it to the address of the restarted app, on the same screen. */
async function showPage(address: string) {
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return;
  window ??= await openWindow();
  const page = window.pages()[0] ?? (await window.newPage());
  // A new window is still on a blank page, which has no screen to carry over.
  await page.goto(address + (page.url().startsWith('http') ? new URL(page.url()).hash : ''));
}

async function openWindow() {
  const opened = await chromium.launchPersistentContext(join(root, 'tmp/dev-browser'), {
    executablePath: findBrowser(),
    headless: false,
    viewport: null,
    chromiumSandbox: process.getuid?.() !== 0,
    ignoreDefaultArgs: ['--enable-automation'],
  });
  // Closing the window ends the whole session, the app first.
  opened.once('close', () => void stopApp().then(() => process.exit()));
  return opened;
}

const builder = await createBuilder({
  configFile: join(root, 'vite.config.ts'),
  mode: 'development',
  plugins: [watching],
});
/**
 * Environments that have not finished their first build. The app needs all of them, so nothing
 * starts until this is empty.
 */
const unfinished = new Set(Object.keys(builder.environments));
/**
 * Restarts queue up here, so each one stops the app before it starts the next. The start itself is
 * not awaited, or the queue would stand still while the app runs.
 */
let restart = Promise.resolve();

for (const environment of Object.values(builder.environments)) {
  const { name } = environment;
  const watcher = (await builder.build(environment)) as Rolldown.RolldownWatcher;
  watcher.on('event', (event) => {
    if (event.code === 'ERROR') console.error(event.error.message);
    if (event.code === 'BUNDLE_END') void event.result.close();
    if (event.code !== 'END') return;
    // True only for the environment's first finished build. That one counts towards the start of
    // the app, even for the client.
    const first = unfinished.delete(name);
    if (unfinished.size > 0) return;
    if (name === 'client' && !first) void window?.pages()[0]?.reload();
    else restart = restart.then(stopApp).then(() => void startApp());
  });
}
// Each signal is caught once; a second one of the same kind ends the process at once, even if the
// app is slow to exit.
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => void stopApp().then(() => process.exit()));
