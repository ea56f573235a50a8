/*
 * Gathers log entries and posts them in batches, as OTLP in JSON. Entries come in through the sink
 * and wait in a list until start names a destination; from then on they go to the batch sender,
 * which calls send back with a batch. An empty address or a call of stop closes the sink, and what
 * comes later is dropped.
 */
import type { LogEntry, LogLevel } from './app-log.ts';
import { BatchSender } from './batch-sender.ts';

type Destination = {
  /** Takes OTLP logs over HTTP. Empty: nothing is sent. */
  address: string;
  token: string;
  clientId: string;
};

type Needs = {
  version: string;
  packaged: boolean;
  now(): number;
  warn(message: string, cause: unknown): void;
};

/** As OpenTelemetry numbers them. */
const severities: Record<LogLevel, number> = { debug: 5, info: 9, warn: 13, error: 17 };

const attribute = (key: string, stringValue: string) => ({ key, value: { stringValue } });

/** Sends the application log on to a log service. */
export class RemoteLog {
  private destination: Destination | undefined;
  private stopped = false;
  /** Lines from before `start`: how the settings were read, for one. */
  private early: LogEntry[] = [];
  private readonly sender: BatchSender<LogEntry>;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    this.sender = new BatchSender({
      send: (entries) => this.send(entries),
      onFailure: (error) => needs.warn('Could not send the log:', error),
      waitMs: 10_000,
      batchSize: 500,
      capacity: 2000,
    });
  }

  /**
   * A field with an arrow function, so that it can be handed on by itself and still know its
   * object.
   */
  readonly sink = (entry: LogEntry) => {
    if (this.stopped) return;
    if (this.destination) this.sender.add(entry);
    else this.early.push(entry);
  };

  /** Sends a first line at once, so that a wrong address shows. */
  start(destination: Destination) {
    const { early } = this;
    // Emptied even if the address is empty: the early lines are then let go, not kept in memory.
    this.early = [];
    this.stopped = !destination.address;
    if (this.stopped) return;
    // Must be set before the sink is called below, which would otherwise put its line back among
    // the early ones.
    this.destination = destination;
    // The early lines go first, so that the batch keeps the order of events.
    for (const entry of early) this.sender.add(entry);
    this.sink({ timeMs: this.needs.now(), level: 'info', text: 'Remote log export started' });
    void this.sender.flush();
  }

  async stop() {
    if (this.stopped) return;
    // Set before the flush: lines that come while it runs are dropped and can't prolong the end.
    this.stopped = true;
    await this.sender.flush();
  }

  private async send(entries: readonly LogEntry[]) {
    if (!this.destination) return;
    const { address, token, clientId } = this.destination;
    const { version, packaged } = this.needs;
    // Whole milliseconds with six zeros behind them are nanoseconds: 1700 becomes 1700000000. It
    // is put together as text because today's times in nanoseconds are too large for an exact
    // number.
    const logRecords = entries.map(({ timeMs, level, text }) => ({
      timeUnixNano: `${Math.round(timeMs)}000000`,
      severityNumber: severities[level],
      severityText: level.toUpperCase(),
      body: { stringValue: text },
    }));
    const attributes = [
      attribute('service.name', 'tolvanex'),
      attribute('service.version', packaged ? version : 'development'),
      attribute('deployment.environment', packaged ? 'production' : 'development'),
      attribute('client.id', clientId),
    ];
    const response = await fetch(address, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify({ resourceLogs: [{ resource: { attributes }, scopeLogs: [{ logRecords }] }] }),
      signal: AbortSignal.timeout(10_000),
    });
    // An error status doesn't make fetch reject, so it is thrown here for the sender to learn of
    // it.
    if (!response.ok) throw new Error(`the log service answered ${response.status}`);
  }
}
