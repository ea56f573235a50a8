import { z } from 'zod';
import { postToAnalytics } from './post-to-analytics.ts';

type Needs = {
  /** Empty: every flag answers its default. */
  address: string;
  token: string;
  steamId(): string | undefined;
  now(): number;
  warn(message: string, cause: unknown): void;
};

const answerSchema = z.object({ enabled: z.boolean().nullish(), payload: z.json().optional() });

type Answer = { enabled: boolean | undefined; payload: unknown };
type Known = Answer & { readAtMs: number };

const keptMs = 10 * 60_000;

/** Switches that the product's makers can turn from afar. */
export class RemoteFlags {
  private readonly known = new Map<string, Known>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** `byDefault` holds until the service says otherwise. Out of reach, it leaves on what it has turned on. */
  async isOn(flag: string, byDefault: boolean): Promise<boolean> {
    const answer = (await this.evaluate(flag)) ?? (byDefault ? undefined : this.known.get(flag));
    return answer?.enabled ?? byDefault;
  }

  /** Undefined when the service has no opinion, which may change at any time. */
  async stateOf(flag: string): Promise<boolean | undefined> {
    if (this.known.get(flag)?.enabled === undefined) this.known.delete(flag);
    return (await this.evaluate(flag))?.enabled;
  }

  /** What belongs to the flag, or null when it is off. */
  async payloadOf(flag: string): Promise<unknown> {
    const answer = await this.evaluate(flag, 'Failed to read remote flag payload');
    return (answer?.enabled && answer.payload) || null;
  }

  private async evaluate(flag: string, failure = 'Failed to evaluate remote flag'): Promise<Answer | undefined> {
    const { address, steamId, now, warn } = this.needs;
    if (!address) return undefined;
    const known = this.known.get(flag);
    if (known && Math.abs(now() - known.readAtMs) < keptMs) return known;
    try {
      const said = await postToAnalytics(this.needs, '/flags', { flag, person: steamId() ?? 'anonymous' });
      const { enabled, payload } = answerSchema.parse(said);
      const answer = { enabled: enabled ?? undefined, payload, readAtMs: now() };
      this.known.set(flag, answer);
      return answer;
    } catch (error) {
      warn(`${failure} ${flag}:`, error);
      return undefined;
    }
  }
}
