/*
 * Joins the ways a demo gets to a library video: the pipeline that finds and parses demos, the
 * importer for files the user drops, and the late upkeep of older matches. The constructor only
 * wires these together. start() sets the pipeline going, subscribes to app events and schedules
 * the upkeep; stop() takes that back. What is known of a demo lives in the sidecar beside its
 * video, which the methods here read and update, and appEvents tells the app when the list has
 * changed.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { dirname, join } from 'node:path';
import { artifactPathOf, sidecarPathOf } from '../../../shared/media-paths.ts';
import type { DemoJob } from '../../../shared/records/demo-job.ts';
import type { DemoSnapshot } from '../../../shared/records/demo-snapshot.ts';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import type { Sidecar } from '../../../shared/records/sidecar.ts';
import type { AppEvents, LinkedDemo } from '../../app-events.ts';
import type { GameStateStore } from '../game/game-state-store.ts';
import type { AppLog } from '../logging/app-log.ts';
import type { SettingsStore } from '../settings/settings-store.ts';
import { isSamePath } from '../storage/files/compare-paths.ts';
import { libraryPaths } from '../storage/folders.ts';
import { readJson, updateJsonLocked } from '../storage/files/update-json.ts';
import { importArchives } from './archive/import-archives.ts';
import type { ArtifactReader } from './artifact/artifact-reader.ts';
import { tidyDemoMatches } from './demo-upkeep.ts';
import { DemoImporter } from './import/demo-importer.ts';
import { tidyUnpackedDemos } from './managed-demos.ts';
import { parseDemo } from './parse/parse-demo.ts';
import { removeLeftWorkFolders } from './parse/work-folder.ts';
import type { DemoFinder } from './queue/demo-finder.ts';
import { DemoPipeline } from './queue/demo-pipeline.ts';
import { povFightsOf } from './snapshot/pov-fights.ts';
import { DemoStages, povInSidecar } from './stages/demo-stages.ts';
import { MatchEnricher } from './stages/match-enricher.ts';
import type { DateDemo } from './stages/match-time.ts';
import { createParseStage } from './stages/parse-stage.ts';
import type { SilentTimelines } from './timeline/silent-timelines.ts';

type Needs = {
  settings: SettingsStore;
  gameState: GameStateStore;
  appEvents: AppEvents;
  artifacts: ArtifactReader;
  /**
   * Sidecars of paths outside this are never read; such a video counts as having no demo.
   */
  isOurs(path: string): boolean;
  /** By Steam's own files. */
  signedInPlayer(): Promise<string | undefined>;
  /** All matches of the library, as they are now. */
  matches(): Promise<readonly LibraryVideo[]>;
  silentTimelines: Pick<SilentTimelines, 'make'>;
  /** Where demos can be had online, the likeliest first. */
  finders: readonly DemoFinder[];
  dateDemo: DateDemo;
  now(): number;
  log: AppLog;
};

export type DemoRequest = {
  started: boolean;
  /** Sources that can't serve. */
  missingSources: string[];
  unavailableReason?: string;
  /**
   * requestDemo passes on the pipeline's answer for a queued job and says false for one that
   * didn't start.
   */
  waitingForCs2Exit: boolean;
};

/** Old matches can wait until the app is at rest. */
const upkeepDelayMs = 15_000;

const noSource = "Tolvanex can't fetch demos by itself yet. Drop the match's demo file here to get its replay.";

/** The demos of the library's matches: where they come from, and how they are tied to the videos. */
export class Demos {
  readonly pipeline: DemoPipeline;
  private readonly stages: DemoStages;
  private readonly importer: DemoImporter;
  private readonly needs: Needs;
  private upkeepTimer: NodeJS.Timeout | undefined;
  /**
   * Does nothing until start() has subscribed, so stop() also works if the pipeline is disabled or
   * was never started.
   */
  private stopListening = () => {};

  constructor(needs: Needs) {
    this.needs = needs;
    const { settings, gameState, artifacts, silentTimelines, finders, appEvents, now, log } = needs;
    // Asked anew at each use, so a library folder changed in the settings counts at once.
    const folders = () => libraryPaths(settings.getSettings());
    // Matches that wait for the library are on their way to another place.
    const matches = async () =>
      (await needs.matches()).filter(({ path }) => isSamePath(dirname(path), folders().library));
    const parse = createParseStage((request, options) => parseDemo(request, { ...options, log: log.info }));
    // The player named in the sidecar comes first. Without one it is the first known account, so
    // the order in knownPlayers matters.
    const povOf = async ({ videoPath }: DemoJob) => (await povInSidecar(videoPath)) ?? (await this.knownPlayers())[0];
    const enricher = new MatchEnricher({
      recordings: matches,
      knownPlayers: () => this.knownPlayers(),
      povOf,
      parse,
      artifacts,
      silentTimelines,
      appEvents,
      now,
      log,
    });
    this.stages = new DemoStages({
      finders,
      demosFolder: () => folders().demos,
      keepRawDemos: () => settings.getSettings().keepRawDemos ?? false,
      povOf,
      parse,
      enricher,
    });
    this.pipeline = new DemoPipeline({
      settings,
      work: this.stages,
      finders,
      // Demos are only looked for on behalf of recordings; matches that were made from a demo and
      // pro matches are left out.
      videosWithoutDemo: async () =>
        (await matches()).filter(({ demo, demoOnly, proMatch }) => !demo && !demoOnly && !proMatch),
      isInLiveMatch: () => gameState.isInLiveMatch(),
      onStatus: () => appEvents.emit('demoStatus'),
      now,
      log,
    });
    // Shares the pipeline made above, so it has to be built after it. The importer also looks at
    // the queue there to avoid names already in use.
    this.importer = new DemoImporter({
      libraryFolder: () => folders().library,
      importFolder: () => this.importFolder,
      pipeline: this.pipeline,
      importArchives,
      dateDemo: needs.dateDemo,
      now,
      log,
    });
  }

  start() {
    const { settings, gameState, appEvents, log } = this.needs;
    // Only an explicit false turns this off; a missing setting means on. When off, there are no
    // listeners and no upkeep either.
    if (settings.getSettings().demoPipeline?.enabled === false) {
      log.info('DemoPipeline: disabled in settings');
      return;
    }
    const { pipeline } = this;
    pipeline.start();
    void removeLeftWorkFolders();
    // Demo files that waiting jobs still have to read; jobs without a file add nothing. They are
    // handed to the tidying of the unpacked folder.
    const unpacked = pipeline.queuedJobs.flatMap(({ demoFilePath }) => demoFilePath ?? []);
    if (!settings.getSettings().keepRawDemos) void tidyUnpackedDemos(this.importFolder, unpacked);
    let wasInLiveMatch = gameState.isInLiveMatch();
    const onState = () => {
      // The state changes for many reasons, but the pipeline is only told when a live match begins
      // or ends.
      if (gameState.isInLiveMatch() === wasInLiveMatch) return;
      // The two values differ here, so flipping the old one gives the new one.
      wasInLiveMatch = !wasInLiveMatch;
      pipeline.gameChanged();
    };
    const onSaved = () => pipeline.scheduleFreshRescan(true);
    const onDeleted = (videoPath: string) => void pipeline.cancelVideo(videoPath, { byUser: false });
    const onLinked = ({ videoPath }: LinkedDemo) => void pipeline.clearSupersededTarget(videoPath);
    appEvents.on('stateChanged', onState);
    appEvents.on('matchSaved', onSaved);
    appEvents.on('videoDeleted', onDeleted);
    appEvents.on('demoLinkedToVod', onLinked);
    // Keeps hold of the very same functions, because off() only removes a listener it is given by
    // identity.
    this.stopListening = () => {
      appEvents.off('stateChanged', onState);
      appEvents.off('matchSaved', onSaved);
      appEvents.off('videoDeleted', onDeleted);
      appEvents.off('demoLinkedToVod', onLinked);
    };
    // The promise can be left alone because tidy() catches its own errors.
    this.upkeepTimer = setTimeout(() => void this.tidy(), upkeepDelayMs);
    log.info('DemoPipeline: started');
  }

  async stop() {
    // Timer and listeners go first, so neither brings new work while the pipeline shuts down.
    clearTimeout(this.upkeepTimer);
    this.stopListening();
    await this.pipeline.shutdown();
  }

  /** Null for a video without a demo, or without a match beside it. */
  async getSnapshot(videoPath: string): Promise<DemoSnapshot | null> {
    const sidecar = await this.readSidecar(videoPath);
    const demo = sidecar?.demo;
    if (!demo) return null;
    const shown = sidecar.povRender?.steamId;
    // The snapshot already has the right view if no other player was rendered, if that player is
    // the recorder, or if they don't appear in the demo.
    const isRecorders = !shown || shown === demo.povSteamId || !demo.players.some(({ steamId }) => steamId === shown);
    if (isRecorders || !demo.sync) return demo;
    // With no timeline to be had, the fights are worked out from an empty list of kills instead of
    // failing.
    const { kills } = (await this.needs.artifacts.query(artifactPathOf(videoPath), 'killTimeline')) ?? { kills: [] };
    const fights = povFightsOf({ kills, players: demo.players }, shown, demo.sync);
    // A changed copy for the caller; the sidecar keeps the recorder's view. The fights come last
    // and replace those of the recorder.
    return { ...demo, povSteamId: shown, recorderSteamId: demo.povSteamId, ...fights };
  }

  importDemoFiles(paths: readonly string[]) {
    return this.importer.import(paths);
  }

  /** The user asks for the demo of the match they are looking at. */
  async requestDemo(videoPath: string): Promise<DemoRequest> {
    const answer = await this.pipeline.requestConversion(videoPath);
    if (answer.outcome === 'queued') {
      return { started: true, missingSources: [], waitingForCs2Exit: answer.waitingForCs2Exit };
    }
    const connected = this.needs.finders.map(({ source }) => source);
    // With only a faceit finder connected, this gives `['valve']`.
    const missingSources = (['valve', 'faceit'] as const).filter((source) => !connected.includes(source));
    // The pipeline's own reason wins. The general text is used only if no finder is connected at
    // all; otherwise the reason may stay undefined.
    const unavailableReason = answer.outcome === 'unavailable' ? answer.reason : undefined;
    return {
      started: false,
      missingSources,
      unavailableReason: unavailableReason ?? (connected.length === 0 ? noSource : undefined),
      waitingForCs2Exit: false,
    };
  }

  /** Reads the demo of a match again, for what this version knows to make of it. */
  async updateReplay(videoPath: string): Promise<'queued' | 'alreadyQueued' | 'demoGone' | 'sourceMissing'> {
    // A job for this video is already under way, and a second would only repeat its work.
    if (this.pipeline.jobOf(videoPath)) return 'alreadyQueued';
    const demo = (await this.readSidecar(videoPath))?.demo;
    if (!demo) return 'sourceMissing';
    const { source, sourceMatchId, origin, extractId, demoUrl, localDemoPath, mapName } = demo;
    // Carries over where the demo came from, so it can be fetched again if the file is gone. It
    // starts at the parse stage and is marked as a refresh of an existing replay.
    const job: DemoJob = {
      jobId: randomUUID(),
      videoPath,
      source,
      sourceMatchId,
      origin,
      extractId,
      demoUrl,
      ...(localDemoPath && { demoFilePath: localDemoPath, localDemo: true }),
      mapName,
      stage: 'parse',
      enqueuedAt: this.needs.now(),
      refresh: true,
    };
    const isOnDisk = await this.stages.findDemo(job);
    // An address kept in the sidecar is enough; otherwise a finder for the very same source is
    // needed.
    const canFetch = demoUrl !== undefined || this.needs.finders.some((finder) => finder.source === source);
    if (!isOnDisk && !canFetch) {
      // A manual demo came from the user's file, so with that gone and no address the match is
      // marked. For other sources nothing is marked: a faceit demo with only a valve finder
      // connected just answers `sourceMissing`.
      if (source !== 'manual') return 'sourceMissing';
      await this.markGone(videoPath);
      return 'demoGone';
    }
    await this.pipeline.enqueue([job]);
    return 'queued';
  }

  private async tidy() {
    const { matches, artifacts, gameState, appEvents, log } = this.needs;
    try {
      const changed = await tidyDemoMatches({
        matches,
        // The upkeep wants one record, but the reader keeps the bomb beside the summary. Null is
        // passed on for an artifact that can't be had.
        async readSummary(path) {
          const found = await artifacts.query(path, 'teamReplaySummary');
          return found && { ...found.summary, bomb: found.bomb };
        },
        knownPlayers: () => this.knownPlayers(),
        reparse: (videoPath) => this.updateReplay(videoPath),
        async atRest() {
          // A loop, since the event also fires for changes that don't end the match. Check and
          // subscription happen in one go, so no change can slip between them.
          while (gameState.isInLiveMatch()) await once(appEvents, 'stateChanged');
        },
        log,
      });
      if (changed) appEvents.emit('videoListUpdated');
    } catch (error) {
      // Nobody awaits this method, so an error must end here and not as an unhandled rejection.
      log.error('Demo migration failed:', error);
    }
  }

  private async readSidecar(videoPath: string) {
    return this.needs.isOurs(videoPath) ? readJson<Sidecar>(sidecarPathOf(videoPath)) : null;
  }

  private async markGone(videoPath: string) {
    // Under the lock and on the current sidecar, so other changes aren't overwritten. If the demo
    // has been taken out in the meantime, nothing is written.
    await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (sidecar) =>
      sidecar?.demo ? { ...sidecar, demo: { ...sidecar.demo, demoGone: true } } : null,
    );
    this.needs.appEvents.emit('videoListUpdated');
  }

  /**
   * One place for both users: the importer unpacks here, and start() tidies the same folder.
   */
  private get importFolder() {
    return join(libraryPaths(this.needs.settings.getSettings()).demos, 'unpacked');
  }

  /** The user's own accounts, the likeliest first. */
  private async knownPlayers(): Promise<string[]> {
    const { steam64Id, leetify, matchHistory } = this.needs.settings.getSettings();
    const recorded = this.needs.gameState.getState().playerSteamId;
    // A failed lookup only costs this one candidate, not the whole list.
    const signedIn = await this.needs.signedInPlayer().catch(() => undefined);
    const ids = [steam64Id, leetify?.steam64Id, matchHistory?.steam64, recorded, signedIn];
    // Drops empty entries and keeps the first place of each double: A, none, B, A, none becomes A,
    // B.
    return [...new Set(ids.flatMap((id) => id || []))];
  }
}
