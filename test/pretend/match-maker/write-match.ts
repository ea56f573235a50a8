// node test/pretend/match-maker/write-match.ts FOLDER [MAP] [SEED] [ROUNDS]: a match with everything that belongs to it.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { PretendMap } from '../maps/map-maker.ts';
import { writeAccount } from './account.ts';
import { type MatchOptions, playMatch } from './play-match.ts';
import type { PlayedMatch } from './played-match.ts';
import { artifactOf } from './to-artifact.ts';
import { type MatchClock, postsOf } from './to-posts.ts';
import { writeRecordingOf } from './to-recording.ts';
import { sidecarOf } from './to-sidecar.ts';
import { snapshotOf } from './to-snapshot.ts';
import { writeVideo } from './to-video.ts';

/**
 * What callers need to go on with: the match itself and the paths of its three large files.
 */
export type WrittenMatch = { played: PlayedMatch; videoPath: string; recordingPath: string; artifactPath: string };

/**
 * Writes `<name>.mkv`, its sidecar, `<name>.demo.json.gz`, `<name>.dem`, the game's posts and an account in
 * plain words. `linked: false` leaves the sidecar without its demo, as right after the match.
 */
export async function writeMatch(
  folder: string,
  options: MatchOptions & { name?: string; clock?: MatchClock; linked?: boolean } = {},
): Promise<WrittenMatch> {
  // The default start is fixed, so the times in the files do not depend on when this runs.
  const { name = 'match', clock = { startMs: Date.UTC(2026, 0, 5, 18) }, linked = true } = options;
  // Played before the folder is made, so a match that fails leaves nothing behind.
  const played = playMatch(options);
  mkdirSync(folder, { recursive: true });
  const path = (ending: string) => join(folder, `${name}.${ending}`);
  const written = { played, videoPath: path('mkv'), recordingPath: path('dem'), artifactPath: path('demo.json.gz') };
  // Takes the bare file name, not the path. Unlinked, `demo` is undefined and JSON drops the key,
  // while the artifact and the `.dem` are written all the same.
  const demo = linked ? snapshotOf(played, clock, `${name}.demo.json.gz`) : undefined;
  writeFileSync(path('json'), JSON.stringify({ ...sidecarOf(played, clock), demo }));
  writeFileSync(path('posts.json'), JSON.stringify(postsOf(played, clock)));
  writeFileSync(path('txt'), writeAccount(played));
  writeFileSync(written.artifactPath, gzipSync(JSON.stringify(artifactOf(played))));
  writeRecordingOf(played, written.recordingPath);
  // Comes last: if the encoding fails, the promise rejects but the other files are already there.
  await writeVideo(played, written.videoPath);
  return written;
}

// Runs when started as a program; importing `writeMatch` does not write anything.
if (import.meta.main) {
  const [folder, map, seed, rounds] = process.argv.slice(2);
  if (!folder) throw new Error('Where to? Name a folder.');
  // Left out arguments stay undefined. A seed of `0` still counts, because the check sees the text
  // and not the number.
  await writeMatch(folder, {
    map: map as PretendMap | undefined,
    seed: seed ? Number(seed) : undefined,
    rounds: rounds ? Number(rounds) : undefined,
  });
}
