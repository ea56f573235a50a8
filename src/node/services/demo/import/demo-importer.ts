/*
 * Turns dropped files into jobs for the demo pipeline. An import sorts the paths by ending,
 * unpacks the archives, gives each demo a free video name in the library and queues all jobs in
 * one call. Imports run strictly one after another, because choosing a name depends on what is in
 * the folder and the queue at that moment. Unpacked demos that end up without a job are deleted
 * again.
 */
import { randomUUID } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { messageOf } from '../../../../shared/error-message.ts';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isFile } from '../../storage/files/is-there.ts';
import type { importArchives, ImportedArchives } from '../archive/import-archives.ts';
import { type DateDemo, timeOfDemo } from '../stages/match-time.ts';
import type { DemoPipeline } from '../queue/demo-pipeline.ts';
import { removeUnpackedDemo } from '../managed-demos.ts';

export type DemoImport = {
  /** Demos that are on their way into the library. */
  started: number;
  /** Demos found, also in archives. */
  discovered: number;
  /**
   * Paths that are neither demo, archive nor package, including folders and files that don't
   * exist.
   */
  skipped: number;
  archiveCount: number;
  archiveDemoCount: number;
  archiveErrors: { archiveName: string; message: string }[];
  packageCount: number;
  packageErrors: { packageName: string; message: string }[];
  /** The matches that the demos become, unless they belong to a recording. */
  videoPaths: string[];
};

type Needs = {
  libraryFolder(): string;
  /** For demos out of archives. */
  importFolder(): string;
  pipeline: Pick<DemoPipeline, 'enqueue' | 'queuedJobs'>;
  importArchives: typeof importArchives;
  dateDemo: DateDemo;
  now(): number;
  log: AppLog;
};

/**
 * Matches `.dem`, `.dem.gz` and `.dem.zst` in any case, and also serves to cut the ending off for
 * the video's name.
 */
const demoEnding = /\.dem(\.gz|\.zst)?$/i;
/** Other files of the match have longer endings, and systems take 255 letters in all. */
const longestName = 120;
const packageEnding = /\.tolvanex$/i;

/** Turns files that the user has dropped or picked into matches. */
export class DemoImporter {
  private readonly needs: Needs;
  /** Two drops at once must not choose the same names. */
  private last: Promise<unknown> = Promise.resolve();

  constructor(needs: Needs) {
    this.needs = needs;
  }

  import(paths: readonly string[]): Promise<DemoImport> {
    // Waits for the import before it. A path given twice in one drop counts once.
    const result = this.last.then(() => this.importNow([...new Set(paths)]));
    // The chain forgets a failure so that later imports still run; the caller sees it through the
    // result.
    this.last = result.catch(() => {});
    return result;
  }

  private async importNow(paths: readonly string[]): Promise<DemoImport> {
    const files: string[] = [];
    for (const path of paths) if (await isFile(path)) files.push(path);
    const demos = files.filter((path) => demoEnding.test(path));
    const archivePaths = files.filter((path) => extname(path).toLowerCase() === '.zip');
    const packages = files.filter((path) => packageEnding.test(path));

    const { archives, issues } = await this.unpack(archivePaths);
    const unpacked = archives.flatMap(({ demoPaths }) => demoPaths);
    const prepared = await this.jobsFor(demos, unpacked);
    // The queue takes all jobs or none: if it refuses, nothing counts as started.
    const jobs = (await this.needs.pipeline.enqueue(prepared)) ? prepared : [];
    const started = new Set(jobs.map(({ demoFilePath }) => demoFilePath));
    // Covers refused jobs as well as demos that couldn't be read. Only files unpacked here are
    // removed, never those the user dropped.
    for (const path of unpacked) if (!started.has(path)) await removeUnpackedDemo(path);
    // What is skipped is the rest of the paths: of 5 with 2 demos, 1 archive, 1 package and 1
    // folder, that is 1.
    return {
      started: jobs.length,
      discovered: demos.length + unpacked.length,
      skipped: paths.length - demos.length - archivePaths.length - packages.length,
      archiveCount: archivePaths.length,
      archiveDemoCount: unpacked.length,
      archiveErrors: issues.map(({ archivePath, message }) => ({ archiveName: basename(archivePath), message })),
      packageCount: 0,
      packageErrors: packages.map((path) => ({
        packageName: basename(path),
        message: "This version can't open match packages yet.",
      })),
      videoPaths: jobs.map(({ videoPath }) => videoPath),
    };
  }

  /** Archives that take too long don't hold back the demos beside them. */
  private unpack(archivePaths: string[]): Promise<ImportedArchives> {
    const { importArchives, importFolder } = this.needs;
    // A failure of the whole step is reported for each archive with the same message, and the
    // import goes on with no unpacked demos.
    return importArchives({ archivePaths, destinationRoot: importFolder() }).catch((error: unknown) => ({
      archives: [],
      issues: archivePaths.map((archivePath) => ({ archivePath, message: messageOf(error) })),
    }));
  }

  private async jobsFor(demos: readonly string[], unpacked: readonly string[]): Promise<DemoJob[]> {
    const { libraryFolder, pipeline, log } = this.needs;
    const folder = libraryFolder();
    // A folder that can't be read counts as empty.
    const names = await readdir(folder).catch(() => []);
    // Videos of waiting jobs may not be in the folder yet, so their names are reserved too.
    const queued = pipeline.queuedJobs.map(({ videoPath }) => basename(videoPath));
    const taken = new Set([...names, ...queued].map((name) => name.toLowerCase()));
    const jobs: DemoJob[] = [];
    for (const demoFilePath of [...demos, ...unpacked]) {
      try {
        const name = freeName(demoFilePath, taken);
        // Reserved at once, so two files called `match.dem` from different folders become
        // `match_2d.mkv` and `match_2d_1.mkv`.
        taken.add(name.toLowerCase());
        jobs.push(await this.jobFor(demoFilePath, join(folder, name), unpacked.includes(demoFilePath)));
      } catch (error) {
        // One bad demo is left out, and the others still get their jobs.
        log.warn(`Import: couldn't read ${basename(demoFilePath)}:`, error);
      }
    }
    return jobs;
  }

  private async jobFor(demoFilePath: string, videoPath: string, managedDemo: boolean): Promise<DemoJob> {
    const { dateDemo, now, log } = this.needs;
    const file = basename(demoFilePath);
    // A demo without a date is still imported; timeOfDemo then gets null.
    const date = await dateDemo(demoFilePath).catch((error: unknown) => {
      log.warn(`Import: couldn't date ${file} (${String(error)})`);
      return null;
    });
    const time = await timeOfDemo(demoFilePath, date, now());
    // Without a start time, the timestamp is logged as the end of the match.
    const what = time.matchStartMs === undefined ? 'ended' : 'started';
    log.info(`Import: ${file} ${what} ${new Date(time.videoTimestampMs!).toISOString()} (${time.dateSource})`);
    // Only a demo from an archive gets an extractId and is marked as managed; the user's own file
    // carries neither.
    return {
      jobId: randomUUID(),
      videoPath,
      source: 'manual',
      sourceMatchId: `local-${file}`,
      ...(managedDemo && { extractId: randomUUID(), managedDemo }),
      demoFilePath,
      localDemo: true,
      standalone: true,
      autoLink: true,
      ...time,
      stage: 'parse',
      enqueuedAt: now(),
    };
  }
}

/** `match.dem` becomes `match_2d.mkv`, or `match_2d_1.mkv` when that is taken, whatever its case. */
function freeName(demoPath: string, taken: ReadonlySet<string>): string {
  // The order matters: the ending goes before the cut, and NFC joins a letter with its accent
  // before lone marks turn into underscores. `My match!.dem` becomes `My_match_`, and so
  // `My_match__2d.mkv`.
  const name = basename(demoPath)
    .replace(demoEnding, '')
    .normalize('NFC')
    .replaceAll(/[^\p{L}\p{N}_.-]/gu, '_')
    .slice(0, longestName);
  for (let n = 0; ; n++) {
    const free = `${name}_2d${n > 0 ? `_${n}` : ''}.mkv`;
    // Compared in lower case like the names in the set, but returned with its own case.
    if (!taken.has(free.toLowerCase())) return free;
  }
}
