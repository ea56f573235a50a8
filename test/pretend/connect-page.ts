import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { createTRPCClient } from '@trpc/client';
import { WebSocket } from 'ws';
import { portLink } from '../../src/components/app/rpc/port-link.ts';
import type { Procedures } from '../../src/node/rpc/router.ts';
import { socketPort } from '../../src/node/shell/browser/socket-port.ts';
import { sharePort } from '../../src/shared/rpc/shared-port.ts';
import type { AppProcess } from './app-process.ts';

/** Starts the app in its browser shell and stands in for the page: the same connection, without a browser. */
export async function connectPage(app: AppProcess) {
  let address = '';
  await app.start((line) => Boolean((address = /http:\S+/.exec(line)?.[0] ?? '')));
  const { origin } = new URL(address);
  const opened = await fetch(address, { redirect: 'manual' });
  const cookie = opened.headers.get('set-cookie')?.split(';')[0] ?? '';
  return { ...(await connect(origin, cookie)), address };
}

/** A second connection beside that of the page whose cookie it shows. */
export async function connect(origin: string, cookie: string) {
  const socket = new WebSocket(origin.replace('http', 'ws'), { headers: { cookie, origin } });
  const [[response]] = (await Promise.all([once(socket, 'upgrade'), once(socket, 'open')])) as [[IncomingMessage], []];
  const { procedures, talk } = sharePort(socketPort(socket, response.socket));
  const client = createTRPCClient<Procedures>({ links: [portLink(procedures)] });
  return { client, talk, close: () => socket.close() };
}
