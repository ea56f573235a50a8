import type { Port } from '../../../shared/rpc/port.ts';
import { sharePort } from '../../../shared/rpc/shared-port.ts';
import type { WindowBridge } from '../../../shared/rpc/window-bridge.ts';
import { createBrowserBridge } from './browser-bridge.ts';
import { preloadedPort } from './preloaded-port.ts';
import { socketPort } from './socket-port.ts';
import { tellWhenLost } from './tell-when-lost.ts';

declare global {
  interface Window {
    windowBridge?: WindowBridge;
  }
}

/** Parts of the window are tested without a page: then nothing ever answers. */
const closedPort: Port = { post() {}, onMessage() {}, onState() {} };

function connect(): { procedurePort: Port; windowBridge: WindowBridge } {
  if (!globalThis.window) return { procedurePort: closedPort, windowBridge: {} as WindowBridge };
  if (window.windowBridge) return { procedurePort: preloadedPort(), windowBridge: window.windowBridge };
  const port = socketPort(`ws://${location.host}/`);
  tellWhenLost(port);
  const { procedures, talk } = sharePort(port);
  window.windowBridge = createBrowserBridge(talk);
  return { procedurePort: procedures, windowBridge: window.windowBridge };
}

/** The page's two ways to the main process, the same in every shell. */
export const { procedurePort, windowBridge } = connect();
