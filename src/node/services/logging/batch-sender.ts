type Needs<T> = {
  send(batch: readonly T[]): Promise<void>;
  /** The first failure after a success. */
  onFailure(error: unknown): void;
  waitMs: number;
  batchSize: number;
  /** Beyond it the oldest go: a service that is away must not fill the memory. */
  capacity: number;
};

const longestWaitMs = 10 * 60_000;

/** Gathers small records for a service outside and sends them together. Nothing waits for it. */
export class BatchSender<T> {
  private waiting: T[] = [];
  private timer: NodeJS.Timeout | undefined;
  private sending: Promise<void> | undefined;
  private failures = 0;
  private readonly needs: Needs<T>;

  constructor(needs: Needs<T>) {
    this.needs = needs;
  }

  add(record: T) {
    this.waiting.push(record);
    this.dropOldest();
    this.schedule();
  }

  /** Sends all that waits now. Never rejects. */
  async flush(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    await this.sending;
    this.sending ??= this.sendAll().finally(() => (this.sending = undefined));
    await this.sending;
  }

  private async sendAll() {
    const { send, onFailure, batchSize } = this.needs;
    while (this.waiting.length > 0) {
      const batch = this.waiting.splice(0, batchSize);
      try {
        await send(batch);
        this.failures = 0;
      } catch (error) {
        this.waiting.unshift(...batch);
        this.dropOldest();
        if (this.failures++ === 0) onFailure(error);
        this.schedule();
        return;
      }
    }
  }

  private dropOldest() {
    const excess = this.waiting.length - this.needs.capacity;
    if (excess > 0) this.waiting.splice(0, excess);
  }

  private schedule() {
    const waitMs = Math.min(this.needs.waitMs * 2 ** this.failures, longestWaitMs);
    this.timer ??= setTimeout(() => void this.flush(), waitMs).unref();
  }
}
