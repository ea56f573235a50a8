import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { pack, unpack } from '../../../shared/rpc/codec.ts';
import type { Port } from '../../../shared/rpc/port.ts';

/** Whatever is posted in one turn leaves in one write, which costs more than the messages themselves. */
export function socketPort(socket: WebSocket, stream: Duplex): Port {
  let isGathering = false;
  const send = () => {
    isGathering = false;
    stream.uncork();
  };
  // Its close follows.
  socket.on('error', () => {});
  return {
    post(message) {
      const bytes = pack(message);
      if (!isGathering) {
        isGathering = true;
        stream.cork();
        process.nextTick(send);
      }
      socket.send(bytes);
    },
    onMessage: (listener) => void socket.on('message', (bytes) => listener(unpack(bytes as Buffer))),
    onState(listener) {
      listener(socket.readyState === socket.OPEN);
      socket.on('close', () => listener(false));
    },
  };
}
