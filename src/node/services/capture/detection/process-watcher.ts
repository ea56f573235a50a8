import { expeditedScanMs, idleScanMs, pidRecheckMs } from '../tuning.ts';

export type ProcessScan = { pid: number | null; running: boolean };

type Needs = {
  now(): number;
  isAlive(pid: number): boolean;
  /** Looks through all processes, which costs far more than asking for a known one. */
  scan(): Promise<ProcessScan>;
  onScanFailed(error: unknown): void;
};

/** Knows whether the game runs, at the price of as few scans as possible. */
export class ProcessWatcher {
  pid: number | null = null;
  private running = false;
  private lastScanAt = -Infinity;
  private expedited = false;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** There is a sign that the game runs. */
  expedite() {
    this.expedited = true;
  }

  /** Null when nobody can tell. */
  async tick(): Promise<boolean | null> {
    const sinceScanMs = this.needs.now() - this.lastScanAt;
    if (this.pid !== null) {
      if (!this.needs.isAlive(this.pid)) {
        this.pid = null;
        return this.scan(false);
      }
      return sinceScanMs < pidRecheckMs || this.scan(true);
    }
    if (!this.running && sinceScanMs < (this.expedited ? expeditedScanMs : idleScanMs)) return false;
    this.expedited = false;
    return this.scan(null);
  }

  /** `known` is what to go on with when the scan fails. */
  private async scan(known: boolean | null): Promise<boolean | null> {
    this.lastScanAt = this.needs.now();
    try {
      const { pid, running } = await this.needs.scan();
      this.pid = pid;
      this.running = running;
      return running;
    } catch (error) {
      this.needs.onScanFailed(error);
      if (known === false) this.running = false;
      return known;
    }
  }
}
