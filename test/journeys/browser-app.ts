import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { findBrowser } from '../../src/node/shell/find-browser.ts';
import { type AppOptions, AppProcess } from '../pretend/app-process.ts';

const screenshots = join(import.meta.dirname, '../../tmp/screenshots');

/** The built app in the browser shell, its window in a Chromium that a test drives. */
export class BrowserApp {
  readonly process: AppProcess;
  /** Errors that belong to a journey, such as a refused connection it provokes. */
  readonly expectedErrors: RegExp[] = [];
  private readonly faults: string[] = [];
  private browser: Browser | undefined;
  private openPage: Page | undefined;

  constructor(options: AppOptions) {
    this.process = new AppProcess({ ...options, shell: 'browser' });
  }

  get page(): Page {
    if (!this.openPage) throw new Error('Open the app first');
    return this.openPage;
  }

  /** Starts the app and opens its window. */
  async open() {
    this.browser ??= await chromium.launch({
      executablePath: findBrowser(),
      // Chromium's sandbox refuses to run as root.
      chromiumSandbox: process.getuid?.() !== 0,
    });
    if (!this.openPage) {
      this.openPage = await this.browser.newPage({ viewport: { width: 1440, height: 900 } });
      this.openPage.on('pageerror', (error) => this.faults.push(error.stack ?? error.message));
      this.openPage.on('console', (message) => {
        if (message.type() === 'error') this.faults.push(`${message.text()} (${message.location().url})`);
      });
    }
    let address = '';
    await this.process.start((line) => {
      address = /http:\S+/.exec(line)?.[0] ?? '';
      return address !== '';
    });
    await this.openPage.goto(address);
  }

  /** Quits in order and opens again, as a user would. */
  async restart() {
    await this.page.goto('about:blank');
    await this.process.quit();
    await this.open();
  }

  /** Keeps a picture in `tmp/screenshots`, for a person to look at. */
  async screenshot(name: string) {
    mkdirSync(screenshots, { recursive: true });
    await this.page.screenshot({ path: join(screenshots, `${name}.png`) });
  }

  /** Closes everything; fails on errors in the page or in the app's log. */
  async close() {
    await this.browser?.close();
    const code = await this.process.quit();
    await this.process.end();
    if (code) this.faults.push(`The app ended with code ${code}: ${this.process.log.slice(-20).join('\n')}`);
    const errors = [...this.faults, ...this.process.errors].filter(
      (error) => !this.expectedErrors.some((expected) => expected.test(error)),
    );
    if (errors.length > 0) throw new Error(`The app reported errors:\n${errors.join('\n')}`);
  }
}
