/*
 * Wraps a WebSocket as a port that outlives each single socket: 250 ms after a close, the next one
 * takes its place and reports to the same listeners. There is one listener of each kind, and a new
 * one replaces the last.
 */
import { pack, unpack } from '../../../shared/rpc/codec.ts';
import type { Port } from '../../../shared/rpc/port.ts';

/** A WebSocket that reopens itself. */
export function socketPort(url: string): Port {
  let socket: WebSocket | undefined;
  let onMessage = (_message: unknown) => {};
  let onState = (_open: boolean) => {};
  const connect = () => {
    socket = new WebSocket(url);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => onState(true);
    socket.onmessage = ({ data }) => onMessage(unpack(new Uint8Array(data as ArrayBuffer)));
    socket.onclose = () => {
      onState(false);
      setTimeout(connect, 250);
    };
  };
  connect();
  return {
    post: (message) => socket?.send(pack(message)),
    onMessage(listener) {
      onMessage = listener;
    },
    onState(listener) {
      onState = listener;
      // The socket may have opened before this listener came.
      if (socket?.readyState === WebSocket.OPEN) listener(true);
    },
  };
}
