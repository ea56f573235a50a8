import { basename } from 'node:path';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { updateJsonLocked } from '../../storage/files/update-json.ts';
import { isCurrentSidecar, migrateSidecar } from './migrate-sidecar.ts';
import { repairEvents } from './repair-events.ts';

export type LoadedEventData = {
  eventData: Sidecar;
  /** The file is being rewritten in its current form: don't cache by its times yet. */
  migrated: boolean;
};

/** Lists sort and show these: one match that was edited by hand must not take all others from the screen. */
const isNamed = ({ metadata }: Sidecar) =>
  [metadata?.id, metadata?.mapName].every((name) => typeof (name ?? '') === 'string');

/** Brings sidecars into the shape in which the library shows them. */
export class EventDataLoader {
  private readonly reported = new Set<string>();
  private readonly log: AppLog;
  private readonly rewrites: boolean;

  /** `rewrites` false leaves old files as they are: only the main process may write them. */
  constructor({ log, rewrites = true }: { log: AppLog; rewrites?: boolean }) {
    this.log = log;
    this.rewrites = rewrites;
  }

  /** Takes the text of the sidecar at `path`; null when it makes no sense. */
  loadEventData(path: string, text: string): LoadedEventData | null {
    try {
      const stored = JSON.parse(text) as Sidecar;
      if (!isNamed(stored)) throw new Error("its match's id or map is no text");
      const migrated = !isCurrentSidecar(stored);
      const sidecar = migrated ? migrateSidecar(stored) : { ...stored, events: stored.events ?? [] };
      const { events, knifeRepair, killCorrection } = repairEvents(sidecar);
      const name = basename(path);
      if (knifeRepair) {
        const { detectedBy, placedBy } = knifeRepair;
        const how = `detected by ${detectedBy}, placed by ${placedBy}`;
        this.reportOnce('debug', path, `Recovered round 1 after knife restart in ${name} (${how})`);
      }
      if (killCorrection) {
        const { removed, added } = killCorrection;
        const what = `${removed} removed, ${added} restored`;
        this.reportOnce('info', path, `Kills corrected from the demo in ${name}: ${what}`);
      }
      if (migrated && this.rewrites) void this.writeMigrated(path);
      return { eventData: { ...sidecar, events: [...events] }, migrated };
    } catch (error) {
      this.log.error(`Error loading event data from ${path}:`, error);
      return null;
    }
  }

  private async writeMigrated(path: string) {
    try {
      const written = await updateJsonLocked<Sidecar>(path, (current) =>
        current && !isCurrentSidecar(current) ? migrateSidecar(current) : null,
      );
      if (written) this.log.info(`Migrated event data schema: ${path}`);
    } catch (error) {
      this.log.warn(`Could not write migrated event data for ${path}:`, error);
    }
  }

  private reportOnce(level: 'debug' | 'info', path: string, message: string) {
    const key = `${level} ${path}`;
    if (this.reported.has(key)) return;
    this.reported.add(key);
    this.log[level](message);
  }
}
