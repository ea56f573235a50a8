/*
 * Moves matches out of the New pile, into folders and back again, and tells how it went. An action
 * starts in keep, keepInto or confirmFiling; new matches go through keepAll, which hides their
 * rows before writing, and kept ones through file. Both hand their writes to eachOf, which sorts
 * the matches into done and failed, so one failure doesn't stop the others. The settling paths,
 * counts and notice are shared through TriageStatus, and hidden rows stay hidden until that hears
 * from the library or the write fails.
 */
import { createStore } from 'zustand/vanilla';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { DemoSource } from '../../../shared/records/demo-snapshot.ts';
import type { Settings } from '../../../shared/records/settings.ts';
import type { LifecycleBucket } from '../../../shared/records/sidecar.ts';
import type { FoundFolder } from '../../../shared/library/tree-edits.ts';
import { isNewMatch, matchName } from '../match-facts.ts';
import type { UsageEvents } from '../../usage/usage-events.ts';
import { type FilingFolder, filingFolders, ruleFor, suggestionFor } from './filing-rules.ts';
import { failures, matchCount, nameOrCount } from './match-words.ts';
import type { TriageStatus } from './triage-status.ts';

/** Where an action was started, for the usage events. */
export type TriageSource = 'new-pile' | 'player' | 'drag' | 'list' | 'menu' | 'status';

/**
 * How the folder came to be chosen, sent along with VIDEO_FILED.
 */
type FilingMethod = 'picker' | 'batch' | 'suggestion' | 'rule' | 'drag';
type Filing = { folder: FilingFolder; method: FilingMethod; customName?: string };

type Asked = { videos: readonly LibraryVideo[]; source: TriageSource };
/**
 * alreadyKept makes filing a plain move, even where the video record at hand still says new.
 */
export type FilingRequest = Asked & { alreadyKept?: boolean };
export type TriageDialog = ({ kind: 'file' } & FilingRequest) | ({ kind: 'delete' | 'shrink' } & Asked);

/**
 * Fields left out are not part of the change. A folderId of null is different from none: it takes
 * the match out of its folder.
 */
type LifecycleChange = {
  videoPath: string;
  bucket?: LifecycleBucket;
  folderId?: string | null;
  customName?: string;
  fallbackText?: string;
};

/**
 * A refusal arrives as success: false, not as a rejection; check turns it into an error so that
 * both end up in the same place.
 */
type Answer = { success: boolean; error?: string };

export type TriageNeeds = {
  status: TriageStatus;
  settings(): Settings;
  setLifecycle(change: LifecycleChange): Promise<Answer>;
  /** Finds or makes a chain of folders. */
  ensureFolderPath(path: string): Promise<Answer & { found: FoundFolder | null }>;
  setFilingRule(source: DemoSource, folderId: string): Promise<Answer>;
  /** What the user calls the match. */
  nameOf(video: LibraryVideo): string;
  capture: UsageEvents['capture'];
};

/** What the filing picker was answered with. */
export type FilingChoice = {
  /** A folder that is there, or a path of names to find or make. */
  target: { folderId: string } | { path: string };
  /** Found by typing, not taken from what was offered. */
  typed?: boolean;
  customName?: string;
  /** All matches of the same source shall go there. */
  remember?: boolean;
};

/** Changes that come together are written together: hundreds of matches take seconds, not half a minute. */
const atOnce = 16;

/**
 * Both lists keep the order in which the matches were given.
 */
type Outcome = { done: LibraryVideo[]; failed: LibraryVideo[] };
/** The folder is that of all of them, if there is one. */
type KeptMatches = Outcome & { folder: FilingFolder; isFiled: boolean };

/**
 * Stands for the top level. tellKept compares with this very object, so a copy with the same
 * fields would show up as '→ Unfiled' in the notice.
 */
const noFolder: FilingFolder = { id: '', name: 'Unfiled', path: 'Unfiled' };

/**
 * The empty id of the top level becomes null here. A missing or empty custom name is left out of
 * the change altogether.
 */
const placeOf = (video: LibraryVideo, { folder, customName }: Filing) => ({
  folderId: folder.id || null,
  ...(customName && { customName }),
  fallbackText: matchName(video),
});

/** Keeps, files and takes back matches. Rows leave at once, and come back when it fails. */
export class Triage {
  readonly dialog = createStore<{ open?: TriageDialog }>(() => ({}));
  /**
   * The request last confirmed, compared by identity. Each opening of the picker has to bring its
   * own object, or its answer is taken for a repeat.
   */
  private confirmed: FilingRequest | undefined;
  private readonly needs: TriageNeeds;

  constructor(needs: TriageNeeds) {
    this.needs = needs;
  }

  ask(open: TriageDialog) {
    // A dialog about no matches never opens, so whoever shows it can count on at least one.
    if (open.videos.length > 0) this.dialog.setState({ open });
  }

  closeDialog() {
    // setState merges, so open has to be set to undefined by name; an empty object would leave the
    // dialog up.
    this.dialog.setState({ open: undefined });
  }

  /** Each goes where the rule for its source sends it. */
  async keep(videos: readonly LibraryVideo[], source: TriageSource) {
    const { settings } = this.needs;
    const filingOf = (video: LibraryVideo): Filing | undefined => {
      // Settings are read again for each match, so a rule changed during a long run holds for
      // those still to come. Without a rule the match is kept and no folder is sent.
      const folder = ruleFor(settings(), video);
      return folder && { folder, method: 'rule' };
    };
    const outcome = await this.keepAll(videos, source, filingOf, 'Failed to keep match:');
    this.tellKept(outcome, source);
  }

  /** An empty id is the top level. */
  async keepInto(videos: readonly LibraryVideo[], folderId: string, source: TriageSource) {
    const folder = this.folder(folderId);
    // Only new matches count towards a batch, as keepAll skips the others: three matches with one
    // new among them are 'picker'.
    const method = source === 'drag' ? 'drag' : videos.filter(isNewMatch).length > 1 ? 'batch' : 'picker';
    const outcome = await this.keepAll(videos, source, () => ({ folder, method }), 'Failed to file match:');
    this.tellKept(outcome, source);
  }

  /** Back into the New pile. */
  async sendBack(videos: readonly LibraryVideo[], source: TriageSource, unfile = false) {
    const { status, setLifecycle, capture } = this.needs;
    // Comes first, because a path still marked as 'keep' would stay hidden: the library goes on
    // listing it as new, which never settles a keep. keepAll would skip it too.
    status.unsettle(videos.map(({ path }) => path));
    const words = { doing: 'Taking back', failure: 'Failed to send match back:' };
    const outcome = await this.eachOf(videos, words, async (video) => {
      // With unfile off, the folder is not mentioned and so not part of the change.
      const folder = unfile ? { folderId: null } : {};
      this.check(await setLifecycle({ videoPath: video.path, bucket: 'unreviewed', ...folder }));
      capture('VIDEO_INBOXED', { map_name: video.metadata.mapName, source });
    });
    // A working notice has no timer, so after several matches it must be replaced or dismissed. A
    // single match never had one, and its success is silent.
    if (outcome.failed.length > 0) status.notify({ tone: 'error', text: "Couldn't send that back. Try again." });
    else if (videos.length > 1) status.dismiss();
    return outcome.done;
  }

  /** Once for each time the picker is opened. Hundreds of matches take a while: others can be filed meanwhile. */
  async confirmFiling(request: FilingRequest, choice: FilingChoice) {
    if (this.confirmed === request) return;
    // Set before anything is awaited, so a second click on the same picker finds it.
    this.confirmed = request;
    this.closeDialog();
    await this.fileInto(request, choice);
  }

  private async fileInto({ videos, source, alreadyKept = false }: FilingRequest, choice: FilingChoice) {
    const { status, settings, setFilingRule, nameOf } = this.needs;
    const folder = await this.chosenFolder(choice);
    if (!folder) return status.notify({ tone: 'error', text: "Couldn't make that folder. Try again." });
    const [only] = videos;
    const single = videos.length === 1 && only ? only : undefined;
    // Worked out before the rule is written below. Afterwards the new rule could itself suggest
    // the chosen folder, and a free choice would be reported as 'suggestion'.
    const isSuggested = !choice.typed && suggestionFor(settings(), single)?.folder.id === folder.id;
    const method = !single ? 'batch' : isSuggested ? 'suggestion' : 'picker';
    // Only a single match with a known demo can set a rule, since a batch may come from several
    // sources.
    if (choice.remember && single?.demo) await setFilingRule(single.demo.source, folder.id);
    // A name applies to one match only. ' Ace ' becomes 'Ace', and a blank one becomes undefined,
    // so that it is not written.
    const filing: Filing = { folder, method, customName: (single && choice.customName?.trim()) || undefined };

    // New matches are kept and filed in one write, the rest only moved. One that is already on its
    // way stays in toKeep, so it isn't moved either, and keepAll passes over it.
    const toKeep = alreadyKept ? [] : videos.filter(isNewMatch);
    const kept = await this.keepAll(toKeep, source, () => filing, 'Failed to keep and file match:');
    const moved = await this.eachOf(
      videos.filter((video) => !toKeep.includes(video)),
      { doing: 'Moving', failure: 'Failed to move match:' },
      (video) => this.file(video, source, filing),
    );
    // With nothing moved, the notice for kept matches fits, and it brings Undo. It also does the
    // counting, hence the return before countKept below.
    if (kept.done.length > 0 && moved.done.length === 0) return this.tellKept(kept, source);
    status.countKept(kept.done.length);
    const done = [...kept.done, ...moved.done];
    const failed = kept.failed.length + moved.failed.length;
    if (done.length === 0) return status.notify({ tone: 'error', text: "Couldn't move that. Try again." });
    const what = nameOrCount(done.map((video) => filing.customName ?? nameOf(video)));
    status.notify({
      tone: failed > 0 ? 'error' : 'done',
      text: `Moved ${what} → ${folder.name}${failures(failed)}`,
    });
  }

  private async chosenFolder({ target }: FilingChoice): Promise<FilingFolder | undefined> {
    const { ensureFolderPath, capture } = this.needs;
    if ('folderId' in target) return this.folder(target.folderId);
    // A rejection is given the shape of a refusal, so one check covers both.
    const { success, found } = await ensureFolderPath(target.path).catch((error: unknown) => {
      console.error('Failed to make folder:', error);
      return { success: false, found: null };
    });
    if (!success || !found) return undefined;
    const { folderId, createdCount: count } = found;
    // The path may have been there already, in which case nothing was made and nothing is
    // reported.
    if (count > 0) capture('FOLDER_CREATED', { via: 'filing-picker', count });
    // The last part that isn't blank: 'a / b' and 'a / b / ' both give 'b'.
    const name =
      target.path
        .split('/')
        .findLast((part) => part.trim())
        ?.trim() ?? '';
    // The window may hear of a new folder only a moment later.
    return filingFolders(this.needs.settings()).get(folderId) ?? { id: folderId, name, path: target.path };
  }

  private folder(id: string): FilingFolder {
    // An id that is no longer among the folders falls back to the top level.
    return filingFolders(this.needs.settings()).get(id) ?? noFolder;
  }

  /**
   * Marks the matches as settling, writes them, and releases the failed ones. Kept matches and
   * those already settling are passed over, so the outcome can be empty.
   */
  private async keepAll(
    videos: readonly LibraryVideo[],
    source: TriageSource,
    filingOf: (video: LibraryVideo) => Filing | undefined,
    failure: string,
  ): Promise<KeptMatches> {
    const { status, setLifecycle, capture } = this.needs;
    const isWaiting = (video: LibraryVideo) => isNewMatch(video) && !status.isSettling(video.path);
    const news = videos.filter(isWaiting);
    const folders = new Set<FilingFolder['id']>();
    let folder = noFolder;
    // Has to run before the first await. Two calls in a row would otherwise both see the same
    // matches as waiting and write them twice.
    status.settle(
      news.map(({ path }) => path),
      'keep',
    );
    const outcome = await this.eachOf(news, { doing: 'Keeping', failure }, async (video) => {
      const filing = filingOf(video);
      const place = filing && placeOf(video, filing);
      this.check(await setLifecycle({ videoPath: video.path, bucket: 'keep', ...place }));
      const map_name = video.metadata.mapName;
      capture('VIDEO_KEPT', { map_name, source, filed: Boolean(filing?.folder.id) });
      if (filing?.folder.id) capture('VIDEO_FILED', { map_name, source, method: filing.method });
      // Each finished match overwrites this, so it says something about all of them only when
      // folders ends up with one id.
      folder = filing?.folder ?? noFolder;
      folders.add(folder.id);
    });
    // Only the failed rows return now. The others wait for takeVideos, or they would flash up as
    // new until the library has caught up.
    status.unsettle(outcome.failed.map(({ path }) => path));
    // One match sent to folder 3 and one without a rule give two ids: the notice names no folder,
    // yet isFiled is true, so Undo clears the folder of both.
    return {
      ...outcome,
      folder: folders.size === 1 ? folder : noFolder,
      isFiled: folders.size > 1 || folder.id !== '',
    };
  }

  private async file(video: LibraryVideo, source: TriageSource, filing: Filing) {
    // No bucket is sent, so this only moves the match.
    this.check(await this.needs.setLifecycle({ videoPath: video.path, ...placeOf(video, filing) }));
    this.needs.capture('VIDEO_FILED', { map_name: video.metadata.mapName, source, method: filing.method });
  }

  private tellKept({ done, failed, folder, isFiled }: KeptMatches, source: TriageSource) {
    const { status, nameOf } = this.needs;
    // Nothing was attempted, as when all were on their way already; the notice of the call that is
    // handling them stays.
    if (done.length + failed.length === 0) return;
    status.countKept(done.length);
    if (done.length === 0) return status.notify({ tone: 'error', text: "Couldn't keep that. Try again." });
    const where = folder === noFolder ? '' : ` → ${folder.name}`;
    status.notify({
      tone: failed.length > 0 ? 'error' : 'done',
      text: `Kept ${nameOrCount(done.map(nameOf))}${where}${failures(failed.length)}`,
      undo: async () => {
        status.dismiss();
        const back = await this.sendBack(done, source, isFiled);
        // Only what really went back is taken off: of three kept with one refused, the count falls
        // by two.
        status.countKept(-back.length);
      },
      move: done.length === 1 ? () => this.ask({ kind: 'file', videos: done, source, alreadyKept: true }) : undefined,
    });
  }

  private async eachOf(
    videos: readonly LibraryVideo[],
    { doing, failure }: { doing: string; failure: string },
    act: (video: LibraryVideo) => Promise<void>,
  ): Promise<Outcome> {
    // A single match goes without a working notice, so whatever notice is up stays until the
    // result.
    if (videos.length > 1) {
      this.needs.status.notify({ tone: 'working', text: `${doing} ${matchCount(videos.length)}` });
    }
    const outcome: Outcome = { done: [], failed: [] };
    // Never rejects. It returns the list the match belongs in, so Promise.all below waits for the
    // whole group even when some fail.
    const attempt = async (video: LibraryVideo) => {
      try {
        await act(video);
        return outcome.done;
      } catch (error) {
        console.error(failure, error);
        return outcome.failed;
      }
    };
    // 40 matches go out as 16, 16 and 8, each group starting when the slowest of the one before is
    // through.
    for (let i = 0; i < videos.length; i += atOnce) {
      const some = videos.slice(i, i + atOnce);
      const results = await Promise.all(some.map(attempt));
      // Sorted in after the whole group, by position, so the order doesn't depend on which write
      // came back first.
      for (const [at, video] of some.entries()) results[at]?.push(video);
    }
    return outcome;
  }

  private check({ success, error }: Answer) {
    if (!success) throw new Error(error);
  }
}
