import { createHash } from 'node:crypto';
import type { ShellWindow, WindowOptions } from '../desktop-shell.ts';
import { openBrowser } from './browser-program.ts';
import { GuardedServer } from './guarded-server.ts';
import { KeptFiles } from './kept-files.ts';
import { Pages } from './pages.ts';

type Options = {
  profile: string;
  /** False only says the address, for whoever drives the page from outside. */
  startBrowser: boolean;
  /** The user closed the window. */
  onClosed(): void;
};

/** A reload leaves a moment without a page. */
const reloadMs = 2000;
/** A browser that ran already takes the window over and leaves us without a process to watch. */
const firstPageMs = 20_000;

/** The same at every start: a browser keeps the compiled scripts of an address. */
const portOf = (profile: string) => 49_152 + (createHash('sha1').update(profile).digest().readUInt16LE() >> 2);

/** The window as a page in an installed browser. */
export class BrowserWindow {
  readonly pages: Pages;
  private readonly options: Options;
  private readonly files: KeptFiles;
  private server: GuardedServer | undefined;
  private browser: ReturnType<typeof openBrowser>;
  private closing: NodeJS.Timeout | undefined;

  constructor(options: Options) {
    this.options = options;
    this.files = new KeptFiles(options.profile);
    this.pages = new Pages(() => this.noticeEnd(reloadMs));
  }

  async open({ shown, page, media, onPort, bridge }: WindowOptions): Promise<ShellWindow> {
    const { files, pages } = this;
    await files.removeOld();
    this.server = new GuardedServer({
      page,
      media,
      keepFile: (...file) => files.keep(...file),
      onSocket: (socket, request) => pages.add(socket, request.socket, { onPort, bridge }),
      onFailure: (what, error) => console.error(`The window's request ${what} failed:`, error),
    });
    await this.server.listen(portOf(this.options.profile));
    if (!this.options.startBrowser) this.sayAddress();
    else if (shown) this.startBrowser();
    // Loaded while the browser starts, not when its first request waits for it.
    setImmediate(() => Response);
    return {
      show: () => this.show(),
      // A page can't hide its own window, and nothing here would bring it back.
      hide() {},
      setTitleBar() {},
      send: (channel, ...args) => pages.tell(channel, ...args),
      on: (event, listener) => pages.on(event, listener),
      // Without a tray the window may always close: then the app ends.
      onClose() {},
    };
  }

  show() {
    if (this.pages.count > 0) this.pages.tell('show');
    else if (this.server && this.options.startBrowser) this.startBrowser();
  }

  close() {
    this.browser?.kill();
    this.server?.close();
  }

  private startBrowser() {
    const { server, pages } = this;
    const browser = server && openBrowser(server.address({ once: true }), this.options.profile);
    if (!browser) return this.sayAddress();
    this.browser = browser;
    const pagesBefore = pages.opened;
    browser.once('exit', (code) => {
      this.browser = undefined;
      const wasOpen = pages.opened > pagesBefore;
      // On a machine without a screen the app runs on, for a browser elsewhere.
      if (code && !wasOpen) this.sayAddress();
      else this.noticeEnd(wasOpen ? 0 : firstPageMs);
    });
  }

  private sayAddress() {
    console.log(`Tolvanex is open at ${this.server?.address({ once: false })}`);
  }

  private noticeEnd(waitMs: number) {
    clearTimeout(this.closing);
    this.closing = setTimeout(() => {
      const isClosed = this.options.startBrowser && !this.browser && this.pages.count === 0;
      if (isClosed) this.options.onClosed();
    }, waitMs);
  }
}
