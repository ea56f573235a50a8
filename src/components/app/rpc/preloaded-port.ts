import { packAlone, unpack } from '../../../shared/rpc/codec.ts';
import type { Port } from '../../../shared/rpc/port.ts';

/** In Electron the preload script makes a port when the page asks for it, so neither has to wait for the other. */
export function preloadedPort(): Port {
  let port: MessagePort | undefined;
  let onMessage = (_message: unknown) => {};
  let onState = (_open: boolean) => {};
  window.addEventListener('message', ({ source, data, ports }) => {
    if (source !== window || data !== 'tolvanex:port') return;
    port = ports[0] as MessagePort;
    port.onmessage = (event) => onMessage(unpack(event.data as Uint8Array));
    onState(true);
  });
  window.postMessage('tolvanex:connect', location.origin);
  return {
    post: (message) => port?.postMessage(packAlone(message)),
    onMessage: (listener) => void (onMessage = listener),
    onState(listener) {
      onState = listener;
      listener(port !== undefined);
    },
  };
}
