/** A file, or files that belong together. The version changes whenever they do. */
export type Scanned = { key: string; version: string };

/** `cacheable` false reads the item again next time. Null entries aren't listed. */
export type Built<Entry> = { entry: Entry | null; cacheable: boolean };

export type ListSource<Item extends Scanned, Entry> = {
  /** What is there now; null when that can't be told, and the list stays as it is. */
  scan(): Promise<Item[] | null>;
  build(item: Item): Promise<Built<Entry>>;
  /** Puts the entries in order. */
  assemble(entries: Entry[]): Entry[];
  onChanged(): void;
};

/** Files read at the same time. */
const filesAtOnce = 16;

/** A list made from files, which reads only those that have changed. Entries that haven't stay the same objects. */
export class WatchedList<Item extends Scanned, Entry> {
  private entries: readonly Entry[] | undefined;
  private cache = new Map<string, { version: string; entry: Entry | null }>();
  private running: Promise<void> | undefined;
  private next: Promise<void> | undefined;
  private readonly source: ListSource<Item, Entry>;

  constructor(source: ListSource<Item, Entry>) {
    this.source = source;
  }

  /** Undefined until the first scan is done. */
  get list(): readonly Entry[] | undefined {
    return this.entries;
  }

  /** The list after a scan that begins now or later. Calls that come during a scan share the one after it. */
  refresh(): Promise<void> {
    if (!this.running) {
      this.running = this.scan().finally(() => (this.running = undefined));
      return this.running;
    }
    this.next ??= this.running.then(() => {
      this.next = undefined;
      return this.refresh();
    });
    return this.next;
  }

  private async scan() {
    const items = await this.source.scan();
    if (!items) {
      if (!this.entries) this.show([]);
      return;
    }
    const cache: typeof this.cache = new Map();
    const entries = await inParallel(items, filesAtOnce, async (item) => {
      const known = this.cache.get(item.key);
      const isKnown = known?.version === item.version;
      const { entry, cacheable } = isKnown ? { ...known, cacheable: true } : await this.source.build(item);
      if (cacheable) cache.set(item.key, { version: item.version, entry });
      return entry;
    });
    this.cache = cache;
    this.show(this.source.assemble(entries.filter((entry) => entry !== null) as Entry[]));
  }

  private show(entries: readonly Entry[]) {
    const before = this.entries;
    const isSame = before?.length === entries.length && before.every((entry, i) => entry === entries[i]);
    if (isSame) return;
    this.entries = entries;
    this.source.onChanged();
  }
}

/** Results in the order of the items. */
export async function inParallel<Item, Result>(
  items: readonly Item[],
  atOnce: number,
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const queue = items.entries();
  const workers = Array.from({ length: Math.min(atOnce, items.length) }, async () => {
    for (const [i, item] of queue) results[i] = await work(item);
  });
  await Promise.all(workers);
  return results;
}
