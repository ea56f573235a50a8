/*
 * Runs the stages of a demo job: finding the URL, downloading, parsing and enriching the match.
 * Each stage answers with a copy of the job that names the next stage, and null ends the job. The
 * way can also lead back: a stage that lacks what an earlier one should have left sends the job
 * there instead of failing. What the job no longer needs is removed at its end or when it is
 * cleaned up.
 */
import { basename, dirname, join } from 'node:path';
import { artifactPathOf, sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { isFile } from '../../storage/files/is-there.ts';
import { makeFolder } from '../../storage/files/make-folder.ts';
import { readJson } from '../../storage/files/update-json.ts';
import { removeFile, removeUnpackedDemo } from '../managed-demos.ts';
import type { DemoFinder } from '../queue/demo-finder.ts';
import { DemoJobError } from '../queue/demo-job-error.ts';
import type { JobWork, StageContext } from '../queue/demo-pipeline.ts';
import { downloadDemo } from '../queue/download-demo.ts';
import type { MatchEnricher } from './match-enricher.ts';
import type { ParseStage } from './parse-stage.ts';

type Needs = {
  finders: readonly DemoFinder[];
  /** Where downloads go. */
  demosFolder(): string;
  /**
   * Asked at the moment of removal, so the answer that counts is the one given then.
   */
  keepRawDemos(): boolean;
  povOf(job: DemoJob): Promise<string | undefined>;
  parse: ParseStage;
  enricher: Pick<MatchEnricher, 'enrich'>;
};

/** Sources name their matches as they like: none of it may become a folder. */
const safeName = (text: string) => text.replaceAll(/[^\w.-]/g, '_');

/** What is done in each stage of a demo job. */
export class DemoStages implements JobWork {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  runStage(job: DemoJob, context: StageContext): Promise<DemoJob | null> {
    switch (job.stage) {
      case 'resolve':
        return this.resolve(job, context);
      case 'download':
        return this.download(job, context);
      case 'parse':
        return this.parse(job, context);
      case 'enrich':
        return this.enrich(job, context);
    }
  }

  async findDemo(job: DemoJob): Promise<string | undefined> {
    const target = this.downloadPathOf(job);
    // A local demo is looked for at its own path alone, so a download can't take its place.
    // Otherwise the names that a download would get are tried too, packed or not.
    const paths = job.localDemo ? [job.demoFilePath] : [job.demoFilePath, target, `${target}.bz2`];
    for (const path of paths) if (path && (await isFile(path))) return path;
    return undefined;
  }

  async cleanUp(job: DemoJob) {
    // The files of a standalone import were made for it, so they go with it. On a refresh the
    // match was there before and stays.
    if (!job.refresh && job.standalone) {
      const { videoPath } = job;
      for (const path of [videoPath, sidecarPathOf(videoPath), artifactPathOf(videoPath)]) await removeFile(path);
    }
    // A managed demo goes even when demos are to be kept.
    if (job.managedDemo || !this.needs.keepRawDemos()) await this.removeDemo(job);
  }

  private async resolve(job: DemoJob, { signal }: StageContext): Promise<DemoJob> {
    const finder = this.needs.finders.find(({ source }) => source === job.source);
    if (!finder)
      throw new DemoJobError('permanent', "Tolvanex can't fetch this match's demo. Drop the demo file here.");
    return { ...job, demoUrl: await finder.findDemoUrl(job, signal), stage: 'download' };
  }

  private async download(job: DemoJob, { signal, onProgress }: StageContext): Promise<DemoJob> {
    // Without a URL the job goes back a stage.
    if (!job.demoUrl) return { ...job, stage: 'resolve' };
    const demoFilePath = await downloadDemo(job.demoUrl, this.downloadPathOf(job), onProgress, signal);
    return { ...job, demoFilePath, stage: 'parse' };
  }

  private async parse(job: DemoJob, { signal }: StageContext): Promise<DemoJob> {
    // Looks on the disk again, since the file may have vanished after the job was stored.
    const demoPath = await this.findDemo(job);
    if (!demoPath) {
      if (job.localDemo)
        throw new DemoJobError('permanent', `The demo file is gone: ${basename(job.demoFilePath ?? '')}`);
      return { ...job, demoFilePath: undefined, stage: 'download' };
    }
    const povSteamId = await this.needs.povOf(job);
    const artifactPath = artifactPathOf(job.videoPath);
    // A first import may come before the first match: then there is no library yet.
    await makeFolder(dirname(artifactPath));
    await this.needs.parse({ demoPath, artifactPath, povSteamId }, signal);
    // From here on the job carries the name without the packed ending: `/d/a.dem.bz2` becomes
    // `/d/a.dem`.
    return { ...job, demoFilePath: demoPath.replace(/\.bz2$/i, ''), stage: 'enrich' };
  }

  private async enrich(job: DemoJob, context: StageContext): Promise<DemoJob | null> {
    // False means that the artifact gave no answer. If the file is missing, the job goes straight
    // back to parsing. If it is there, it is removed before the error, so that the next try finds
    // none and takes the way back.
    if (!(await this.needs.enricher.enrich(job, context))) {
      const artifactPath = artifactPathOf(job.videoPath);
      if (!(await isFile(artifactPath))) return { ...job, stage: 'parse' };
      // Damaged: the next try makes a new one.
      await removeFile(artifactPath);
      throw new DemoJobError('retryable', "The replay couldn't be read back.");
    }
    // Not before the enricher is done, as it may have the demo parsed once more for another
    // player.
    if (!this.needs.keepRawDemos()) await this.removeDemo(job);
    return null;
  }

  /** Never the user's own file. */
  private async removeDemo({ demoFilePath, localDemo, managedDemo }: DemoJob) {
    // Local alone means that the file is the user's; local and managed together is one that the
    // app unpacked, which may go.
    if (!demoFilePath || (localDemo && !managedDemo)) return;
    await (managedDemo ? removeUnpackedDemo(demoFilePath) : removeFile(demoFilePath));
  }

  private downloadPathOf({ source, sourceMatchId, mapName }: DemoJob) {
    // A FACEIT match may have several maps.
    const parts = [source, sourceMatchId, ...(source === 'faceit' && mapName ? [mapName] : [])];
    // The same job must give the same name each time, since findDemo looks for it later. For
    // example, `faceit`, `1-a/b` and `de_nuke` become `faceit_1-a_b_de_nuke.dem`.
    return join(this.needs.demosFolder(), `${safeName(parts.join('_'))}.dem`);
  }
}

/** Through whose eyes a match is seen, as far as its sidecar tells. */
export async function povInSidecar(videoPath: string): Promise<string | undefined> {
  // A sidecar that can't be read counts as none, so the answer is undefined and not an error.
  const sidecar = await readJson<Sidecar>(sidecarPathOf(videoPath)).catch(() => null);
  // The most direct knowledge comes first: the player a video was rendered for, then the one of
  // the recording, then the one of the demo.
  return sidecar?.povRender?.steamId ?? sidecar?.matchContext?.povPlayerSteamId ?? sidecar?.demo?.povSteamId;
}
