import { spawn } from 'node:child_process';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { type WebSocket, WebSocketServer } from 'ws';
import { pack, unpack } from '../../shared/rpc/codec.ts';
import type { Port } from '../../shared/rpc/port.ts';
import { sharePort } from '../../shared/rpc/shared-port.ts';
import type { DesktopShell, SecretVault } from './desktop-shell.ts';
import { findBrowser } from './find-browser.ts';

/** The same app in plain Node: the window is a browser on a guarded loopback port. */
export function createBrowserShell(options: { profile: string; openBrowser: boolean }): DesktopShell {
  mkdirSync(options.profile, { recursive: true });
  const mayQuit: (() => boolean)[] = [];
  let close = () => {};
  const quit = () => {
    if (!mayQuit.every((listener) => listener())) return;
    close();
    process.exit();
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, quit);
  return {
    kind: 'browser',
    packaged: false,
    now: () => Date.now(),
    whenReady: async () => {},
    async openWindow({ page, media, onPort }) {
      const token = randomBytes(24).toString('base64url');
      let host = '';
      const cookie = () => `tolvanex_${host.split(':')[1]}=${token}`;
      const allowed = ({ headers }: IncomingMessage) =>
        headers.host === host &&
        (headers.origin ?? `http://${host}`) === `http://${host}` &&
        headers.cookie?.split('; ').includes(cookie());

      const answer = async (request: IncomingMessage, response: ServerResponse) => {
        const url = new URL(`http://${host}${request.url}`);
        if (request.headers.host === host && url.searchParams.get('token') === token) {
          response.writeHead(302, { location: '/', 'set-cookie': `${cookie()}; HttpOnly; SameSite=Strict; Path=/` });
          return response.end();
        }
        if (!allowed(request)) return response.writeHead(403).end();
        // /media/<scheme>/<rest> stands for <scheme>://<rest>
        const [, scheme = '', rest] = /^\/media\/([a-z-]+)\/(.+)$/.exec(url.pathname) ?? [];
        const { method = 'GET', headers } = request;
        const web = new Request(media[scheme] ? `${scheme}://${rest}` : url, {
          method,
          headers: headers.range ? { range: headers.range } : {},
        });
        const result = await (media[scheme] ?? page)(web);
        response.writeHead(result.status, Object.fromEntries(result.headers));
        if (result.body) await pipeline(Readable.fromWeb(result.body as never), response);
        else response.end();
      };
      // A seek or a closed page breaks off a response: that is no fault.
      const server = createServer((request, response) => {
        answer(request, response).catch(() => response.destroy());
      });
      const sockets = new WebSocketServer({ noServer: true, maxPayload: 64 << 20 });
      server.on('upgrade', (request, socket, head) => {
        if (!allowed(request) || !request.headers.origin) return socket.destroy();
        sockets.handleUpgrade(request, socket, head, (ws) => onPort(sharePort(socketPort(ws)).procedures));
      });
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
      host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
      const address = `http://${host}/?token=${token}`;
      close = () => {
        for (const ws of sockets.clients) ws.terminate();
        server.close();
        server.closeAllConnections();
      };
      const browser = options.openBrowser && findBrowser();
      if (browser) {
        const profile = join(options.profile, 'browser');
        const flags = [`--app=${address}`, `--user-data-dir=${profile}`, '--no-first-run'];
        if (process.getuid?.() === 0) flags.push('--no-sandbox');
        spawn(browser, flags, { stdio: 'ignore' }).once('exit', quit);
      } else console.log(`Tolvanex is open at ${address}`);
      return { show() {}, hide() {}, send() {}, on() {}, onClose() {} };
    },
    setTray() {},
    notify({ title, body }) {
      console.error(`${title}: ${body}`);
      return true;
    },
    showError: (title, text) => console.error(`${title}: ${text}`),
    setLoginItem: () => false,
    onDeepLink(scheme, listener) {
      const url = process.argv.find((arg) => arg.startsWith(`${scheme}:`));
      if (url) listener(url);
    },
    secrets: fileVault(join(options.profile, 'secret.key')),
    // No sign-in window here: an empty session, so callers see "signed out".
    loginSession: () => ({
      signIn: async () => {},
      fetch: (url, init) => fetch(url, init),
      cookies: async () => [],
      clear: async () => {},
    }),
    pickFolder: async () => undefined,
    openExternal: async () => {},
    showInFolder() {},
    copyFiles: async () => false,
    onQuit: (listener) => void mayQuit.push(listener),
    quit,
  };
}

function socketPort(ws: WebSocket): Port {
  return {
    post: (message) => ws.send(pack(message)),
    onMessage: (listener) => void ws.on('message', (bytes) => listener(unpack(bytes as Buffer))),
    onState(listener) {
      listener(true);
      ws.on('close', () => listener(false));
      ws.on('error', () => {});
    },
  };
}

/** Encrypts with a key file only this user can read: weaker than the system's own storage. */
function fileVault(keyFile: string): SecretVault {
  if (!existsSync(keyFile)) writeFileSync(keyFile, randomBytes(32), { mode: 0o600 });
  const key = readFileSync(keyFile);
  return {
    available: () => true,
    encrypt(text) {
      const iv = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, iv);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), body]);
    },
    decrypt(secret) {
      const decipher = createDecipheriv('aes-256-gcm', key, secret.subarray(0, 12));
      decipher.setAuthTag(secret.subarray(12, 28));
      return decipher.update(secret.subarray(28), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}
