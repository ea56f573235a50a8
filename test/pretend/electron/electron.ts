// As much of Electron as the app's shell uses, and as strict about the order of calls. No window opens:
// its page only asks for the app's version, as soon as it has loaded, and says the answer.
import { EventEmitter } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { MessageChannel } from 'node:worker_threads';
import type { Reply } from '../../../src/shared/rpc/port.ts';
import { packAlone, unpack } from '../../../src/shared/rpc/codec.ts';

/**
 * Turns true 20 ms after the first call of `whenReady` and never back. Without that call, creating
 * a window throws.
 */
let isReady = false;
const mustBeReady = (isWanted: boolean, what: string) => {
  if (isReady !== isWanted) throw new Error(`${what} is ${isWanted ? 'only' : 'not'} possible once Electron is ready`);
};

/** Emits an event that listeners may prevent. Answers whether it may go on. */
function ask(emitter: EventEmitter, name: string) {
  let isPrevented = false;
  // `emit` runs its listeners synchronously, so a listener that calls `preventDefault` after an
  // await is too late to stop anything.
  emitter.emit(name, { preventDefault: () => (isPrevented = true) });
  return !isPrevented;
}

class App extends EventEmitter {
  readonly isPackaged = false;
  setPath() {
    mustBeReady(false, 'Setting a folder');
  }
  setAppUserModelId() {}
  requestSingleInstanceLock = () => true;
  getLocaleCountryCode = () => 'DE';
  async whenReady() {
    await wait(20);
    isReady = true;
  }
  quit() {
    // Deferred so that the caller of `quit` finishes first. `before-quit` is asked before the
    // windows, and the first refusal ends the attempt with the process still running; SIGTERM
    // takes the same path and can be refused too.
    setImmediate(() => {
      if (!ask(this, 'before-quit') || !BrowserWindow.all.every((window) => ask(window, 'close'))) return;
      this.emit('quit');
      process.exit(0);
    });
  }
}
export const app = new App();
process.on('SIGTERM', () => app.quit());

type Handler = (request: Request) => Promise<Response>;
const handlers = new Map<string, Handler>();
export const protocol = {
  registerSchemesAsPrivileged: () => mustBeReady(false, 'Registering schemes'),
  handle: (scheme: string, handler: Handler) => void handlers.set(scheme, handler),
};

export const ipcMain = Object.assign(new EventEmitter(), { handle() {} });

/** A laptop with 1920 x 1080 points that shows everything at 150%, less the taskbar. */
const workAreaSize = { width: 1280, height: 672 };
/**
 * 1920 / 1.5 gives the width of 1280; 1080 / 1.5 is 720, of which the taskbar takes 48.
 */
export const screen = { getPrimaryDisplay: () => ({ workAreaSize }) };

export class BrowserWindow extends EventEmitter {
  /**
   * Windows join when constructed and are never removed, so `quit` asks hidden ones as well.
   */
  static readonly all: BrowserWindow[] = [];
  readonly webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler() {}, send() {} });
  constructor({ minHeight }: { minHeight: number }) {
    super();
    mustBeReady(true, 'A window');
    // A minimum height of 672 still fits, 673 throws. The check comes before the push, so a
    // rejected window never takes part in `quit`.
    if (minHeight > workAreaSize.height) throw new Error('The window is larger than the screen');
    BrowserWindow.all.push(this);
  }
  async loadURL(url: string) {
    // Handlers are keyed by scheme without the colon that `protocol` ends with. A scheme nobody
    // registered makes this call throw, which rejects `loadURL`.
    const page = await handlers.get(new URL(url).protocol.slice(0, -1))!(new Request(url));
    if (!(await page.text()).includes('<html')) throw new Error('There is no page');
    const { port1, port2 } = new MessageChannel();
    port2.on('message', (bytes: Uint8Array) => {
      const reply = unpack(bytes) as Reply;
      // Posting a view copies its whole underlying buffer. A reply of 20 bytes cut from a buffer
      // of 8192 would arrive with all 8192, and this check catches it.
      if (bytes.byteLength !== bytes.buffer.byteLength) throw new Error('More than the message has travelled');
      if (reply.kind === 'answer') console.log(`The page got ${String(reply.data)}`);
    });
    // Gives a Node port the shape of Electron's, with the message under `data`. Messages queue in
    // `port1` until the app calls `start`, so none is lost before that.
    const port = Object.assign(new EventEmitter(), {
      start: () => port1.on('message', (data) => port.emit('message', { data })),
      postMessage: (message: unknown) => port1.postMessage(message),
    });
    // The origin is the address less its last character, which fits only an address that ends in
    // the slash after the host. `URL.origin` would be the text `null` for a custom scheme.
    ipcMain.emit('tolvanex:port', {
      senderFrame: { parent: null, origin: new URL(url).href.slice(0, -1) },
      ports: [port],
    });
    // Sent after the app's listeners for the port have run. `loadURL` resolves without waiting for
    // the answer, which is printed later.
    port2.postMessage(packAlone({ id: 1, type: 'query', path: 'app.version' }));
  }
  hide() {
    this.emit('hide');
  }
  setMenuBarVisibility() {}
  setBackgroundColor() {}
  setTitleBarOverlay() {}
}

export const session = { defaultSession: { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} } };
export const Menu = { buildFromTemplate: (items: unknown) => items };
export class Tray extends EventEmitter {
  setToolTip() {}
  setContextMenu() {}
}
export const Notification = { isSupported: () => false };
export const nativeImage = { createFromPath: (path: string) => path };
export const nativeTheme = {};
export const safeStorage = { isEncryptionAvailable: () => isReady };
export const dialog = { showErrorBox: (title: string, text: string) => console.error(`${title}: ${text}`) };
export const shell = {};
