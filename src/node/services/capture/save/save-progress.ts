import type { ProcessingStatus } from '../../../../shared/records/processing-status.ts';
import type { AppLog } from '../../logging/app-log.ts';
import type { FfmpegProgress } from '../../media/ffmpeg-progress.ts';
import type { RunningFfmpeg } from '../../media/run-ffmpeg.ts';
import type { LatestCopy } from '../recording/explain-missing.ts';
import { pictureStream, type Stream } from '../recording/clip-name.ts';

const idle: ProcessingStatus = {
  isProcessing: false,
  isPaused: false,
  isPaced: false,
  progress: 0,
  video: 0,
  audio: 0,
  total: 0,
  stage: 'idle',
};

/** Counted from 1. */
export type Step = { number: number; count: number };
const onlyStep: Step = { number: 1, count: 1 };

/** A run of the video tool that can be paused, and stopped to start over. */
type Run = { ffmpeg: RunningFfmpeg; readRate: number | null; stop(reason: string): void };

type Needs = { onChange(status: ProcessingStatus): void; log: AppLog; isGameRunning(): boolean };

/** How far the save under way is, and the player's hold on it. */
export class SaveProgress {
  private status = idle;
  private run: Run | undefined;
  /** The run under way, else the last one. */
  latestCopy: LatestCopy | null = null;
  private step = onlyStep;
  private doneSec = 0;
  private fullSpeedAsked = false;
  private unpacedAtSec: number | null = null;
  private restartAsked = false;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  getStatus(): ProcessingStatus {
    return structuredClone(this.status);
  }

  /** Footage in seconds of the paced run; null while none is paced. */
  get pacedSave() {
    const { run, doneSec, status } = this;
    return run?.readRate ? { readRate: run.readRate, totalSec: status.total, doneSec } : null;
  }

  /** Whether the game has to be spared now. */
  isSparing() {
    return this.needs.isGameRunning() && !this.fullSpeedAsked;
  }

  /** A save in several steps is one to the player. */
  begin(totalSec: number, step: Step = onlyStep) {
    this.step = step;
    this.doneSec = 0;
    this.unpacedAtSec = null;
    this.restartAsked = false;
    const progress = step.number > 1 ? this.status.progress : 0;
    this.update({ ...idle, isProcessing: true, isPaced: this.isSparing(), total: totalSec, progress });
  }

  end({ failed }: { failed: boolean }) {
    if (!failed && this.step.number < this.step.count) return;
    this.fullSpeedAsked = false;
    this.update(idle);
  }

  copied(stream: Stream, percent: number) {
    this.update(stream === pictureStream ? { video: percent } : { audio: percent });
    const { video, audio } = this.status;
    this.reach(Math.round((video + audio) / 2));
  }

  started(run: Run) {
    this.run = run;
    this.latestCopy = { startedMs: Date.now(), endedMs: null, readRate: run.readRate };
    this.update({ stage: 'processing', isPaced: run.readRate !== null, isPaused: false });
  }

  advanced({ doneSec, timemark, percent = 0, frames, currentFps, currentKbps }: FfmpegProgress) {
    // A run that started over is behind the one before it.
    if (doneSec < this.doneSec) return;
    this.doneSec = doneSec;
    const { total } = this.status;
    const reached = percent >= 1 || !total ? percent : Math.min(99, (doneSec / total) * 100);
    this.update({ ffmpegProgress: { timemark, percent: reached, frames, currentFps, currentKbps } });
    this.reach(Math.floor(reached));
  }

  ended() {
    this.run = undefined;
    if (this.latestCopy) this.latestCopy.endedMs = Date.now();
    this.update({ isPaused: false, isPaced: false });
  }

  /** Goes on at full speed, whatever the game does. */
  unpace() {
    if (!this.status.isPaced) return;
    this.fullSpeedAsked = true;
    if (!this.run) return this.update({ isPaced: false });
    this.unpacedAtSec = this.doneSec;
    this.run.stop("Paced save stopped at the player's request for full speed");
  }

  async togglePause() {
    const { run, needs } = this;
    if (!run) return;
    if (!this.status.isPaused) {
      if (await run.ffmpeg.pause()) this.update({ isPaused: true });
      else needs.log.warn("Couldn't pause the match save's ffmpeg");
      return;
    }
    // Its clock ran on: it would read at full speed until it has caught up.
    const wouldRush = run.readRate !== null && needs.isGameRunning();
    if (wouldRush) needs.log.info('Resuming a paced save with CS2 open, starting it over at its pace');
    else if (await run.ffmpeg.resume()) return this.update({ isPaused: false });
    else needs.log.warn("Couldn't resume the match save's ffmpeg, starting it over");
    this.restartAsked = true;
    run.stop('Save stopped to start over');
    this.update({ isPaused: false });
  }

  /** Gives, once, the second at which the player asked for full speed. */
  takeUnpace() {
    const atSec = this.unpacedAtSec;
    this.unpacedAtSec = null;
    return atSec;
  }

  takeRestart() {
    const asked = this.restartAsked;
    this.restartAsked = false;
    return asked;
  }

  private reach(percent: number) {
    const { number, count } = this.step;
    const progress = Math.floor(((number - 1) * 100 + Math.min(100, percent)) / count);
    if (progress > this.status.progress) this.update({ progress });
  }

  private update(changes: Partial<ProcessingStatus>) {
    this.status = { ...this.status, ...changes };
    this.needs.onChange(this.getStatus());
  }
}
