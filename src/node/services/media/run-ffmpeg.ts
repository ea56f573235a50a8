import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { lowerPriority } from '../../processes/lower-priority.ts';
import { createProgressReader, type FfmpegProgress } from './ffmpeg-progress.ts';
import { resumeProcess, suspendProcess } from '../../processes/suspend-process.ts';
import { type TimeLimits, watchTime } from './time-limits.ts';
import { errorTextLength } from './tuning.ts';

export type RunningFfmpeg = {
  commandLine: string;
  /** Both answer whether it worked. A pause also stops the run's time limits. */
  pause(): Promise<boolean>;
  resume(): Promise<boolean>;
};

export type FfmpegRun = {
  args: readonly string[];
  /** Length of the output, for `percent`. */
  totalSec?: number;
  /** Kills the run, which then rejects with the signal's reason. */
  signal?: AbortSignal;
  timeoutMs?: number;
  /** Longest time without anything new in the output. */
  stallMs?: number;
  /** `info` for filters that tell their results in the error output. */
  logLevel?: 'error' | 'info';
  onStart?(ffmpeg: RunningFfmpeg): void;
  onProgress?(progress: FfmpegProgress): void;
  onErrorLine?(line: string): void;
  /** Takes what the run writes to `-`. Such a run reports no progress. */
  onOutput?(chunk: Buffer): void;
};

class FfmpegError extends Error {
  override name = 'FfmpegError';
  /** The end of the error output. */
  readonly errorText: string;
  readonly reason: 'exit' | 'timeout' | 'stalled';

  constructor(reason: FfmpegError['reason'], message: string, errorText: string) {
    super(errorText ? `${message}: ${errorText}` : message);
    this.reason = reason;
    this.errorText = errorText;
  }
}

const running = new Set<ChildProcess>();
// A run that outlives the app would go on writing a file that nobody waits for.
process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});

/** Runs FFmpeg beside everything else. Settles once the process is gone and its files are closed. */
export async function runFfmpeg(ffmpegPath: string, run: FfmpegRun): Promise<void> {
  run.signal?.throwIfAborted();
  const basics = ['-hide_banner', '-nostdin', '-y', '-loglevel', run.logLevel ?? 'error', '-nostats'];
  const args = [...basics, ...(run.onOutput ? [] : ['-progress', 'pipe:1']), ...run.args];
  const child = spawn(ffmpegPath, args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
  running.add(child);
  lowerPriority(child.pid);

  let failure: unknown;
  let errorText = '';
  const stop = (reason: unknown) => {
    failure ??= reason;
    child.kill('SIGKILL');
  };
  const limits = watchTime(run, (reason, message) =>
    stop(new FfmpegError(reason, `ffmpeg ${message}`, errorText.trim())),
  );
  const abort = () => stop(run.signal?.reason);
  run.signal?.addEventListener('abort', abort);

  onLines(child.stderr, (line) => {
    errorText = `${errorText}${line}\n`.slice(-errorTextLength);
    run.onErrorLine?.(line);
  });
  if (run.onOutput) {
    child.stdout.on('data', (chunk: Buffer) => {
      limits.moved();
      run.onOutput?.(chunk);
    });
  } else {
    const readProgress = createProgressReader(run.totalSec);
    let written = '';
    onLines(child.stdout, (line) => {
      const progress = readProgress(line);
      // What is on its way when the run is stopped belongs to no one.
      if (!progress || failure) return;
      const nowWritten = `${progress.frames} ${progress.doneSec} ${progress.writtenBytes}`;
      if (nowWritten !== written) limits.moved();
      written = nowWritten;
      run.onProgress?.(progress);
    });
  }

  try {
    const closed = new Promise<number | NodeJS.Signals | null>((resolve, reject) => {
      child.once('error', reject);
      child.once('close', (code, signal) => resolve(code ?? signal));
    });
    if (child.pid) run.onStart?.(handleOf(child, limits));
    const end = await closed;
    if (failure) throw failure;
    // On a full drive FFmpeg exits 0 and leaves a torn file.
    const isTorn = /Error (writing trailer|closing file)/.test(errorText);
    if (end !== 0 || isTorn) throw new FfmpegError('exit', `ffmpeg exited ${end}`, errorText.trim());
  } finally {
    limits.hold();
    running.delete(child);
    run.signal?.removeEventListener('abort', abort);
  }
}

const onLines = (stream: Readable, listener: (line: string) => void) =>
  createInterface({ input: stream }).on('line', listener);

function handleOf(child: ChildProcess, limits: TimeLimits): RunningFfmpeg {
  // Once it has ended, its id may belong to another program.
  const send = async (call: (pid: number) => Promise<boolean>) =>
    running.has(child) && (await call(child.pid!)) && running.has(child);
  return {
    commandLine: child.spawnargs.join(' '),
    async pause() {
      const paused = await send(suspendProcess);
      if (paused) limits.hold();
      return paused;
    },
    async resume() {
      const resumed = await send(resumeProcess);
      if (resumed) limits.start();
      return resumed;
    },
  };
}
