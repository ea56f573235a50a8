import type { RecordingClip } from '../recording/recording-clips.ts';
import { planSegments, type SegmentPlan } from './plan-segments.ts';
import { type MatchWindow, roundsOf } from './steam-timelines.ts';

/** Wall-clock seconds. */
export type SavedWindow = { startS: number; endS: number };

export type RecoveryCandidate = { match: MatchWindow; plan: SegmentPlan; coverageFraction: number };

type SkipReason =
  | 'excluded-mode'
  | 'scoreless'
  | 'too-short'
  | 'ended-recently'
  | 'user-deleted'
  | 'already-extracted'
  | 'footage-gone';

export type SkippedWindow = { match: MatchWindow; reason: SkipReason };

export type RecoveryOptions = {
  /** As Steam names them, in lower case. */
  allowedModes: readonly string[];
  minMatchSeconds: number;
  /** The app may still be saving it itself. */
  recentGraceSeconds: number;
  nowMs: number;
  /** What the user doesn't want back. */
  deletedWindows?: readonly SavedWindow[];
  /** From this share on, a window counts as covered. */
  coveredOverlapFraction: number;
  /** Less footage isn't worth a video. */
  minCoverageFraction: number;
};

export const recoveryDefaults = {
  allowedModes: ['competitive', 'premier', 'wingman', 'scrimcomp2v2'],
  minMatchSeconds: 300,
  recentGraceSeconds: 300,
  coveredOverlapFraction: 0.5,
  minCoverageFraction: 0.6,
} satisfies Partial<RecoveryOptions>;

/** Chooses the matches that are in Steam's recording, but not in the library. */
export function pickRecoveryCandidates(
  clips: readonly RecordingClip[],
  windows: readonly MatchWindow[],
  libraryWindows: readonly SavedWindow[],
  options: RecoveryOptions,
): { candidates: RecoveryCandidate[]; skipped: SkippedWindow[] } {
  const candidates: RecoveryCandidate[] = [];
  const skipped: SkippedWindow[] = [];
  for (const match of windows) {
    const reason = whyNotSaved(match, libraryWindows, options);
    const plan = planSegments(clips, match.startEpochS - 10, match.endEpochS + 15);
    const planSeconds = plan.windowEndS - plan.windowStartS;
    const coverageFraction = (planSeconds - plan.missingSeconds) / planSeconds;
    if (reason) skipped.push({ match, reason });
    else if (plan.segments.length === 0 || coverageFraction < options.minCoverageFraction) {
      skipped.push({ match, reason: 'footage-gone' });
    } else candidates.push({ match, plan, coverageFraction });
  }
  return { candidates: candidates.toSorted((a, b) => a.match.startEpochS - b.match.startEpochS), skipped };
}

function whyNotSaved(
  match: MatchWindow,
  libraryWindows: readonly SavedWindow[],
  options: RecoveryOptions,
): SkipReason | undefined {
  const { startEpochS, endEpochS, mode } = match;
  const isCovered = (windows: readonly SavedWindow[]) =>
    overlapFraction(match, windows) >= options.coveredOverlapFraction;
  if (!options.allowedModes.includes(mode)) return 'excluded-mode';
  if (!hasScore(match)) return 'scoreless';
  if (endEpochS - startEpochS < options.minMatchSeconds) return 'too-short';
  if (endEpochS * 1000 > options.nowMs - options.recentGraceSeconds * 1000) return 'ended-recently';
  if (options.deletedWindows && isCovered(options.deletedWindows)) return 'user-deleted';
  return isCovered([...libraryWindows, ...(options.deletedWindows ?? [])]) ? 'already-extracted' : undefined;
}

/** The first round was decided: a second one began, or something names a score. */
function hasScore(match: MatchWindow): boolean {
  const rounds = roundsOf(match);
  if (rounds.some((round) => round > 1)) return true;
  const namesScore = match.events.some(({ entry: { title = '', description = '' } }) =>
    /\b(?!0\s*[-–:]\s*0\b)\d{1,2}\s*[-–:]\s*\d{1,2}\b/.test(`${title} ${description}`),
  );
  // Without rounds Steam noted only the player's own moments.
  return namesScore || (rounds.length === 0 && match.events.length > 0);
}

/** How much of a match lies in any of the windows, which may overlap each other. */
export function overlapFraction(
  { startEpochS, endEpochS }: Pick<MatchWindow, 'startEpochS' | 'endEpochS'>,
  windows: readonly SavedWindow[],
): number {
  let coveredS = 0;
  let reachedS = startEpochS;
  for (const { startS, endS } of windows.toSorted((a, b) => a.startS - b.startS)) {
    const fromS = Math.max(startS, reachedS);
    const toS = Math.min(endS, endEpochS);
    if (toS <= fromS) continue;
    coveredS += toS - fromS;
    reachedS = toS;
  }
  return endEpochS > startEpochS ? coveredS / (endEpochS - startEpochS) : 0;
}
