import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type {
  DemoIntervention,
  DemoJob,
  DemoJobState,
  DemoPipelineStatus,
} from '../../../../shared/records/demo-job.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { SettingsStore } from '../../settings/settings-store.ts';
import { deferRecheckMs, freshForMs, freshRescanMs, scanEveryMs, startupDelayMs } from '../tuning.ts';
import type { DemoFinder } from './demo-finder.ts';
import { DemoJobError } from './demo-job-error.ts';
import { JobGates } from './job-gates.ts';
import { type ActiveJob, type FailedJob, failedStateOf, jobStateOf, unavailableStateOf } from './job-states.ts';
import { recogniseVideos } from './recognise-videos.ts';

export type StageContext = {
  signal: AbortSignal;
  onProgress(share: number): void;
  /** From here on the job can't be cancelled: another match's files are being changed. */
  onCommit(): void;
};

/** What the queue has done for it. */
export type JobWork = {
  /** Does the job's present stage, and answers the job as it goes on from there; null once all is done. */
  runStage(job: DemoJob, context: StageContext): Promise<DemoJob | null>;
  /** A demo on disk that can serve the job. */
  findDemo(job: DemoJob): Promise<string | undefined>;
  /** Removes what only this job needs. */
  cleanUp(job: DemoJob): Promise<void>;
};

type Needs = {
  settings: Pick<SettingsStore, 'getSettings' | 'setSettings'>;
  work: JobWork;
  finders: readonly DemoFinder[];
  /** Recordings that have no replay yet. */
  videosWithoutDemo(): Promise<readonly LibraryVideo[]>;
  isInLiveMatch(): boolean;
  onStatus(): void;
  now(): number;
  log: AppLog;
};

export type ConversionOutcome =
  | { outcome: 'queued'; waitingForCs2Exit: boolean }
  | { outcome: 'unavailable'; reason: string }
  | { outcome: 'unclassified' };

/** What went wrong in an earlier try is no news once the job goes on. */
const withoutError = (job: DemoJob): DemoJob => ({ ...job, lastError: undefined });

/** Gets the library's matches their replays: one job at a time, and none beside a live match. */
export class DemoPipeline {
  private jobs: readonly DemoJob[] = [];
  private active: (ActiveJob & { cancel: AbortController; isCommitting?: boolean }) | undefined;
  private readonly gates = new JobGates();
  private readonly failed = new Map<string, FailedJob>();
  private readonly unavailable = new Map<string, string>();
  /** Cancelled by the user: scans leave them alone. */
  private readonly dismissed = new Set<string>();
  private readonly settledStandalone = new Set<string>();
  private readonly needs: Needs;
  private scanning: Promise<void> | undefined;
  private scanTimer: NodeJS.Timeout | undefined;
  private drainTimer: NodeJS.Timeout | undefined;
  private freshTimer: NodeJS.Timeout | undefined;
  private freshRescans = 0;
  private isDraining = false;
  private draining: Promise<void> | undefined;
  private stopped = true;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  start() {
    const { settings, log } = this.needs;
    this.stopped = false;
    const { demoJobs = [] } = settings.getSettings();
    this.jobs = demoJobs.map((job) => ({ ...job, jobId: job.jobId ?? randomUUID() }));
    if (this.jobs.length > 0) log.info(`DemoPipeline: resuming ${this.jobs.length} persisted job(s)`);
    const scanAfter = (delayMs: number) => {
      this.scanTimer = setTimeout(() => {
        void this.scan().finally(() => !this.stopped && scanAfter(scanEveryMs));
      }, delayMs);
    };
    scanAfter(startupDelayMs);
  }

  async shutdown() {
    this.stopped = true;
    for (const timer of [this.scanTimer, this.drainTimer, this.freshTimer]) clearTimeout(timer);
    // The job goes on from its stage at the next start.
    this.active?.cancel.abort(new Error('the app is closing'));
    await this.draining;
  }

  getStatus(): DemoPipelineStatus {
    const { active, settledStandalone } = this;
    const { steamAuth } = this.needs.settings.getSettings();
    return {
      jobs: [
        ...this.jobs.map((job) => this.stateOf(job)),
        ...Array.from(this.failed.values(), failedStateOf),
        ...Array.from(this.unavailable, unavailableStateOf),
      ],
      ...(settledStandalone.size > 0 && { settledStandalone: [...settledStandalone] }),
      intervention: active?.intervention,
      steamConnected: steamAuth !== undefined,
      steamAccountName: steamAuth?.accountName,
    };
  }

  /** Runs a video's job again, or at once. */
  async requeue(videoPath: string): Promise<'existing' | 'revived' | 'gone' | 'none'> {
    const { log } = this.needs;
    if (this.jobOf(videoPath)) {
      this.gates.clear(videoPath);
      this.proceed();
      return 'existing';
    }
    const former = this.failed.get(videoPath);
    if (!former) return 'none';
    const job = await this.revive(former.job);
    if (!job) {
      const error = 'The demo file is gone. Drop it here again to get the replay.';
      this.failed.set(videoPath, { ...former, error, canRetry: false });
      this.needs.onStatus();
      return 'gone';
    }
    this.forget(videoPath);
    log.info(`DemoPipeline: retrying ${basename(videoPath)} from the ${job.stage} stage`);
    await this.keep([...this.jobs, job]);
    this.proceed();
    return 'revived';
  }

  /** The user wants the replay of a match, whatever has happened before. */
  async requestConversion(videoPath: string): Promise<ConversionOutcome> {
    this.dismissed.delete(videoPath);
    if ((await this.requeue(videoPath)) === 'none') {
      this.unavailable.delete(videoPath);
      this.gates.clear(videoPath);
      this.needs.onStatus();
      await this.scan();
    }
    if (this.jobOf(videoPath)) return { outcome: 'queued', waitingForCs2Exit: this.needs.isInLiveMatch() };
    const reason = this.unavailable.get(videoPath) ?? this.failed.get(videoPath)?.error;
    return reason ? { outcome: 'unavailable', reason } : { outcome: 'unclassified' };
  }

  /** Answers whether there was anything to cancel. */
  async cancelVideo(videoPath: string, { byUser }: { byUser: boolean }): Promise<boolean> {
    const isActive = this.active?.job.videoPath === videoPath;
    if (isActive && this.active?.isCommitting) return false;
    if (byUser) this.dismissed.add(videoPath);
    const job = this.jobOf(videoPath) ?? this.failed.get(videoPath)?.job;
    if (!job && !this.unavailable.has(videoPath)) return false;
    this.forget(videoPath);
    this.unavailable.delete(videoPath);
    await this.keep(this.jobs.filter((each) => each.videoPath !== videoPath));
    // An active job cleans up after itself, once it has stopped.
    if (isActive) this.active?.cancel.abort(new Error('Replay job cancelled'));
    else if (job) await this.needs.work.cleanUp(job);
    this.needs.log.info(`DemoPipeline: cancelled ${basename(videoPath)}`);
    this.proceed();
    return true;
  }

  /** Another demo was linked to this video: what was being done for it has no use any more. */
  async clearSupersededTarget(videoPath: string) {
    const job = this.jobOf(videoPath);
    if (job?.source === 'manual' || job?.refresh) return;
    this.dismissed.delete(videoPath);
    await this.cancelVideo(videoPath, { byUser: false });
  }

  /** The user has signed in, or done what else was asked for. Answers how many jobs go on. */
  resumeIntervention(kinds: readonly DemoIntervention[]): number {
    const resumed = this.gates.open(({ intervention }) => intervention !== undefined && kinds.includes(intervention));
    if (resumed.length > 0) {
      this.needs.log.info(`DemoPipeline: ${kinds.join('/')} resolved, resuming ${resumed.length} job(s)`);
      this.proceed();
    }
    return resumed.length;
  }

  /** Whatever waited for the game, or for one of these reasons, may run. */
  resumeDeferred(codes?: readonly string[]) {
    this.gates.open(({ deferCode }) => deferCode !== undefined && (codes?.includes(deferCode) ?? true));
    this.proceed();
  }

  /** Demos on disk go before anything that was queued for their videos. Answers whether they were taken. */
  async enqueue(jobs: readonly DemoJob[]): Promise<boolean> {
    if (this.stopped || jobs.length === 0) return false;
    const videoPaths = new Set(jobs.map(({ videoPath }) => videoPath));
    const { active } = this;
    if (active && videoPaths.has(active.job.videoPath)) {
      active.cancel.abort(new Error('Local demo replaces automatic download'));
    }
    for (const videoPath of videoPaths) {
      this.forget(videoPath);
      this.unavailable.delete(videoPath);
      this.settledStandalone.delete(videoPath);
      this.dismissed.delete(videoPath);
    }
    for (const { videoPath, sourceMatchId, standalone } of jobs) {
      const what = standalone ? ' (standalone import)' : '';
      this.needs.log.info(`DemoPipeline: queued ${sourceMatchId} for ${basename(videoPath)}${what}`);
    }
    await this.keep([...this.jobs.filter(({ videoPath }) => !videoPaths.has(videoPath)), ...jobs]);
    this.proceed();
    return true;
  }

  /** The job that is queued or running for a video. */
  jobOf(videoPath: string): DemoJob | undefined {
    return this.jobs.find((job) => job.videoPath === videoPath);
  }

  get queuedJobs(): readonly DemoJob[] {
    return this.jobs;
  }

  /** A match has begun or ended. */
  gameChanged() {
    if (this.needs.isInLiveMatch()) {
      const message = 'It goes on once your game is over.';
      if (!this.active?.isCommitting) {
        this.active?.cancel.abort(new DemoJobError('deferred', message, { code: 'cs2_running' }));
      }
      this.needs.onStatus();
    } else {
      this.resumeDeferred(['cs2_running']);
      void this.scan();
    }
  }

  /** Sources publish a demo some minutes after its match. */
  scheduleFreshRescan(on: boolean) {
    clearTimeout(this.freshTimer);
    if (!on || this.stopped || this.needs.finders.length === 0) {
      this.freshRescans = 0;
      return;
    }
    const delayMs = Math.min(freshRescanMs.base * 2 ** this.freshRescans++, freshRescanMs.cap);
    this.freshTimer = setTimeout(() => void this.scan(), delayMs);
  }

  /** Queues the recordings whose demo can be had somewhere. */
  scan(): Promise<void> {
    this.scanning ??= this.findWork()
      .catch((error: unknown) => this.needs.log.error('DemoPipeline: scan failed:', error))
      .finally(() => (this.scanning = undefined));
    return this.scanning;
  }

  private async findWork() {
    const { finders, videosWithoutDemo, now } = this.needs;
    const isNew = ({ path }: Pick<LibraryVideo, 'path'>) =>
      !this.jobOf(path) && !this.failed.has(path) && !this.dismissed.has(path);
    const videos = finders.length > 0 ? (await videosWithoutDemo()).filter(isNew) : [];
    const { jobs, unavailable } = await recogniseVideos(videos, finders, now());
    for (const { path } of videos) this.unavailable.delete(path);
    for (const [videoPath, reason] of unavailable) this.unavailable.set(videoPath, reason);
    // The user may have dropped a demo for one of them meanwhile.
    const added = jobs.filter(({ videoPath }) => !this.jobOf(videoPath));
    if (added.length > 0) await this.keep([...this.jobs, ...added]);
    const isAwaited = ({ path, metadata }: LibraryVideo) =>
      isNew({ path }) && !this.unavailable.has(path) && now() - metadata.timestamp < freshForMs;
    this.scheduleFreshRescan(videos.some(isAwaited));
    this.proceed();
  }

  /** The same job as a new one, from the latest stage that is still possible; nothing when the user's file is gone. */
  private async revive(former: DemoJob): Promise<DemoJob | null> {
    const job = { ...withoutError(former), jobId: randomUUID(), enqueuedAt: this.needs.now() };
    const demoFilePath = await this.needs.work.findDemo(job);
    if (demoFilePath) return { ...job, demoFilePath, stage: 'parse' };
    if (job.source === 'manual' || job.localDemo) return null;
    // FACEIT's addresses expire.
    const demoUrl = job.source === 'faceit' ? undefined : job.demoUrl;
    return { ...job, demoUrl, demoFilePath: undefined, stage: demoUrl ? 'download' : 'resolve' };
  }

  private stateOf(job: DemoJob): DemoJobState {
    const active = this.active?.job.jobId === job.jobId ? this.active : undefined;
    const inLiveMatch = this.needs.isInLiveMatch();
    return jobStateOf(job, { gate: this.gates.of(job.videoPath), active, inLiveMatch, now: this.needs.now() });
  }

  private forget(videoPath: string) {
    this.gates.clear(videoPath);
    this.failed.delete(videoPath);
  }

  private async keep(jobs: readonly DemoJob[]) {
    this.jobs = jobs;
    await this.needs.settings.setSettings({ demoJobs: [...jobs] });
  }

  private proceed() {
    this.needs.onStatus();
    if (!this.isDraining) this.draining = this.drain();
  }

  private drainAfter(delayMs: number) {
    clearTimeout(this.drainTimer);
    this.drainTimer = setTimeout(() => this.proceed(), delayMs);
  }

  private nextEligible(): DemoJob | undefined {
    const { isInLiveMatch, now } = this.needs;
    const timeOf = (job: DemoJob) => this.gates.of(job.videoPath)?.nextAttemptAt ?? 0;
    const open = this.jobs.filter(({ videoPath }) => !this.gates.of(videoPath)?.exhausted);
    if (isInLiveMatch()) {
      if (open.length > 0) this.drainAfter(deferRecheckMs);
      return undefined;
    }
    const next = open.toSorted((a, b) => timeOf(a) - timeOf(b))[0];
    const waitMs = next ? timeOf(next) - now() : Infinity;
    if (waitMs <= 0) return next;
    if (Number.isFinite(waitMs)) this.drainAfter(waitMs + 250);
    return undefined;
  }

  private async drain() {
    this.isDraining = true;
    for (let job = this.nextEligible(); job && !this.stopped; job = this.nextEligible()) {
      this.active = { job, cancel: new AbortController() };
      this.needs.onStatus();
      try {
        await this.run(job);
      } catch (error) {
        this.needs.log.error('DemoPipeline: a job could not be settled:', error);
      }
      this.active = undefined;
      this.needs.onStatus();
    }
    this.isDraining = false;
  }

  /** Stage after stage, each kept before the next begins, so that a restart goes on from there. */
  private async run(job: DemoJob) {
    const active = this.active!;
    const { signal } = active.cancel;
    let current: DemoJob | null = job;
    try {
      while (current) {
        const before: DemoJob = current;
        active.job = before;
        active.progress = undefined;
        const next = await this.needs.work.runStage(withoutError(before), {
          signal,
          onProgress: (share) => this.showProgress(share),
          onCommit: () => (active.isCommitting = true),
        });
        if (!active.isCommitting) signal.throwIfAborted();
        await this.replace(before, next);
        current = next;
        this.needs.onStatus();
      }
      this.forget(job.videoPath);
      if (job.standalone) this.settledStandalone.add(job.videoPath);
    } catch (error) {
      await this.settleFailure(active.job, signal.aborted ? signal.reason : error);
    }
  }

  private showProgress(share: number) {
    const { active } = this;
    // Whole percents: the window gets each as a message.
    const progress = Math.floor(share * 100) / 100;
    if (!active || active.progress === progress) return;
    active.progress = progress;
    this.needs.onStatus();
  }

  private replace(job: DemoJob, next: DemoJob | null) {
    return this.keep(this.jobs.flatMap((each) => (each.jobId === job.jobId ? (next ?? []) : [each])));
  }

  private async settleFailure(job: DemoJob, error: unknown) {
    const { log, now, work } = this.needs;
    if (this.stopped) return;
    // Cancelled or replaced: nobody waits for it any more.
    if (!this.jobs.some(({ jobId }) => jobId === job.jobId)) return work.cleanUp(job);
    const known = error instanceof DemoJobError;
    if (!known) log.error(`DemoPipeline: ${job.stage} of ${basename(job.videoPath)} failed:`, error);
    const failure = known ? error : new DemoJobError('retryable', "That didn't work.", { cause: error });
    const failed: DemoJob = { ...job, lastError: failure.message };
    if (known) log.warn(`DemoPipeline: ${basename(job.videoPath)}: ${failure.message} (${failure.kind})`);
    if (failure.kind === 'permanent') {
      this.failed.set(job.videoPath, { job: failed, error: failure.message, canRetry: true });
      await this.replace(job, null);
    } else {
      this.gates.close(job, failure, now());
      await this.replace(job, failed);
    }
  }
}
