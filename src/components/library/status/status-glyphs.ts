/*
 * Holds the latest word on bakes, uploads to Leetify and uploads to YouTube, and boils down what
 * is known about a match to one glyph. The setters store what they are given and tell the
 * listeners, while demo and shrink jobs are passed in with each call. For a glyph, the match's end
 * time leads to a FACEIT match and that to its upload, then currentGlyph picks by priority.
 * Results go through steady, so callers can compare them by identity.
 */
import type { DemoJobState } from '../../../shared/records/demo-job.ts';
import type { ConvertTo2DStatus } from '../../../shared/records/video-jobs.ts';
import { type DemoState, demoStateOf } from './demo-state.ts';

type ShrinkJob = ConvertTo2DStatus['jobs'][number];

/** A match whose map control is being computed. */
export type BakeJob = { videoPath: string; state: string; /** 0 to 1. */ progress: number };
export type BakeStatus = { jobs: readonly BakeJob[] };

/** A FACEIT demo on its way to Leetify. */
export type DemoUpload = {
  matchId: string;
  status: string;
  leetifyMatchId?: string;
  error?: string;
  intervention?: string;
  cleared?: boolean;
};
/**
 * What uploadFor answers. A status of none with a matchId means that the FACEIT match is known but
 * has no upload; without a matchId no match fits the time.
 */
type FoundUpload = Omit<DemoUpload, 'matchId' | 'cleared'> & { matchId?: string };

export type StatusGlyph =
  | { kind: 'none' }
  | { kind: 'demo-failed' | 'demo-attention' | 'demo-unavailable'; detail: string }
  | { kind: 'upload'; state: 'failed' | 'uploading'; detail: string }
  | { kind: 'convert'; phase: ShrinkJob['phase']; progress: number; detail: string }
  | { kind: 'demo-active'; progress: number; detail: string }
  | { kind: 'bake'; state: string; progress: number; detail: string }
  | { kind: 'demo-waiting'; detail: string; pendingDemo: boolean; clickable: boolean }
  | { kind: 'demo-queued'; detail: string; cs2: boolean };

/** A match and its record at FACEIT end together, give or take this. */
const sameMatchMs = 5 * 60_000;

/** A row is drawn again for every fiftieth of progress, not for every message. Unnudged, 0.58 falls under its own. */
const inFiftieths = <Job extends { progress: number }>(job: Job): Job => ({
  ...job,
  progress: Math.floor(job.progress * 50 + 1e-9) / 50,
});

const percent = (part: number) => `${Math.round(part * 100)}%`;

function shrinkText({ phase, progress, paced }: ShrinkJob) {
  if (phase === 'queued') return 'Shrinking to 2D after the matches ahead of it';
  if (phase === 'waiting') return 'Shrinking to 2D once other disk work finishes, which waits while CS2 is open';
  const slowed = paced ? ', slowed while CS2 is open so Steam keeps recording' : '';
  return `Shrinking to 2D, ${percent(progress)}${slowed}`;
}

const bakeText = ({ state, progress }: BakeJob) =>
  state === 'queued'
    ? 'Map control comes after the matches ahead of it'
    : `Working out map control, ${percent(progress)}`;

/** The one thing worth saying about a match: trouble first, then what is being done, then what waits. */
function currentGlyph(
  demo: DemoState,
  upload: FoundUpload | undefined,
  shrink: ShrinkJob | undefined,
  bake: BakeJob | undefined,
): StatusGlyph {
  const { status, detail, progress, pendingDemo, waitingForCs2Exit } = demo;
  if (status === 'failed') return { kind: 'demo-failed', detail };
  if (status === 'intervention') return { kind: 'demo-attention', detail };
  // Only a failed upload counts this early. One that is still uploading has to wait for the check
  // further down, behind shrinks, demos at work and running bakes.
  if (upload?.status === 'failed') {
    const reason = upload.error ?? 'Open the hover card to try again.';
    return { kind: 'upload', state: 'failed', detail: `Couldn't send the demo to Leetify. ${reason}` };
  }
  if (shrink) return { kind: 'convert', phase: shrink.phase, progress: shrink.progress, detail: shrinkText(shrink) };
  if (status === 'active') return { kind: 'demo-active', progress, detail };
  const bakeGlyph =
    bake && ({ kind: 'bake', state: bake.state, progress: bake.progress, detail: bakeText(bake) } as const);
  // A bake has two ranks: at work it comes before uploads and waiting demos, queued it comes after
  // them. So the glyph is built once and returned from two places.
  if (bakeGlyph && bake.state !== 'queued') return bakeGlyph;
  if (upload?.status === 'uploading')
    return { kind: 'upload', state: 'uploading', detail: 'Sending the demo to Leetify' };
  // While the demo waits for CS2 to close, clickable is false and StatusMark draws no button.
  if (status === 'waiting-retry') return { kind: 'demo-waiting', detail, pendingDemo, clickable: !waitingForCs2Exit };
  if (status === 'queued') return { kind: 'demo-queued', detail, cs2: waitingForCs2Exit };
  if (bakeGlyph) return bakeGlyph;
  return status === 'unavailable' ? { kind: 'demo-unavailable', detail } : { kind: 'none' };
}

type Remembered<Value> = Map<string, { signature: string; value: Value }>;

/** The same object as last time while nothing has changed, so that screens needn't draw again. */
function steady<Value>(known: Remembered<Value>, path: string, value: Value): Value {
  // The JSON text does for a deep comparison, because the values kept here are flat objects of
  // strings, numbers and booleans, built with their keys in a fixed order.
  const signature = JSON.stringify(value);
  const last = known.get(path);
  if (last?.signature === signature) return last.value;
  known.set(path, { signature, value });
  return value;
}

/** Gathers the background work around each match into one small sign. */
export class StatusGlyphs {
  private bake: BakeStatus = { jobs: [] };
  private readonly uploads = new Map<string, DemoUpload>();
  private faceitMatches: readonly { matchId: string; endMs: number }[] = [];
  private youtubeUploads: ReadonlySet<string> = new Set();
  private readonly listeners = new Set<() => void>();
  /**
   * Demo states and glyphs are both kept by video path, so they need a map each or they would
   * overwrite one another.
   */
  private readonly demoStates: Remembered<DemoState> = new Map();
  private readonly glyphs: Remembered<StatusGlyph> = new Map();

  /**
   * An arrow function in a field keeps its this, so it can be handed over bare, as useStatusGlyph
   * does. The function it returns ends the subscription.
   */
  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  /**
   * Replaces the whole list, so a job that the new status leaves out is gone.
   */
  setBake(status: BakeStatus) {
    this.bake = status;
    this.notify();
  }

  setUpload(upload: DemoUpload) {
    if (upload.cleared) this.uploads.delete(upload.matchId);
    else this.uploads.set(upload.matchId, upload);
    this.notify();
  }

  setFaceitMatches(matches: readonly { matchId: string; date: string | number }[] = []) {
    // A date that can't be parsed becomes NaN. No comparison with NaN holds, so uploadFor never
    // finds that match.
    this.faceitMatches = matches.map(({ matchId, date }) => ({ matchId, endMs: new Date(date).getTime() }));
    this.notify();
  }

  setYoutubeUpload(filePath: string, status: string) {
    const isUploading = status === 'uploading' || status === 'queued';
    // Stops when the file is already where the status would put it, as when uploading follows
    // queued, so listeners hear only of real changes.
    if (isUploading === this.youtubeUploads.has(filePath)) return;
    const others = [...this.youtubeUploads].filter((path) => path !== filePath);
    // Makes a new set instead of changing the old one, as the type ReadonlySet asks.
    this.youtubeUploads = new Set(isUploading ? [...others, filePath] : others);
    this.notify();
  }

  readonly isYoutubeUploading = (filePath: string) => this.youtubeUploads.has(filePath);

  /** The upload of the FACEIT match that was played then. */
  uploadFor(matchTimeMs: number): FoundUpload {
    // The window reaches five minutes to either side, both ends included. If two matches fit, the
    // first in the list is taken.
    const match = this.faceitMatches.find(({ endMs }) => Math.abs(endMs - matchTimeMs) <= sameMatchMs);
    if (!match) return { status: 'none' };
    const { matchId } = match;
    const { status, leetifyMatchId, error, intervention } = this.uploads.get(matchId) ?? { status: 'none' };
    return { status, matchId, leetifyMatchId, error, intervention };
  }

  /**
   * demoStateOf builds a new object for a job at each call. steady keeps the reference the same
   * while the content is, which a selector like the one in useStatusGlyph can rely on.
   */
  analysisFor(videoPath: string, jobs: readonly DemoJobState[]): DemoState {
    const state = demoStateOf(jobs.find((job) => job.videoPath === videoPath));
    return steady(this.demoStates, videoPath, state);
  }

  glyphFor(videoPath: string, matchTimeMs: number, demo: DemoState, shrink?: ShrinkJob): StatusGlyph {
    // A time of 0 skips the lookup, as there is nothing to match an upload by.
    const upload = matchTimeMs ? this.uploadFor(matchTimeMs) : undefined;
    const bake = this.bake.jobs.find((job) => job.videoPath === videoPath);
    // Rounding comes before the texts and the signature are made, so 0.513 gives the same glyph as
    // 0.5, down to the percentage in its words.
    const glyph = currentGlyph(inFiftieths(demo), upload, shrink && inFiftieths(shrink), bake && inFiftieths(bake));
    return steady(this.glyphs, videoPath, glyph);
  }

  private notify() {
    for (const listener of this.listeners) listener();
  }
}
