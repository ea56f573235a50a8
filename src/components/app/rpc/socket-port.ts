/*
 * Offers a WebSocket as a port, packing what goes out and unpacking what comes in. Each close
 * schedules the next attempt, and listeners hear only of changes.
 */
import { pack, unpack } from '../../../shared/rpc/codec.ts';
import type { Port } from '../../../shared/rpc/port.ts';

const firstRetryMs = 100;
const longestRetryMs = 5000;

/** A WebSocket that reopens itself. */
export function socketPort(url: string): Port {
  const states: ((open: boolean) => void)[] = [];
  let socket: WebSocket;
  let onMessage = (_message: unknown) => {};
  let open = false;
  let retryMs = firstRetryMs;
  const report = (isOpen: boolean) => {
    // A failed attempt closes without having opened; listeners already know that state.
    if (isOpen === open) return;
    open = isOpen;
    for (const listener of states) listener(open);
  };
  const connect = () => {
    socket = new WebSocket(url);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      retryMs = firstRetryMs;
      report(true);
    };
    socket.onmessage = ({ data }) => onMessage(unpack(new Uint8Array(data as ArrayBuffer)));
    socket.onclose = () => {
      report(false);
      setTimeout(connect, retryMs);
      // Waits grow from 100 to 200, 400 and so on up to 3200, then stay at 5000 until a socket
      // opens.
      retryMs = Math.min(retryMs * 2, longestRetryMs);
    };
  };
  connect();
  return {
    post: (message) => socket.send(pack(message)),
    onMessage: (listener) => void (onMessage = listener),
    onState(listener) {
      states.push(listener);
      listener(open);
    },
  };
}
