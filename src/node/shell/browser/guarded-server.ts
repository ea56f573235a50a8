import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { type WebSocket, WebSocketServer } from 'ws';
import { createServer } from '../../http-server.ts';
import type { MediaHandler } from '../desktop-shell.ts';

type Routes = {
  page: MediaHandler;
  media: Record<string, MediaHandler>;
  /** Takes a dropped file over, with the time of its last change, and answers its path. */
  keepFile(name: string, content: Readable, modifiedMs: number): Promise<string>;
  onSocket(socket: WebSocket, request: IncomingMessage): void;
  onFailure(what: string, error: unknown): void;
};

/**
 * The window's port on this machine. Whoever opens one of its addresses gets a cookie;
 * everything else needs that cookie and must come from our own page.
 */
export class GuardedServer {
  private readonly routes: Routes;
  private readonly secret = randomBytes(24).toString('base64url');
  private readonly tickets = new Set<string>();
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 256 << 20 });
  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch((error: NodeJS.ErrnoException) => {
      // A seek or a closed page breaks off a response: that is no fault.
      if (response.headersSent || response.destroyed) return response.destroy();
      this.routes.onFailure(`${request.method} ${request.url}`, error);
      response.writeHead(500).end(error.message);
    });
  });
  private host = '';

  constructor(routes: Routes) {
    this.routes = routes;
  }

  /** On this port if it is free, else on any. */
  async listen(wantedPort = 0) {
    this.server.on('upgrade', (request, socket, head) => {
      if (!this.isOurs(request) || !request.headers.origin) return socket.destroy();
      this.sockets.handleUpgrade(request, socket, head, this.routes.onSocket);
    });
    this.server.listen(wantedPort, '127.0.0.1');
    await once(this.server, 'listening').catch(() => once(this.server.listen(0, '127.0.0.1'), 'listening'));
    this.host = `127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** An address that opens the page. Other users can read a program's arguments: what stands there works only once. */
  address({ once }: { once: boolean }) {
    const ticket = `${once ? 'once' : 'open'}-${randomBytes(24).toString('base64url')}`;
    this.tickets.add(ticket);
    return `http://${this.host}/?ticket=${ticket}`;
  }

  close() {
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.close();
    this.server.closeAllConnections();
  }

  private get cookie() {
    // Cookies know no ports: the name keeps two running apps apart.
    return `tolvanex_${this.host.split(':')[1]}=${this.secret}`;
  }

  private isOurs({ headers }: IncomingMessage) {
    const origin = `http://${this.host}`;
    return (
      headers.host === this.host &&
      (headers.origin ?? origin) === origin &&
      // Pages on other ports of this machine get the cookie sent along too.
      ['same-origin', 'none', undefined].includes(headers['sec-fetch-site'] as string | undefined) &&
      Boolean(headers.cookie?.split('; ').includes(this.cookie))
    );
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    const url = URL.parse(`http://${this.host}${request.url}`);
    if (!url) return response.writeHead(400).end();
    const ticket = url.searchParams.get('ticket');
    if (ticket && request.headers.host === this.host && this.tickets.has(ticket)) {
      if (ticket.startsWith('once')) this.tickets.delete(ticket);
      response.writeHead(302, { location: '/', 'set-cookie': `${this.cookie}; HttpOnly; SameSite=Strict; Path=/` });
      return response.end();
    }
    if (!this.isOurs(request)) return response.writeHead(403).end();
    if (request.method === 'POST') return this.takeFile(request, response, url);
    // /media/<scheme>/<rest> stands for <scheme>://<rest>
    const [, scheme = '', rest] = /^\/media\/([a-z-]+)\/(.+)$/.exec(url.pathname) ?? [];
    const media = Object.hasOwn(this.routes.media, scheme) ? this.routes.media[scheme] : undefined;
    const { method = 'GET', headers } = request;
    const asked = new Request(media ? `${scheme}://${rest}${url.search}` : url, {
      method,
      headers: headers.range ? { range: headers.range } : {},
    });
    const result = await (media ?? this.routes.page)(asked);
    response.writeHead(result.status, {
      ...Object.fromEntries(result.headers),
      'x-content-type-options': 'nosniff',
      'cross-origin-resource-policy': 'same-origin',
    });
    if (result.body) await pipeline(Readable.fromWeb(result.body as never), response);
    else response.end();
  }

  private async takeFile(request: IncomingMessage, response: ServerResponse, { pathname }: URL) {
    const [, name] = /^\/files\/([^/]+)$/.exec(pathname) ?? [];
    if (!name || !request.headers.origin) return response.writeHead(404).end();
    const modifiedMs = Date.parse(request.headers['last-modified'] ?? '');
    const path = await this.routes.keepFile(decodeURIComponent(name), request, modifiedMs);
    response.writeHead(200, { 'content-type': 'text/plain; charset=utf-8' }).end(path);
  }
}
