import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { createServer } from '../../../http-server.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { Diagnostics } from '../../logging/diagnostics.ts';
import { bindPauseMs, bindTries, keepAliveMs, mostPostBytes } from '../tuning.ts';

type Needs = {
  /** Called once the game has its answer: it must never wait for the app. */
  onPost(body: unknown): void;
  /** Between two tries for a port that another program holds. */
  pauseMs?: number;
  diagnostics: Diagnostics;
  capture(event: string, properties: Record<string, unknown>): void;
  log: AppLog;
};

/** Takes the state that CS2 posts. Only programs of this machine reach it, and no web page. */
export class GameListener {
  private readonly server: Server;
  private isStopped = false;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    this.server = createServer({ keepAliveTimeout: keepAliveMs }, (request, response) =>
      this.answer(request, response),
    );
  }

  /** Answers the port that it got; null when there is none to be had. */
  async start(wantedPort: number): Promise<number | null> {
    const { pauseMs = bindPauseMs, diagnostics, capture, log } = this.needs;
    let attempts = 1;
    let failure = await this.listen(wantedPort);
    // Only a port in use is worth waiting for; any other failure goes straight to the fallback.
    // `attempts` starts at 1, so `bindTries` includes the first try.
    for (; failure?.code === 'EADDRINUSE' && attempts < bindTries; attempts++) {
      diagnostics('gsi.listener', 'warn', {
        port: wantedPort,
        reason: 'address_in_use',
        attempt: attempts,
        of: bindTries,
        retry_in_s: pauseMs / 1000,
        note: 'another process holds the GSI port',
      });
      await wait(pauseMs);
      // `stop` may have been called during the pause, and listening again would reopen a server
      // that was meant to be closed.
      if (this.isStopped) return null;
      failure = await this.listen(wantedPort);
    }
    if (failure) {
      const { code } = failure;
      // Port 0 lets the system pick any free port.
      const last = await this.listen(0);
      if (last) {
        diagnostics('gsi.listener', 'failed', {
          port: wantedPort,
          code: last.code ?? 'unknown',
          error: last.message,
          fallback: 'os_picked_port_failed',
          impact: 'no matches will be detected for the lifetime of this process',
        });
        capture('GSI_LISTENER_FAILED', { code: last.code });
        return null;
      }
      diagnostics('gsi.listener', 'warn', {
        port: wantedPort,
        reason: code === 'EADDRINUSE' ? 'address_in_use' : 'port_unavailable',
        code,
        attempts,
        moved_to: this.port,
        note:
          code === 'EACCES'
            ? 'Windows reserves this port (Hyper-V, WSL or Docker), moved to one the OS picked'
            : 'port could not be bound, moved to one the OS picked',
      });
      capture('GSI_LISTENER_MOVED', { code, attempts });
    }
    const { port } = this;
    if (port === null) return null;
    log.info(`Listening for CS2 GSI events on port ${port}...`);
    const movedFrom = port === wantedPort ? undefined : wantedPort;
    // Counts the retries: 0 when the first try got the port.
    diagnostics('gsi.listener', 'ok', { port, attempt: attempts - 1, moved_from: movedFrom });
    // Added once the port is bound, because `listen` handles errors until then. Without a
    // listener, an `error` event of the server would be thrown.
    this.server.on('error', (error) => log.error('GSI listener error:', error));
    return port;
  }

  stop() {
    this.isStopped = true;
    this.server.close();
    // The game's kept-alive connections would otherwise hold the server open after `close`.
    this.server.closeAllConnections();
  }

  private get port() {
    return (this.server.address() as AddressInfo | null)?.port ?? null;
  }

  /**
   * Resolves with the error instead of rejecting, so `start` can choose by its code. Whichever
   * event comes first removes the other's handler, so that none is left over for the next try.
   */
  private listen(port: number): Promise<NodeJS.ErrnoException | undefined> {
    const { server } = this;
    return new Promise((resolve) => {
      const onError = (error: NodeJS.ErrnoException) => {
        server.off('listening', onListening);
        resolve(error);
      };
      const onListening = () => {
        server.off('error', onError);
        resolve(undefined);
      };
      server.once('error', onError).once('listening', onListening).listen(port, '127.0.0.1');
    });
  }

  private answer(request: IncomingMessage, response: ServerResponse) {
    const refusal = refusalOf(request);
    if (refusal) {
      response.writeHead(refusal, { connection: 'close' }).end();
      return;
    }
    const chunks: Buffer[] = [];
    let size = 0;
    request.on('data', (chunk: Buffer) => {
      // Bytes past the limit are counted but not kept, which bounds the memory. The first chunk
      // that exceeds it sends the 413, and `headersSent` keeps later ones from answering again.
      size += chunk.length;
      if (size <= mostPostBytes) chunks.push(chunk);
      else if (!response.headersSent) response.writeHead(413, { connection: 'close' }).end(() => request.destroy());
    });
    request.on('end', () => {
      // Already answered with 413, so the incomplete body must not be parsed.
      if (response.headersSent) return;
      // The answer goes out before parsing, so the game gets a 200 even for a body that turns out
      // to be malformed.
      response.writeHead(200, { 'content-length': 0 }).end();
      this.take(Buffer.concat(chunks).toString('utf8'));
    });
    request.on('error', (error) => this.needs.log.debug('A post of the game broke off:', error));
  }

  /**
   * Parsing and handling are caught apart: bad JSON is a warning and `onPost` isn't called, while
   * an exception from `onPost` is logged as an error.
   */
  private take(text: string) {
    const { onPost, log } = this.needs;
    let body: unknown;
    try {
      body = JSON.parse(text);
    } catch (error) {
      log.warn('Failed to parse GSI request body:', error instanceof Error ? error.message : error);
      return;
    }
    try {
      onPost(body);
    } catch (error) {
      log.error("A post of the game couldn't be handled:", error);
    }
  }
}

/** The status that turns a request away. Browsers name the page they post for, and the host it believes to reach. */
function refusalOf({ method, url, headers }: IncomingMessage): number | undefined {
  const { origin, host = '' } = headers;
  // Any `Origin` is refused, whatever its value. `localhost:59889` passes as host; another name,
  // or none at all, gets 403 even if it leads to this machine.
  if (origin !== undefined || !/^(?:127\.0\.0\.1|localhost)(?::\d+)?$/i.test(host)) return 403;
  // The comparison includes the query, so `/?a=1` is a 404 as well.
  if (url !== '/') return 404;
  return method === 'POST' ? undefined : 405;
}
