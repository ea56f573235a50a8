import { tidyTree } from '../../../shared/library/tidy-tree.ts';
import type { TreeLists } from '../../../shared/library/tree-edits.ts';
import type { AppEvents } from '../../app-events.ts';
import type { SaveOutcome, SettingsStore } from '../settings/settings-store.ts';

type Needs = { settings: SettingsStore; appEvents: AppEvents };

/**
 * Folders, filing and protection. Whoever changes them, a service or a screen, says what to do and never sends a list:
 * each step works on what the one before it left, so that no change is lost.
 */
export class LibraryTree {
  private readonly needs: Needs;
  private readonly tidy = () => {
    const { settings } = this.needs;
    const { videoTree = [] } = settings.getSettings();
    const tidied = tidyTree(videoTree);
    if (tidied !== videoTree) void settings.setSettings({ videoTree: tidied });
  };

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Keeps matches from vanishing with a folder that is gone, whoever wrote the tree. */
  start() {
    this.needs.appEvents.on('settingsUpdated', this.tidy);
    this.tidy();
  }

  stop() {
    this.needs.appEvents.off('settingsUpdated', this.tidy);
  }

  get lists(): TreeLists {
    const {
      videoTree = [],
      protectedVideos = [],
      protectedFolders = [],
      autoFileRules = {},
      filingMemory = { bySource: {} },
      lastFolderNumber = 0,
    } = this.needs.settings.getSettings();
    return {
      videoTree: tidyTree(videoTree),
      protectedVideos,
      protectedFolders,
      autoFileRules,
      filingMemory,
      lastFolderNumber,
    };
  }

  /** `edit` must not wait for anything: it works on the lists as they are at this moment. */
  async change(edit: (lists: TreeLists) => TreeLists): Promise<SaveOutcome> {
    const { lists } = this;
    const changes = Object.entries(edit(lists)).filter(([key, list]) => list !== lists[key as keyof TreeLists]);
    if (changes.length === 0) return { success: true };
    return this.needs.settings.setSettings(Object.fromEntries(changes));
  }
}
