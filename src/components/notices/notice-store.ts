import { bandOf, type Notice, type NoticeChange, type NoticeOptions, type NoticeTone } from './notice.ts';

/** Time to read a notice that asks for nothing. */
const readMs = 10_000;

type Timer = ReturnType<typeof setTimeout>;

/**
 * What the window has to say: outcomes, work under way, trouble. Newest first, one notice a key.
 *
 * What went well leaves by itself. What waits on the user stays until it is dismissed or replaced, and so does running
 * work.
 */
export class NoticeStore {
  private notices: readonly Notice[] = [];
  private readonly listeners = new Set<() => void>();
  private readonly timers = new Map<string, Timer>();
  private holds = 0;
  private lastNumber = 0;

  readonly list = () => this.notices;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  info(title: string, options?: NoticeOptions) {
    return this.show('info', title, options);
  }

  success(title: string, options?: NoticeOptions) {
    return this.show('success', title, options);
  }

  warning(title: string, options?: NoticeOptions) {
    return this.show('warning', title, options);
  }

  error(title: string, options?: NoticeOptions) {
    return this.show('error', title, options);
  }

  working(title: string, options?: NoticeOptions) {
    return this.show('working', title, options);
  }

  /** Changes the words of a notice that is there; its tone stays. */
  update(key: string, change: NoticeChange) {
    const notice = this.notices.find((known) => known.key === key);
    if (!notice) return;
    const changed = { ...notice, ...change, updatedAt: Date.now() };
    this.set(this.notices.map((known) => (known === notice ? changed : known)));
  }

  dismiss(key: string) {
    this.stopTimer(key);
    if (this.notices.some((notice) => notice.key === key))
      this.set(this.notices.filter((notice) => notice.key !== key));
  }

  /** Takes away everything that has only been told. */
  clearDone() {
    for (const notice of this.notices) if (bandOf(notice) === 'done') this.dismiss(notice.key);
  }

  markSeen() {
    if (this.notices.some(({ seen }) => !seen)) this.set(this.notices.map((notice) => ({ ...notice, seen: true })));
  }

  /** Until the answered function is called, nothing leaves by itself: the list is open, or nobody sees the window. */
  hold() {
    if (this.holds++ === 0) for (const { key } of this.notices) this.stopTimer(key);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      if (--this.holds === 0) for (const notice of this.notices) this.startTimer(notice);
    };
  }

  /** Answers the key. */
  private show(tone: NoticeTone, title: string, options: NoticeOptions = {}): string {
    const { key = `notice-${++this.lastNumber}`, ...rest } = options;
    const leaves = tone === 'info' || tone === 'success';
    const notice: Notice = {
      ttlMs: leaves ? readMs : null,
      ...rest,
      key,
      tone,
      title,
      updatedAt: Date.now(),
      seen: false,
    };
    this.stopTimer(key);
    this.set([notice, ...this.notices.filter((known) => known.key !== key)]);
    if (this.holds === 0) this.startTimer(notice);
    return key;
  }

  private startTimer({ key, ttlMs }: Notice) {
    if (ttlMs !== null)
      this.timers.set(
        key,
        setTimeout(() => this.dismiss(key), ttlMs),
      );
  }

  private stopTimer(key: string) {
    clearTimeout(this.timers.get(key));
    this.timers.delete(key);
  }

  private set(notices: readonly Notice[]) {
    this.notices = notices;
    for (const listener of this.listeners) listener();
  }
}
