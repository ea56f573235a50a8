/*
 * Gives the page its bridge to the main process. Single calls go through `invoke`, messages from
 * the main process through `listen`, and procedure calls over a message channel whose two ends are
 * handed out when the page asks.
 */
import { contextBridge, ipcRenderer, webUtils } from 'electron';
import { createWindowBridge } from '../../shared/rpc/window-bridge.ts';

type Answer = { value: unknown } | { error: string };

async function invoke(channel: string, ...args: unknown[]) {
  const answer = (await ipcRenderer.invoke(channel, ...args)) as Answer;
  // The main process answers a failure as data; thrown here, the error carries exactly that text.
  if ('error' in answer) throw new Error(answer.error);
  return answer.value;
}

function listen(channel: string, listener: (...args: never[]) => void) {
  // The event itself would hand the page more than the message.
  const withoutEvent = (_event: unknown, ...args: unknown[]) => listener(...(args as never[]));
  ipcRenderer.on(channel, withoutEvent);
  // `off` finds a listener by identity, so it needs the wrapper and not `listener`.
  return () => void ipcRenderer.off(channel, withoutEvent);
}

const country = '--locale-country=';

contextBridge.exposeInMainWorld(
  'windowBridge',
  createWindowBridge(
    { invoke, listen },
    {
      localeCountry: process.argv.find((arg) => arg.startsWith(country))?.slice(country.length) ?? '',
      devCaptureWindow: {
        open: (route) => invoke('tolvanex:dev-capture-window:open', route) as Promise<number>,
        close: (id) => invoke('tolvanex:dev-capture-window:close', id) as Promise<void>,
        closeAll: () => invoke('tolvanex:dev-capture-window:close-all') as Promise<void>,
      },
      getPathForFile: async (file) => webUtils.getPathForFile(file),
      grabPicture: (rect) => invoke('tolvanex:grab-picture', rect) as Promise<Uint8Array<ArrayBuffer> | null>,
    },
  ),
);

// Each page asks for its port once it listens, so that neither side has to wait for the other.
window.addEventListener('message', ({ source, data }) => {
  // The port message posted below arrives here too and is ignored, as its data differs.
  if (source !== window || data !== 'tolvanex:connect') return;
  const { port1, port2 } = new MessageChannel();
  // One end goes to the main process, the other to the page, which then talk without this script.
  ipcRenderer.postMessage('tolvanex:port', null, [port1]);
  window.postMessage('tolvanex:port', location.origin, [port2]);
});
