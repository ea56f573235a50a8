/*
 * Brings a parsed demo into the library in one of three ways. A standalone import without a
 * sidecar is linked to a recording that fits, or else becomes a match of its own; any other job
 * updates the sidecar that is there. On the way to a link the slow work comes first, then
 * onCommit, and only then does the recording change. Sidecars are written through
 * updateJsonLocked, and the events for the app follow once the files are in place.
 */
import { rm, utimes } from 'node:fs/promises';
import { basename } from 'node:path';
import { artifactPathOf, sidecarPathOf } from '../../../../shared/media-paths.ts';
import type { ArtifactSummary } from '../../../../shared/records/artifact.ts';
import type { DemoJob } from '../../../../shared/records/demo-job.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { MatchMetadata, Sidecar } from '../../../../shared/records/sidecar.ts';
import { carrySync } from '../../../../shared/replay/carry-sync.ts';
import type { AppEvents } from '../../../app-events.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { readJson, updateJsonLocked } from '../../storage/files/update-json.ts';
import { replaceFile } from '../../storage/files/write-file.ts';
import type { ArtifactReader } from '../artifact/artifact-reader.ts';
import { findRecording } from '../link/find-recording.ts';
import type { Link } from '../link/score-link.ts';
import { removeFile } from '../managed-demos.ts';
import { DemoJobError } from '../queue/demo-job-error.ts';
import type { StageContext } from '../queue/demo-pipeline.ts';
import { buildDemoSnapshot, rebuildDemoOnly, snapshotOf } from '../snapshot/demo-snapshots.ts';
import { demoOnlySidecar } from '../timeline/demo-only-match.ts';
import type { SilentTimelines } from '../timeline/silent-timelines.ts';
import { matchSeconds, synthesizeTimeline } from '../timeline/synthetic-timeline.ts';
import type { ParseStage } from './parse-stage.ts';
import { isTimeKnown } from './match-time.ts';
import { scoreByDemo, scoreChange } from './score-by-demo.ts';

type Needs = {
  recordings(): Promise<readonly LibraryVideo[]>;
  /** The user's own Steam accounts, the likeliest first. */
  knownPlayers(): Promise<string[]>;
  /** Through whose eyes a job's demo was parsed. */
  povOf(job: DemoJob): Promise<string | undefined>;
  parse: ParseStage;
  artifacts: Pick<ArtifactReader, 'query'>;
  silentTimelines: Pick<SilentTimelines, 'make'>;
  appEvents: AppEvents;
  now(): number;
  log: AppLog;
};

/** The last stage: a parsed demo becomes part of a match, or a match of its own. */
export class MatchEnricher {
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  /** Answers false when the artifact is gone and has to be made anew. */
  async enrich(job: DemoJob, { signal, onCommit }: StageContext): Promise<boolean> {
    const { artifacts, appEvents, parse, povOf } = this.needs;
    const artifactPath = artifactPathOf(job.videoPath);
    const found = await artifacts.query(artifactPath, 'teamReplaySummary');
    if (!found) return false;
    // The reader answers the bomb beside the summary; the code below expects both in one.
    const summary: ArtifactSummary = { ...found.summary, bomb: found.bomb };
    if (summary.rounds.length === 0) {
      // The artifact of an import serves nobody else, whereas that of a known match is left alone.
      if (job.standalone) await removeFile(artifactPath);
      throw new DemoJobError('permanent', 'No round was played in this demo.');
    }

    const matchEndMs = this.matchEndOf(job, summary);
    // The sidecar tells whether the match exists already. An import that runs again after it was
    // written is described anew and not created twice.
    const isNew = job.standalone && !(await readJson<Sidecar>(sidecarPathOf(job.videoPath)));
    const link = isNew && job.autoLink ? await this.findLink(job, summary, matchEndMs) : null;
    // The artifact was parsed for one player, and the recording may show another. A recording that
    // has its demo already needs no second parse, as this artifact is only thrown away.
    if (link?.kind === 'link' && link.povSteamId !== (await povOf(job))) {
      // Before anything of the recording changes: this takes a while, and a live match must be able to stop it.
      await parse({ demoPath: job.demoFilePath!, artifactPath, povSteamId: link.povSteamId }, signal);
    }
    // The last point at which an abort leaves the recording as it was: linkTo takes no signal and
    // runs to its end.
    signal.throwIfAborted();
    if (link) {
      onCommit();
      await this.linkTo(link, job, summary);
    } else if (isNew) await this.createMatch(job, summary, matchEndMs, signal);
    else await this.describeMatch(job, summary, job.videoPath);
    appEvents.emit('videoListUpdated');
    // A refresh, or a demo that its recording had already, brings no new replay to announce,
    // though the list is updated in any case.
    const isFirst = !job.refresh && !(link && link.kind === 'already-linked');
    if (isFirst) appEvents.emit('replayReady', link ? link.candidate.videoPath : job.videoPath);
    return true;
  }

  private async findLink(job: DemoJob, summary: ArtifactSummary, matchEndMs: number) {
    const { recordings, knownPlayers, artifacts } = this.needs;
    // matchEndOf gives a number in any case, if need be the present moment. An unknown time is
    // therefore passed on as undefined, so that such a stopgap isn't taken for the real end.
    const timeMs = isTimeKnown(job) ? matchEndMs : undefined;
    return findRecording(summary, timeMs, await knownPlayers(), { recordings, artifacts });
  }

  private matchEndOf({ matchStartMs, videoTimestampMs }: DemoJob, summary: ArtifactSummary) {
    // With a start at 1,000,000 ms and a match of 1,800 s the end is 2,800,000. The comparison
    // with undefined lets a start of 0 count too.
    if (matchStartMs !== undefined) return matchStartMs + matchSeconds(summary) * 1000;
    return videoTimestampMs ?? this.needs.now();
  }

  /** A silent video that lasts as long as the match, and beside it what a recording would have told. */
  private async createMatch(job: DemoJob, summary: ArtifactSummary, endMs: number, signal: AbortSignal) {
    const { knownPlayers, povOf, parse, silentTimelines, now, log } = this.needs;
    const { videoPath, coachTarget, demoFilePath = '' } = job;
    const artifactPath = artifactPathOf(videoPath);
    // The accounts come with the likeliest first, so the first one that played wins. If none did,
    // the timeline is made without a wanted player.
    const own = (await knownPlayers()).find((id) => summary.players.some(({ steamId }) => steamId === id));
    // Of several accounts, another one played than the artifact was made for.
    if (own && own !== (await povOf(job)))
      await parse({ demoPath: demoFilePath, artifactPath, povSteamId: own }, signal);
    const timeline = synthesizeTimeline(summary, own, endMs);
    const demo = snapshotOf(job, summary, timeline, { artifactPath, now: now() });
    // The video comes before the sidecar. If this is aborted, no sidecar exists yet, and the next
    // try still takes the import for a new one.
    await silentTimelines.make(videoPath, timeline.durationSeconds, signal);
    // The library sorts by this time.
    await utimes(videoPath, endMs / 1000, endMs / 1000);
    await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), () => ({
      ...demoOnlySidecar(summary, timeline, demo, endMs),
      ...(coachTarget && { coachStudent: coachTarget }),
    }));
    const seconds = Math.round(timeline.durationSeconds);
    log.info(`DemoPipeline: ${basename(videoPath)} is a match of its own (${summary.mapName}, ${seconds} s)`);
  }

  private async linkTo(link: Link, job: DemoJob, summary: ArtifactSummary) {
    const { appEvents, log } = this.needs;
    const { videoPath } = link.candidate;
    const ownPath = artifactPathOf(job.videoPath);
    if (link.kind === 'link') {
      // The artifact gets the recording's name first, because the snapshot written next refers to
      // it by that name.
      await replaceFile(ownPath, artifactPathOf(videoPath));
      await this.describeMatch(job, summary, videoPath, link.povSteamId);
    }
    // For an import whose recording was linked before, this drops the surplus artifact. After a
    // new link the name may be free already, which force accepts.
    await rm(ownPath, { force: true });
    const demoName = basename(job.demoFilePath ?? job.sourceMatchId);
    log.info(`DemoPipeline: ${demoName} is the demo of ${basename(videoPath)} (${link.kind})`);
    appEvents.emit('demoLinkedToVod', { kind: link.kind, videoPath, demoName, importPath: job.videoPath });
  }

  /** Ties the demo to a match that the library has. */
  private async describeMatch(job: DemoJob, summary: ArtifactSummary, videoPath: string, player?: string) {
    const { log, now } = this.needs;
    const artifactPath = artifactPathOf(videoPath);
    // The player of a link goes first, since povOf is asked about the import and not about the
    // recording.
    const povSteamId = player ?? (await this.needs.povOf(job));
    const written = await updateJsonLocked<Sidecar>(sidecarPathOf(videoPath), (sidecar) => {
      // A missing sidecar isn't made up here; null leads to the permanent error below.
      if (!sidecar) return null;
      // The events of such a match were made from a demo and not seen live, so comparing them with
      // the demo would prove nothing. The timeline is built anew instead.
      if (sidecar.demoOnly && !sidecar.povRender && sidecar.demo?.sync) {
        const rebuilt = rebuildDemoOnly(sidecar, summary, povSteamId);
        // The rebuilt demo supplies the clock and the player, while the rest of the snapshot comes
        // from this job and this artifact.
        return { ...rebuilt, demo: snapshotOf(job, summary, rebuilt.demo!, { artifactPath, now: now() }) };
      }
      const { events: sidecarEvents, videoCuts } = sidecar;
      const seen = { sidecarEvents, videoCuts, sidecarPovSteamId: povSteamId };
      const { snapshot, syncFailReason } = buildDemoSnapshot({ job, summary, artifactPath, now: now(), ...seen });
      // A demo without a clock is still tied to the match, so this is a warning and not a failure.
      if (syncFailReason) log.warn(`DemoPipeline: sync unavailable for ${basename(videoPath)}: ${syncFailReason}`);
      const kind = { povRender: sidecar.povRender !== undefined, audioOnly: sidecar.audioOnly };
      // The score is checked for the player that the sync settled on, who need not be the one that
      // was asked for.
      const metadata = sidecar.metadata && this.repairScore(sidecar.metadata, summary, snapshot.povSteamId);
      return { ...sidecar, metadata, demo: carrySync(sidecar.demo, snapshot, kind) };
    });
    if (!written) throw new DemoJobError('permanent', `sidecar missing for ${basename(videoPath)}`);
  }

  private repairScore(metadata: MatchMetadata, summary: ArtifactSummary, player: string | undefined): MatchMetadata {
    // No score means nothing to correct, and the metadata stays the same object. Otherwise only
    // the fields of the score are replaced.
    const score = scoreByDemo(metadata, summary, player);
    if (!score) return metadata;
    this.needs.log.info(`Demo score repair: ${metadata.mapName}: ${scoreChange(metadata, score)}`);
    return { ...metadata, ...score };
  }
}
