import type { ConvertTo2DOutcome, ConvertTo2DStatus } from '../../../../shared/records/video-jobs.ts';
import { isSamePath } from '../../storage/files/compare-paths.ts';
import { ConvertError, type ConvertNeeds, convertTo2D, finishCutOffConversions } from './convert-to-2d.ts';

type Job = ConvertTo2DStatus['jobs'][number] & {
  result: PromiseWithResolvers<ConvertTo2DOutcome>;
  isWanted(): boolean;
};

/** Shrinks one match after another. */
export class ConvertQueue {
  private jobs: Job[] = [];
  /** Since the queue was last empty. */
  private done = 0;
  private readonly quitting = new AbortController();
  private readonly needs: ConvertNeeds;

  constructor(needs: ConvertNeeds) {
    this.needs = needs;
  }

  get status(): ConvertTo2DStatus {
    const jobs = this.jobs.map(({ videoPath, phase, progress, paced }) => ({ videoPath, phase, progress, paced }));
    return { jobs, done: this.done };
  }

  /**
   * Rejects with a `ConvertError`. Asking again for a match that waits or runs answers the same. The match stays as it
   * is when nobody who asked wants it any more at the end of a long wait.
   */
  convert(videoPath: string, isWanted = () => true): Promise<ConvertTo2DOutcome> {
    const known = this.find(videoPath);
    if (known) {
      const isWantedBefore = known.isWanted;
      known.isWanted = () => isWantedBefore() || isWanted();
      return known.result.promise;
    }
    const result = Promise.withResolvers<ConvertTo2DOutcome>();
    const job: Job = { videoPath, phase: 'queued', progress: 0, paced: false, result, isWanted };
    if (this.jobs.length === 0) this.done = 0;
    this.jobs.push(job);
    this.announce();
    if (this.jobs.length === 1) void this.run();
    return job.result.promise;
  }

  /** Takes a match out of the queue, unless its turn has come. */
  drop(videoPath: string): boolean {
    const job = this.find(videoPath);
    if (!job || job === this.jobs[0]) return false;
    this.jobs = this.jobs.filter((one) => one !== job);
    job.result.reject(new ConvertError('It was taken out of the queue.'));
    this.announce();
    return true;
  }

  /** What the last run of the app could not. */
  finishCutOff(library: string) {
    return finishCutOffConversions(this.needs, library);
  }

  stop() {
    this.quitting.abort(new Error('The app is quitting'));
  }

  private find(videoPath: string) {
    return this.jobs.find((job) => isSamePath(job.videoPath, videoPath));
  }

  private async run() {
    for (let job = this.jobs[0]; job; job = this.jobs[0]) {
      const { videoPath, result } = job;
      try {
        this.quitting.signal.throwIfAborted();
        const { signal } = this.quitting;
        const options = { callbacks: this.follow(job), signal, isWanted: () => job.isWanted() };
        result.resolve(await convertTo2D(this.needs, videoPath, options));
      } catch (error) {
        result.reject(error);
      }
      this.jobs.shift();
      this.done++;
      this.announce();
    }
  }

  private follow(job: Job) {
    const change = (changes: Partial<Job>) => {
      Object.assign(job, changes);
      this.announce();
    };
    return {
      onWaiting: () => change({ phase: 'waiting' }),
      onStarted: (paced: boolean) => change({ phase: 'converting', paced }),
      onUnpaced: () => change({ paced: false }),
      onProgress: (fraction: number) => {
        const progress = Math.round(fraction * 100) / 100;
        if (progress !== job.progress) change({ progress });
      },
    };
  }

  private announce() {
    this.needs.appEvents.emit('convertTo2DChanged');
  }
}
