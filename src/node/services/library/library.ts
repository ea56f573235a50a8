import type { AppEvents } from '../../app-events.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { LibraryTree } from './library-tree.ts';

type Needs = { settings: SettingsStore; appEvents: AppEvents };

/** The matches, clips and notes that the app keeps, and what the user has decided about them. */
export class Library {
  readonly tree: LibraryTree;

  constructor(needs: Needs) {
    this.tree = new LibraryTree(needs);
  }

  start() {
    this.tree.start();
  }

  stop() {
    this.tree.stop();
  }
}
