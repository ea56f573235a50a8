/*
 * Chooses and draws the context menu of a row. RowMenu decides by kind of node: the pile, a match
 * alone or as part of the selection, a pending import, or else a folder. The items hand their work
 * to triage, tree-actions, the replay request or a direct call, while renaming and the question
 * before deleting a full folder go through rowSession, where other components pick them up. A
 * match and a selection share MatchVerbs, so the common verbs behave alike in both.
 */
import {
  ArrowCounterClockwiseIcon,
  ArrowUUpLeftIcon,
  CheckIcon,
  FolderOpenIcon,
  FolderPlusIcon,
  FolderSimpleIcon,
  LockSimpleIcon,
  PencilSimpleIcon,
  SelectionAllIcon,
  TrashIcon,
  TrayArrowDownIcon,
  VideoCameraSlashIcon,
  XIcon,
} from '@phosphor-icons/react';
import type { DemoSource } from '../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { useLibraryVideos } from '../../app/library-lists.ts';
import { client } from '../../app/rpc/procedures.ts';
import { MenuCheck, MenuItem, MenuRule } from '../../kit/menu-items.tsx';
import { settingsModel } from '../../settings/settings.ts';
import { canShrink, isNewMatch } from '../match-facts.ts';
import { buildLibraryTree, isMatch, type ListNode, type MatchNode, pileId } from '../tree/display-tree.ts';
import { type LibraryView, projectLibraryView } from '../tree/library-view.ts';
import { sourceNames, sourcesAutoFiledTo } from '../triage/filing-rules.ts';
import { removal, triage } from '../triage/match-triage.ts';
import { matchCount } from '../triage/match-words.ts';
import type { TriageSource } from '../triage/triage.ts';
import { listView } from './list-view.ts';
import { requestReplayUpdate } from './replay-update.ts';
import { rowSession } from './row-session.ts';
import { createFolderIn, deleteFolder, setFilingRule, setProtected } from './tree-actions.ts';

/**
 * Tells triage where the request came from. The pile's menu passes 'new-pile' instead.
 */
const source: TriageSource = 'menu';
const ask = (kind: 'file' | 'delete' | 'shrink', videos: readonly LibraryVideo[]) =>
  triage.ask({ kind, videos, source });
const rename = (renaming: string) => rowSession.setState({ renaming });

type PileMenuProps = { videos: readonly LibraryVideo[]; onSelectAll(): void };

function PileMenu({ videos, onSelectAll }: PileMenuProps) {
  // One reason switches off all three items, and their labels then lose the number: "Keep all 4"
  // becomes "Keep all".
  const disabledReason = videos.length === 0 ? 'No new matches' : undefined;
  return (
    <>
      <MenuItem
        icon={CheckIcon}
        disabledReason={disabledReason}
        detail="Done with it, out of New"
        onSelect={() => void triage.keep(videos, 'new-pile')}
      >
        {`Keep all${videos.length > 0 ? ` ${videos.length}` : ''}`}
      </MenuItem>
      <MenuItem icon={SelectionAllIcon} disabledReason={disabledReason} onSelect={onSelectAll}>
        Select all new
      </MenuItem>
      <MenuRule />
      <MenuItem
        icon={TrashIcon}
        danger
        disabledReason={disabledReason}
        onSelect={() => triage.ask({ kind: 'delete', videos, source: 'new-pile' })}
      >
        {videos.length > 0 ? `Delete all ${videos.length}…` : 'Delete all'}
      </MenuItem>
    </>
  );
}

type FolderMenuProps = { id: string; onDelete(): void };

function FolderMenu({ id, onDelete }: FolderMenuProps) {
  const settings = settingsModel.settings();
  // Decides which of the two source checks are ticked. Ticking one sends this folder's id as the
  // rule, clearing it sends null.
  const sources = sourcesAutoFiledTo(settings, id);
  return (
    <>
      <MenuItem icon={PencilSimpleIcon} chord="F2" onSelect={() => rename(id)}>
        Rename
      </MenuItem>
      <MenuItem icon={FolderPlusIcon} onSelect={() => void createFolderIn(id)}>
        New folder inside
      </MenuItem>
      <MenuCheck
        icon={LockSimpleIcon}
        on={settings.protectedFolders?.includes(id) ?? false}
        onChange={(on) => void setProtected({ folderIds: [id] }, on)}
      >
        Protect from cleaning up
      </MenuCheck>
      <MenuRule />
      {(['valve', 'faceit'] satisfies DemoSource[]).map((name) => (
        <MenuCheck
          key={name}
          icon={TrayArrowDownIcon}
          on={sources.includes(name)}
          onChange={(on) => void setFilingRule(name, on ? id : null)}
        >
          {`New ${sourceNames[name]} matches go here`}
        </MenuCheck>
      ))}
      <MenuRule />
      <MenuItem icon={TrashIcon} danger onSelect={onDelete}>
        Delete folder
      </MenuItem>
    </>
  );
}

/** What one match and several have in common. */
function MatchVerbs({ videos }: { videos: readonly LibraryVideo[] }) {
  // New and kept matches are split because two verbs fit only one kind. With 2 new and 1 kept,
  // Keep acts on the 2, Send back on the 1, and filing takes all 3.
  const news = videos.filter(isNewMatch);
  const kept = videos.filter((video) => !isNewMatch(video));
  // The setting may be absent, which means that no match is protected.
  const { protectedVideos = [] } = settingsModel.settings();
  // The check is ticked only if each of these paths is protected. A mixed selection shows it
  // clear, and changing it sends the whole list, also the paths that were protected before.
  const videoPaths = videos.map(({ path }) => path);
  return (
    <>
      {news.length > 0 && (
        <MenuItem icon={CheckIcon} chord="1" onSelect={() => void triage.keep(news, source)}>
          Keep
        </MenuItem>
      )}
      <MenuItem icon={FolderSimpleIcon} chord="F" onSelect={() => ask('file', videos)}>
        {news.length > 0 ? 'Keep in a folder…' : 'Move to a folder…'}
      </MenuItem>
      {kept.length > 0 && (
        <MenuItem icon={ArrowUUpLeftIcon} onSelect={() => void triage.sendBack(kept, source)}>
          Send back to New
        </MenuItem>
      )}
      <MenuCheck
        icon={LockSimpleIcon}
        on={videoPaths.every((path) => protectedVideos.includes(path))}
        onChange={(on) => void setProtected({ videoPaths }, on)}
      >
        Protect from cleaning up
      </MenuCheck>
    </>
  );
}

function SelectionMenu({ videos }: { videos: readonly LibraryVideo[] }) {
  // The label counts these and not the selection: of 5 selected with 3 that can shrink, it reads
  // "Shrink 3 to 2D…" and the other 2 are left out of the request.
  const shrinkable = videos.filter(canShrink);
  return (
    <>
      <MatchVerbs videos={videos} />
      {shrinkable.length > 0 && (
        <MenuItem icon={VideoCameraSlashIcon} onSelect={() => ask('shrink', shrinkable)}>
          {`Shrink ${shrinkable.length} to 2D…`}
        </MenuItem>
      )}
      <MenuRule />
      <MenuItem icon={TrashIcon} danger chord="2" onSelect={() => ask('delete', videos)}>
        {`Delete ${matchCount(videos.length)}…`}
      </MenuItem>
    </>
  );
}

function MatchMenu({ node: { id, data: video } }: { node: MatchNode }) {
  // The label of the replay item tests demo.hasSync just as requestReplayUpdate does, so the two
  // must change together or the words won't fit what happens.
  const { path: videoPath, demo } = video;
  return (
    <>
      <MatchVerbs videos={[video]} />
      <MenuItem icon={PencilSimpleIcon} chord="F2" onSelect={() => rename(id)}>
        Rename
      </MenuItem>
      <MenuRule />
      <MenuItem icon={ArrowCounterClockwiseIcon} onSelect={() => void requestReplayUpdate(video)}>
        {demo?.hasSync ? 'Update the 2D replay' : 'Get the 2D replay'}
      </MenuItem>
      {canShrink(video) && (
        <MenuItem
          icon={VideoCameraSlashIcon}
          disabledReason={removal.isShrinking(videoPath) ? "It's being shrunk" : undefined}
          onSelect={() => ask('shrink', [video])}
        >
          Shrink to 2D…
        </MenuItem>
      )}
      <MenuItem icon={FolderOpenIcon} onSelect={() => void client.app.showInFolder.mutate({ path: videoPath })}>
        Show in folder
      </MenuItem>
      <MenuRule />
      <MenuItem icon={TrashIcon} danger chord="2" onSelect={() => ask('delete', [video])}>
        Delete…
      </MenuItem>
    </>
  );
}

/**
 * An import has no library record yet, so both calls name it by its path. Their answers aren't
 * waited for here.
 */
function PendingMenu({ path: videoPath }: { path: string }) {
  return (
    <>
      <MenuItem
        icon={ArrowCounterClockwiseIcon}
        onSelect={() => void client.demo.requestConversion.mutate({ videoPath })}
      >
        Read the demo now
      </MenuItem>
      <MenuRule />
      <MenuItem icon={XIcon} danger onSelect={() => void client.demo.cancel.mutate({ videoPath })}>
        Cancel the import
      </MenuItem>
    </>
  );
}

type RowMenuProps = {
  node: ListNode;
  /**
   * The nodes as the list shows them, used to find the selected matches and the name of a folder's
   * parent.
   */
  nodes: readonly ListNode[];
  library: LibraryView;
  /**
   * Handed down from the tree so that the pile and a selection keep to the coaching scope too.
   */
  isUsable(node: ListNode): boolean;
};

/** Also those that a search hides. */
function matchesIn(folderId: string) {
  // Called on a click and not while drawing, so it takes the latest videos instead of subscribing
  // to them.
  const tree = buildLibraryTree(settingsModel.settings().videoTree ?? [], useLibraryVideos.getLatest() ?? null);
  // An empty query and the 'all' filter make the counts cover the whole library. The counts of the
  // shown library would miss matches that are filtered out, and a folder could pass for empty.
  const { folderCounts } = projectLibraryView(tree, { query: '', filter: 'all', sortMode: 'manual' });
  return folderCounts.get(folderId) ?? 0;
}

const videosOf = (nodes: readonly MatchNode[]) => nodes.map(({ data }) => data);

/** The menu of the row that was pressed: alone, or for the selection that it belongs to. */
export function RowMenu({ node, nodes, library, isUsable }: RowMenuProps) {
  // A snapshot taken when the menu is drawn; the menu doesn't follow later changes of the view.
  const view = listView.get();
  if (node.id === pileId) {
    // Only new matches that are shown and usable. When the heading says "3 of 5" and nothing is
    // pending, Keep all takes at most those 3.
    const news = library.newNodes.filter(isUsable);
    // Replaces the selection, so matches picked elsewhere before are no longer in it.
    const selectAll = () => listView.set({ ...view, selection: new Set(news.map(({ id }) => id)) });
    return <PileMenu videos={videosOf(news)} onSelectAll={selectAll} />;
  }
  if (isMatch(node)) {
    // Selected matches outside the coaching scope are dropped here, before they are counted.
    const selected = nodes.filter(isMatch).filter((one) => view.selection.has(one.id) && isUsable(one));
    // The selection counts only if it has two or more usable matches and the pressed one is among
    // them. Pressing a match outside a selection of 4 gives the menu for that match alone. The
    // comparison is by identity, so the node must come from this same array.
    const isPart = selected.length > 1 && selected.includes(node);
    return isPart ? <SelectionMenu videos={videosOf(selected)} /> : <MatchMenu node={node} />;
  }
  if (node.data.type === 'pending') return <PendingMenu path={node.data.path} />;
  const { id, text: name, parent } = node;
  const onDelete = () => {
    const matches = matchesIn(id);
    // Names the place that the contents move up to. At the top level no node is found and the name
    // stays empty.
    const into = nodes.find((one) => one.id === parent)?.text ?? '';
    // An empty folder goes at once. With matches in it nothing is deleted yet: the count and the
    // destination are stored so that the user can be asked first.
    if (matches === 0) void deleteFolder(id, name);
    else rowSession.setState({ deleting: { id, name, matches, into } });
  };
  return <FolderMenu id={id} onDelete={onDelete} />;
}
