import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { GameState } from '../../../../shared/records/game-state.ts';
import type { MatchEvent } from '../../../../shared/records/match-event.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson } from '../../storage/files/update-json.ts';
import {
  removeCutOffWrite,
  replaceFile,
  setDamagedFileAside,
  writeFileSafely,
} from '../../storage/files/write-file.ts';
import { keptSnapshotMs } from '../tuning.ts';

/** A match as its first post shows it. */
type BegunMatch = Pick<GameState, 'map' | 'gameMode'> & { gameStartTime: number };

/** How the match stands. */
type Standing = Pick<GameState, 'ctScore' | 'tScore' | 'playerTeam'> & { atMs: number };

type Needs = { folder: string; now(): number; log: AppLog };

const freshRecord = (): Sidecar => ({ schemaVersion: 2, events: [], notes: [] });

/** An ended match carries its start in its name. */
export const endedMatchName = /^temp_events_\d+\.json$/;
/** What else may be left over: events of a match found later, and files that couldn't be read. */
const otherLeftName = /^(recovered-\d+\.json|temp_events\.json\.damaged-\d+)$/;

/**
 * The events of the match being played, on disk from their first moment: a sidecar in the making.
 * Nobody waits for its writes, and of several that wait only the newest is done.
 */
export class EventsFile {
  private record: Sidecar | undefined;
  private isWriteDue = false;
  private lastWork: Promise<unknown> = Promise.resolve();
  private readonly path: string;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    this.path = join(needs.folder, 'temp_events.json');
  }

  /** What an earlier run of the app has left. */
  async load(): Promise<Sidecar> {
    this.record ??= await this.read();
    return this.record;
  }

  begin({ gameStartTime, map, gameMode }: BegunMatch) {
    this.record = {
      ...freshRecord(),
      // The save gives it its id.
      metadata: {
        id: '',
        mapName: map ?? '',
        gameMode: gameMode ?? undefined,
        ctScore: 0,
        tScore: 0,
        timestamp: gameStartTime,
      },
      videoStartTime: gameStartTime,
    };
    this.write();
  }

  add(events: readonly MatchEvent[], changes: Partial<Sidecar>, standing?: Standing) {
    const { record } = this;
    if (!record) return;
    Object.assign(record, changes);
    record.events.push(...events);
    if (record.metadata && standing) {
      const { ctScore, tScore, playerTeam, atMs } = standing;
      Object.assign(record.metadata, { ctScore, tScore, playerTeam: playerTeam ?? undefined, timestamp: atMs });
    }
    this.write();
  }

  /** Puts an ended match aside for its save and makes room for the next. Answers the file. */
  async takeSnapshot(endMs: number): Promise<string> {
    const { record = freshRecord() } = this;
    if (record.metadata) record.metadata.timestamp = endMs;
    const snapshot = join(this.needs.folder, `temp_events_${record.videoStartTime ?? this.needs.now()}.json`);
    this.forget();
    await this.inTurn(async () => {
      // On a full drive what was written before has to do.
      await writeFileSafely(this.path, JSON.stringify(record)).catch((error) =>
        this.needs.log.warn("Couldn't write the last events of the match:", error),
      );
      // In one step: whatever happens now, the next launch knows that this match is over.
      await replaceFile(this.path, snapshot);
    });
    return snapshot;
  }

  async discard() {
    this.forget();
    await this.inTurn(() => rm(this.path, { force: true }));
  }

  /** Resolves once all changes so far are on disk. */
  async settled() {
    await this.lastWork;
  }

  /** Removes what no save has come for in days. */
  cleanUp(inUse: ReadonlySet<string>) {
    const { folder, now, log } = this.needs;
    return this.inTurn(async () => {
      for (const name of await readdir(folder).catch(() => [])) {
        const path = join(folder, name);
        if (name.endsWith('.json.tmp')) await removeCutOffWrite(path);
        if (!(endedMatchName.test(name) || otherLeftName.test(name)) || inUse.has(path)) continue;
        const writtenMs = (await stat(path).catch(() => undefined))?.mtimeMs ?? Infinity;
        if (now() - writtenMs <= keptSnapshotMs) continue;
        log.warn(`Found orphaned extraction snapshot from previous session: ${name}`);
        await rm(path, { force: true });
      }
    });
  }

  private async read(): Promise<Sidecar> {
    try {
      const found = await readJson<Partial<Sidecar>>(this.path);
      if (!found) return freshRecord();
      if (!Array.isArray(found.events)) throw new Error('Unexpected temp events file shape');
      return { ...freshRecord(), ...found, events: found.events };
    } catch (error) {
      this.needs.log.error('Temp events file corrupt/unreadable, backing it up and starting fresh:', error);
      await setDamagedFileAside(this.path).catch(() => {});
      return freshRecord();
    }
  }

  private write() {
    if (this.isWriteDue) return;
    this.isWriteDue = true;
    void this.inTurn(async () => {
      this.isWriteDue = false;
      if (this.record) await writeFileSafely(this.path, JSON.stringify(this.record));
    });
  }

  /** A write that still waits belongs to the next match from now on, which needs another one after it. */
  private forget() {
    this.record = undefined;
    this.isWriteDue = false;
  }

  private inTurn(work: () => Promise<unknown>) {
    this.lastWork = this.lastWork
      .then(work)
      .catch((error) => this.needs.log.error("Couldn't keep the events of the match on disk:", error));
    return this.lastWork;
  }
}
