import { rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { AppLog } from '../../logging/app-log.ts';
import { runFfmpeg } from '../../media/run-ffmpeg.ts';
import { makeFolder } from '../../storage/files/make-folder.ts';
import { replaceFile } from '../../storage/files/write-file.ts';

type Needs = {
  /** Encoded once and kept. */
  templatePath: string;
  ffmpegPath(): string;
  log: AppLog;
};

const templateSeconds = 10;

/** Short packets, so that the end falls where it should. */
const encoding = [
  '-c:a',
  'libopus',
  '-b:a',
  '6k',
  '-frame_duration',
  '20',
  '-compression_level',
  '0',
  '-f',
  'matroska',
];
const silence = (seconds: number) => ['-f', 'lavfi', '-i', 'anullsrc=r=48000:cl=mono', '-t', `${seconds}`, ...encoding];

/** Makes the media of matches without a recording: nothing but time, so that they play like any other. */
export class SilentTimelines {
  private template: Promise<string> | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** The file appears whole or not at all. */
  async make(outPath: string, seconds: number, signal?: AbortSignal): Promise<void> {
    const partPath = `${outPath}.part`;
    const run = (args: string[]) => this.run([...args, partPath], signal);
    try {
      await makeFolder(dirname(outPath));
      if (!(await this.loopTemplate(run, seconds, signal))) await run(silence(seconds));
      await replaceFile(partPath, outPath);
    } catch (error) {
      await rm(partPath, { force: true });
      throw error;
    }
  }

  /** Answers whether it worked: a damaged template is thrown away, so that the next match gets a new one. */
  private async loopTemplate(run: (args: string[]) => Promise<void>, seconds: number, signal?: AbortSignal) {
    const { log, templatePath } = this.needs;
    const template = await this.silentTemplate().catch((error: unknown) => {
      log.warn('[silentTimeline] template encode failed, encoding directly:', error);
    });
    if (!template) return false;
    try {
      await run(['-stream_loop', '-1', '-i', template, '-acodec', 'copy', '-t', `${seconds}`, '-f', 'matroska']);
      return true;
    } catch (error) {
      signal?.throwIfAborted();
      log.warn('[silentTimeline] loop copy failed, encoding directly:', error);
      await rm(templatePath, { force: true });
      return false;
    }
  }

  /** Its path; made on first use, by one run for all who ask. */
  private silentTemplate(): Promise<string> {
    this.template ??= this.encodeTemplate().finally(() => (this.template = undefined));
    return this.template;
  }

  private async encodeTemplate(): Promise<string> {
    const { templatePath, log } = this.needs;
    const found = await stat(templatePath).catch(() => null);
    if (found && found.size > 0) return templatePath;
    const partPath = `${templatePath}.part`;
    try {
      await makeFolder(dirname(templatePath));
      await this.run([...silence(templateSeconds), partPath]);
      await replaceFile(partPath, templatePath);
    } catch (error) {
      await rm(partPath, { force: true });
      throw error;
    }
    log.info(`[silentTimeline] encoded template at ${templatePath}`);
    return templatePath;
  }

  private run(args: string[], signal?: AbortSignal) {
    return runFfmpeg(this.needs.ffmpegPath(), { args, signal });
  }
}
