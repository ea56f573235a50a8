import { steamId64Of } from './steam-id-64.ts';

type Properties = Record<string, unknown>;

/** An event's key, such as `VIDEO_PLAY`. It travels in lower case. */
export type UsageKey = Uppercase<string>;

type SentEvent = { event: string; properties: Properties; timeMs?: number; atOnce?: boolean };

type Batch = { event: string; properties: Properties; count: number; firstAtMs: number };

const batchMs = 60_000;

/** Happen so often that they are counted, not sent one by one. */
const frequent = new Set(
  (
    'VIDEO_PLAY VIDEO_PAUSE VIDEO_SEEK VIDEO_RATE_CHANGE TIMELINE_MARKER_CLICKED TIMELINE_DIMENSION_CHANGED ' +
    'TIMELINE_ZOOMED SHORTCUT_NAVIGATION FAST_FORWARD_USED DRAW_MODE_TOGGLE REPLAY_TOGGLED REPLAY_MODE_CHANGED ' +
    'REPLAY_SYNC_NUDGED REPLAY_LOS_TOGGLED REPLAY_MAP_CONTROL_TOGGLED REPLAY_CONTROL_PERSPECTIVE_CHANGED ' +
    'REPLAY_CONTROL_FOCUS_TOGGLED REPLAY_FOG_TOGGLED REPLAY_TRAILS_TOGGLED REPLAY_AUTO_CAMERA_TOGGLED ' +
    'REPLAY_FLASHES_TOGGLED REPLAY_FLASH_SELECTED REPLAY_FLASH_FOOTPRINT REPLAY_PLAYER_FOLLOWED REPLAY_EVENT_SEEK ' +
    'REPLAY_UTILITY_SELECTED SCOREBOARD_TOGGLED SCOREBOARD_TAB_CHANGED SCOREBOARD_ROUND_JUMPED'
  ).split(' '),
);

/** Words and switches tell two uses apart; figures don't. */
function batchKey(event: string, properties: Properties) {
  const kinds = Object.entries(properties)
    .filter(([, value]) => typeof value === 'string' || typeof value === 'boolean')
    .toSorted(([a], [b]) => (a < b ? -1 : 1));
  return `${event}:${JSON.stringify(Object.fromEntries(kinds))}`;
}

type Needs = { send(event: SentEvent): void; now(): number };

export class UsageEvents {
  private readonly batches = new Map<string, Batch>();
  private always: Properties = {};
  private left: string | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  capture(key: UsageKey, properties: Properties = {}) {
    const event = key.toLowerCase();
    if (!frequent.has(key)) return this.send({ event, properties });
    const batch = this.batches.get(batchKey(event, properties));
    if (batch) {
      batch.count++;
      batch.properties = properties;
    } else {
      this.batches.set(batchKey(event, properties), { event, properties, count: 1, firstAtMs: this.needs.now() });
    }
    this.timer ??= setTimeout(() => this.flush(), batchMs);
  }

  /** Counts nothing and waits for nothing, whatever the event. */
  captureAtOnce(key: UsageKey, properties: Properties = {}) {
    this.send({ event: key.toLowerCase(), properties, atOnce: true });
  }

  /** Sends what has been counted. */
  flush() {
    clearTimeout(this.timer);
    this.timer = undefined;
    const batches = [...this.batches.values()];
    this.batches.clear();
    for (const { event, properties, count, firstAtMs } of batches) {
      this.send({ event, properties: { ...properties, count }, timeMs: firstAtMs });
    }
  }

  /** Goes with every later event. */
  register(properties: { default_player_view?: string }) {
    this.always = { ...this.always, ...properties };
  }

  identify(steamId: string, steamName: string) {
    this.capture('USER_IDENTIFIED', { steam_id: steamId64Of(steamId), steam_name: steamName });
  }

  /** Leaves a word, such as where a page was opened from, for the event of the next screen. */
  leave(word: string) {
    this.left = word;
  }

  /** The word that was left, once. */
  takeLeft(): string | undefined {
    const { left } = this;
    this.left = undefined;
    return left;
  }

  private send(event: SentEvent) {
    this.needs.send({ ...event, properties: { ...this.always, ...event.properties } });
  }
}
