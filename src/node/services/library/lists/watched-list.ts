/** A file, or files that belong together. The version changes whenever they do. */
export type Scanned = { key: string; version: string };

/** `cacheable` false reads the item again next time. Null entries aren't listed. */
export type Built<Entry> = { entry: Entry | null; cacheable: boolean };

/** What was read before, by key. */
export type KnownEntries<Entry> = Map<string, { version: string; entry: Entry | null }>;

export type ListSource<Item extends Scanned, Entry> = {
  /**
   * What is there now, the most wanted first; null when that can't be told, and the list stays as it is.
   * `names` are the entries of the folder that have changed, if nothing else has.
   */
  scan(names?: ReadonlySet<string>): Promise<readonly Item[] | null>;
  /** Takes those that are new or have changed, and what was read before. */
  build(items: readonly Item[], known: ReadonlyMap<string, { entry: Entry | null }>): Promise<Built<Entry>[]>;
  /** Puts the entries in order. */
  assemble(entries: Entry[]): Entry[];
  onChanged(): void;
  /** Brings back what an earlier run of the app has read. */
  load?(): Promise<KnownEntries<Entry>>;
  save?(known: KnownEntries<Entry>): void;
};

const shownFirst = 50;

/** A list made from files, which reads only those that have changed. Entries that haven't stay the same objects. */
export class WatchedList<Item extends Scanned, Entry> {
  private entries: readonly Entry[] | undefined;
  private isPart = false;
  private known: KnownEntries<Entry> | undefined;
  /** Undefined when anything may have changed. */
  private changedNames: Set<string> | undefined;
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

  /** Whether nothing is missing that only wasn't read yet. */
  get isWhole(): boolean {
    return this.entries !== undefined && !this.isPart;
  }

  /**
   * The list after a scan that begins now or later. Calls that come during a scan share the one after it.
   * Give the `names` of the folder's entries where only those have changed.
   */
  refresh(names?: Iterable<string>): Promise<void> {
    if (!names) this.changedNames = undefined;
    for (const name of names ?? []) this.changedNames?.add(name);
    if (!this.running) return this.run();
    this.next ??= this.running
      .catch(() => {})
      .then(() => {
        this.next = undefined;
        return this.running ?? this.run();
      });
    return this.next;
  }

  private run() {
    const names = this.changedNames;
    this.changedNames = new Set();
    this.running = this.scan(names).finally(() => (this.running = undefined));
    return this.running;
  }

  private async scan(names?: ReadonlySet<string>) {
    const { source } = this;
    const [items, known] = await Promise.all([source.scan(names), this.known ?? source.load?.() ?? new Map()]);
    this.known = known;
    if (!items) {
      if (!this.entries) this.show([]);
      return;
    }
    const current: KnownEntries<Entry> = new Map();
    const changed = items.filter(({ key, version }) => {
      const before = known.get(key);
      if (before?.version !== version) return true;
      current.set(key, before);
      return false;
    });
    const add = async (part: readonly Item[]) => {
      const built = await source.build(part, known);
      for (const [i, { key, version }] of part.entries()) {
        const { entry, cacheable } = built[i]!;
        current.set(key, { version: cacheable ? version : '', entry });
      }
      const entries = items.flatMap(({ key }) => current.get(key)?.entry ?? []);
      this.isPart = !items.every(({ key }) => current.has(key));
      this.show(source.assemble(entries as Entry[]));
    };
    // Nobody should have to wait for thousands of files to see the first.
    const isLongWait = !this.entries && changed.length > 4 * shownFirst;
    if (isLongWait) await add(changed.splice(0, shownFirst));
    await add(changed);
    this.known = current;
    source.save?.(current);
  }

  private show(entries: readonly Entry[]) {
    const before = this.entries;
    const isSame = before?.length === entries.length && before.every((entry, i) => entry === entries[i]);
    if (isSame) return;
    this.entries = entries;
    this.source.onChanged();
  }
}

/** Files read at the same time. */
const atOnce = 16;

/** Results in the order of the items. */
export async function inParallel<Item, Result>(
  items: readonly Item[],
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
