import type { AppLog } from '../../logging/app-log.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { writeFileSafely } from '../../storage/files/write-file.ts';

const format = 1;

type IndexFile = { format: number; empty: Record<string, string> };
type Needs = { path: string; log: AppLog };

/** Remembers which sidecars hold no notes, so that they needn't be read again after a start. */
export class EmptyNotesIndex {
  private empty: Map<string, string> | undefined;
  private isChanged = false;
  private saving = Promise.resolve();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async load() {
    if (this.empty) return;
    // It only saves time: a damaged one is made anew.
    const stored = await readJson<IndexFile>(this.needs.path).catch(() => null);
    this.empty = new Map(stored?.format === format ? Object.entries(stored.empty) : []);
  }

  isEmpty(key: string, version: string) {
    return this.empty?.get(key) === version;
  }

  add(key: string, version: string) {
    if (this.isEmpty(key, version)) return;
    this.empty?.set(key, version);
    this.isChanged = true;
  }

  /** Forgets the others, then writes what has changed. */
  save(keys: ReadonlySet<string>) {
    for (const key of this.empty?.keys() ?? []) {
      if (keys.has(key)) continue;
      this.empty?.delete(key);
      this.isChanged = true;
    }
    if (!this.isChanged) return;
    this.isChanged = false;
    const file: IndexFile = { format, empty: Object.fromEntries(this.empty ?? []) };
    this.saving = writeFileSafely(this.needs.path, JSON.stringify(file)).catch((error) => {
      this.isChanged = true;
      this.needs.log.warn(`Notes: couldn't save which sidecars hold no notes: ${error}`);
    });
  }

  indexSaved() {
    return this.saving;
  }
}
