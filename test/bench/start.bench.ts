// From the start of the program to a window with its main content, beside a browser that shows a bare page.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { findBrowser } from '../../src/node/shell/find-browser.ts';
import { AppProcess } from '../pretend/app-process.ts';
import { createPretendPc } from '../pretend/pretend-pc.ts';
import { figure, median } from './figure.ts';

const bareFolder = mkdtempSync(join(tmpdir(), 'tolvanex-bench-'));

/** Opens an address as the browser shell does, and answers when its main content stood there (wall clock): a waiting sign doesn't count. */
async function mainContent(address: string, userData: string) {
  const endpointFile = join(userData, 'DevToolsActivePort');
  rmSync(endpointFile, { force: true });
  const flags = [`--app=${address}`, `--user-data-dir=${userData}`, '--no-first-run'];
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  const browser: ChildProcess = spawn(
    findBrowser() ?? 'chromium',
    [...flags, '--headless=new', '--remote-debugging-port=0'],
    { stdio: 'ignore' },
  );
  while (!existsSync(endpointFile)) await setTimeout(20);
  // A driver that connects earlier would slow the page down.
  await setTimeout(1000);
  const port = readFileSync(endpointFile, 'utf8').split('\n')[0];
  const driver = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const page = driver.contexts()[0]?.pages()[0];
  const atMs = await page?.evaluate(async () => {
    const entries = await new Promise<PerformanceEntryList>((resolve) => {
      new PerformanceObserver((list) => resolve(list.getEntries())).observe({
        type: 'largest-contentful-paint',
        buffered: true,
      });
    });
    return performance.timeOrigin + (entries.at(-1)?.startTime ?? Number.NaN);
  });
  const session = await driver.newBrowserCDPSession();
  const exit = once(browser, 'exit');
  await session.send('Browser.close');
  await exit;
  return atMs ?? Number.NaN;
}

async function bareBrowser() {
  const startMs = Date.now();
  return (await mainContent('data:text/html,<h1>Bare', bareFolder)) - startMs;
}

const pc = await createPretendPc();
const app = new AppProcess({ ...pc, shell: 'browser' });

async function wholeApp() {
  const startMs = Date.now();
  let address = '';
  await app.start((line) => {
    address = /http:\S+/.exec(line)?.[0] ?? '';
    return address !== '';
  });
  const atMs = await mainContent(address, join(pc.profile, 'browser'));
  await app.quit();
  return atMs - startMs;
}

// The first of each fills the browser's own folder.
await bareBrowser();
await wholeApp();
const [bare, whole]: [number[], number[]] = [[], []];
for (let i = 0; i < 7; i++) {
  bare.push(await bareBrowser());
  whole.push(await wholeApp());
}
await app.end();
await pc.remove();
rmSync(bareFolder, { recursive: true, force: true });
figure({ name: 'start to usable window', value: median(whole), unit: 'ms', against: median(bare) });
