/*
 * Works out from the settings which folder a match should go to. A suggestion tries three things
 * in turn: the user's rule for the match's source, the folder last remembered for that source, and
 * the folder used last of all. Each is stored as a folder id and looked up among the folders in
 * the tree, so an id whose folder is gone counts as no answer and the next one is tried.
 */
import type { DemoSource } from '../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import { foldersAbove, isFolder } from '../../../shared/library/tree-order.ts';

export const sourceNames: Record<DemoSource, string> = { valve: 'Steam', faceit: 'Faceit', manual: 'Imported' };

export type FilingFolder = {
  id: string;
  name: string;
  /** All names from the top: "Season 3 / Premier". */ path: string;
};

export type FilingSuggestion = { folder: FilingFolder; reason: 'rule' | 'source' | 'recent' };

type FilingSettings = Pick<Settings, 'videoTree' | 'autoFileRules' | 'filingMemory'>;
type Filed = Pick<LibraryVideo, 'demo'>;

/** Every folder, in the order of the tree. */
export function filingFolders({ videoTree = [] }: FilingSettings): Map<string, FilingFolder> {
  const folders = videoTree.filter(isFolder);
  return new Map(
    folders.map((folder) => {
      // The nearest folder comes first, as in Premier, Season 3, so the names are reversed for the
      // path.
      const names = [folder, ...foldersAbove(folders, folder)].map(({ text }) => text);
      return [folder.id, { id: folder.id, name: folder.text, path: names.toReversed().join(' / ') }];
    }),
  );
}

/** Where the user wants all matches of this one's source. */
export function ruleFor(settings: FilingSettings, { demo }: Filed): FilingFolder | undefined {
  // A match without a demo has no source, hence no rule.
  const folderId = demo && settings.autoFileRules?.[demo.source];
  return folderId ? filingFolders(settings).get(folderId) : undefined;
}

/** Where a match is likely to go. */
export function suggestionFor(settings: FilingSettings, match?: Filed): FilingSuggestion | undefined {
  const rule = match && ruleFor(settings, match);
  if (rule) return { folder: rule, reason: 'rule' };
  const folders = filingFolders(settings);
  const { bySource, lastFolderId = '' } = settings.filingMemory ?? { bySource: {} };
  const remembered = folders.get((match?.demo && bySource[match.demo.source]) ?? '');
  if (remembered) return { folder: remembered, reason: 'source' };
  const recent = folders.get(lastFolderId);
  return recent && { folder: recent, reason: 'recent' };
}

/**
 * The way back from ruleFor: which sources have a rule that points at this folder.
 */
export const sourcesAutoFiledTo = ({ autoFileRules = {} }: FilingSettings, folderId: string) =>
  (Object.keys(autoFileRules) as DemoSource[]).filter((source) => autoFileRules[source] === folderId);
