import { createTRPCClient } from '@trpc/client';
import { portLink } from '../../src/components/app/rpc/port-link.ts';
import type { Procedures } from '../../src/node/rpc/router.ts';
import type { Port } from '../../src/shared/rpc/port.ts';
import { type AppOptions, AppProcess } from './app-process.ts';

/** The built app without a window, driven over JSON lines. */
export class HeadlessApp {
  readonly process: AppProcess;
  /** Every procedure, typed. Queries and subscriptions go on after a restart. */
  readonly rpc;
  private onMessage = (_message: unknown) => {};
  private onState = (_open: boolean) => {};

  constructor(options: AppOptions) {
    this.process = new AppProcess({ ...options, shell: 'headless' });
    this.rpc = createTRPCClient<Procedures>({ links: [portLink(this.createPort())] });
  }

  /** `now` sets its wall clock before anything else is asked of it. */
  async start({ now }: { now?: number } = {}) {
    const onLine = (line: string) => {
      const message = JSON.parse(line) as { kind: string };
      if (message.kind !== 'ready') this.onMessage(message);
      return message.kind === 'ready';
    };
    await this.process.start(onLine, () => this.onState(false));
    if (now !== undefined) this.send({ now });
    this.onState(true);
  }

  /** Sets the app's wall clock, which runs on from there. Durations and timers stay real. */
  async setClock(now: number) {
    this.send({ now });
    // Lines are read in order: once this is answered, the clock is set.
    await this.rpc.app.version.query();
  }

  private send(message: unknown) {
    this.process.write(`${JSON.stringify(message)}\n`);
  }

  private createPort(): Port {
    return {
      post: (message) => this.send(message),
      onMessage: (listener) => void (this.onMessage = listener),
      onState: (listener) => void (this.onState = listener),
    };
  }
}
