import { createInterface } from 'node:readline';
import { VideoRecord } from '../../shared/library/kept-video.ts';
import type { Port, Reply, Request } from '../../shared/rpc/port.ts';

/** Procedure calls as JSON lines, for tests and scripts. A line with `now` sets the clock instead. */
export class HeadlessPort implements Port {
  private readonly running = new Set<number>();
  private onRequest = (_request: Request) => {};

  /** Tells the other side that it may begin, and listens. */
  start({ setClock, onEnd }: { setClock(now: number): void; onEnd(): void }) {
    this.write({ kind: 'ready' });
    const lines = createInterface(process.stdin);
    lines.on('close', onEnd);
    lines.on('line', (line) => {
      const request = parse(line);
      if (!request) console.error(`Not a request: ${line.slice(0, 200)}`);
      else if ('now' in request) setClock(request.now);
      else this.take(request);
    });
  }

  post(reply: Reply) {
    const { id, kind } = reply;
    if (kind === 'data' || kind === 'answer') this.write({ id, kind: 'data', data: reply.data });
    // A line is written before the next value is made: nothing piles up here.
    if (kind === 'data') this.onRequest({ id, type: 'taken', count: 1 });
    if (kind === 'error') this.write({ id, kind, error: reply.error });
    if (kind === 'answer' || kind === 'done') this.write({ id, kind: 'done' });
    if (kind === 'answer' || kind === 'done' || kind === 'error') this.running.delete(id);
  }

  onMessage(listener: (request: Request) => void) {
    this.onRequest = listener;
  }

  onState(listener: (open: boolean) => void) {
    listener(true);
  }

  private take(request: Request) {
    if (request.type === 'taken') return;
    this.onRequest(request);
    if (request.type !== 'stop') this.running.add(request.id);
    else if (this.running.delete(request.id)) this.write({ id: request.id, kind: 'done' });
  }

  private write(message: object) {
    process.stdout.write(`${lineOf(message)}\n`);
  }
}

function parse(line: string): Request | { now: number } | undefined {
  try {
    const request: unknown = JSON.parse(line);
    return typeof request === 'object' ? (request as Request) : undefined;
  } catch {
    return undefined;
  }
}

function lineOf(message: object): string {
  const texts: string[] = [];
  const line = JSON.stringify(message, function (this: Record<string, unknown>, key: string, json: unknown) {
    const value = this[key];
    // Thousands of matches would take seconds to look through.
    if (value instanceof VideoRecord) return `\0${texts.push(JSON.stringify(value)) - 1}`;
    return plain(value, json);
  });
  return texts.length > 0 ? line.replace(/"\\u0000(\d+)"/g, (marker, i) => texts[i] ?? marker) : line;
}

/** JSON knows neither typed arrays nor sets and maps. A Buffer has become an object of its own kind by now. */
function plain(value: unknown, json: unknown): unknown {
  if (ArrayBuffer.isView(value) && !(value instanceof DataView)) return Array.from(value as Uint8Array);
  if (value instanceof Set) return [...value];
  if (value instanceof Map) return Object.fromEntries(value);
  return json;
}
