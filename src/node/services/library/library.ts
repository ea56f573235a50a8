import type { AppEvents } from '../../app-events.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { MatchFiling } from './filing/match-filing.ts';
import { LibraryTree } from './library-tree.ts';

type Needs = { settings: SettingsStore; appEvents: AppEvents; now(): number; log: AppLog };

/** The matches, clips and notes that the app keeps, and what the user has decided about them. */
export class Library {
  readonly tree: LibraryTree;
  readonly filing: MatchFiling;

  constructor(needs: Needs) {
    this.tree = new LibraryTree(needs);
    this.filing = new MatchFiling({ ...needs, tree: this.tree });
  }

  start() {
    this.tree.start();
  }

  stop() {
    this.tree.stop();
  }
}
