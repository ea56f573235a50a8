import { BatchSender } from '../logging/batch-sender.ts';
import { redactValue } from '../logging/redact.ts';
import { postToAnalytics } from './post-to-analytics.ts';

export type EventProperties = Record<string, unknown>;

type UsageEvent = { event: string; person: string; timeMs: number; properties: EventProperties };

type Needs = {
  /** Empty: nothing is kept or sent. */
  address: string;
  token: string;
  version: string;
  now(): number;
  /** The user's Steam id, once it is known. */
  steamId(): string | undefined;
  warn(message: string, cause: unknown): void;
};

/** Tells the product's makers which features are used. Never fails or delays its caller. */
export class Analytics {
  private clientId = '';
  private stopped = false;
  private readonly sender: BatchSender<UsageEvent>;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    this.sender = new BatchSender({
      send: async (events) => {
        await postToAnalytics(needs, '/events', { clientId: this.clientId, events });
      },
      onFailure: (error) => needs.warn('Could not send usage events:', error),
      waitMs: 10_000,
      batchSize: 100,
      capacity: 1000,
    });
  }

  start(clientId: string) {
    this.clientId = clientId;
  }

  async stop() {
    this.stopped = true;
    await this.sender.flush();
  }

  /** Takes an event's key, such as `MATCH_STARTED`; it travels in lower case. */
  capture(event: string, properties: EventProperties = {}, { timeMs = this.needs.now(), atOnce = false } = {}) {
    const { address, steamId, version } = this.needs;
    if (!address || this.stopped) return;
    this.sender.add({
      event: event.toLowerCase(),
      person: steamId() ?? this.clientId,
      timeMs,
      properties: redactValue({ ...properties, version }) as EventProperties,
    });
    if (atOnce) void this.sender.flush();
  }

  /** One answered request to a language model. */
  captureAiGeneration(properties: EventProperties) {
    this.capture('AI_GENERATION', properties);
  }
}
