/*
 * Asks for a match's demo to be read and tells the answer through the triage notice. A demo that
 * has sync goes to update, any other match to convert, and a call that fails ends in a notice as
 * well.
 */
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { client } from '../../app/rpc/procedures.ts';
import { triageStatus } from '../triage/match-triage.ts';

/**
 * Keyed by the outcome of an update. An outcome without an entry here counts as success.
 */
const problems: Record<string, string> = {
  demoGone: "This match's demo doesn't exist anymore, so its replay can't be updated. The replay you have stays.",
  sourceMissing: "Can't reach the demo. Reconnect Steam or Faceit, or add the demo file.",
};

async function update(videoPath: string) {
  const { outcome } = await client.demo.updateReplay.mutate({ videoPath });
  const problem = problems[outcome];
  if (problem) return triageStatus.notify({ tone: 'error', text: problem });
  const text =
    outcome === 'alreadyQueued'
      ? 'Replay update already queued'
      : 'Replay update queued. The current replay stays until the new one is ready.';
  triageStatus.notify({ tone: 'done', text });
}

async function convert(videoPath: string) {
  const answer = await client.demo.requestConversion.mutate({ videoPath });
  if (answer.outcome !== 'queued') {
    // The reason that came with the answer goes first; a missing or empty one falls back to the
    // text about an unreachable demo.
    const text = ('reason' in answer && answer.reason) || problems.sourceMissing!;
    return triageStatus.notify({ tone: 'error', text });
  }
  const text = answer.waitingForCs2Exit ? 'Its 2D replay is made once CS2 is closed' : 'Its 2D replay is on its way';
  triageStatus.notify({ tone: 'done', text });
}

/** Reads the match's demo again, or for the first time. */
export async function requestReplayUpdate({ path, demo }: LibraryVideo) {
  try {
    // Awaited inside the try, since a promise merely returned would reject past the catch.
    await (demo?.hasSync ? update(path) : convert(path));
  } catch (error) {
    console.error('Replay update failed:', error);
    triageStatus.notify({ tone: 'error', text: "Couldn't ask for that replay. Try again." });
  }
}
