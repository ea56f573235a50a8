import { filmOf } from './match-maker/film.ts';
import { playMatch } from './match-maker/play-match.ts';
import type { PlayedMatch } from './match-maker/played-match.ts';
import { menuPostOf, postsOf } from './match-maker/to-posts.ts';
import type { PretendPc } from './pretend-pc.ts';
import { startRecording } from './recording.ts';

/** Three rounds in 100 seconds, with a triple, four in a row, and a clutch that is nearly won. */
export const shortMatch = () => playMatch({ map: 'de_mirage', seed: 24, rounds: 3, quick: true });

/** Longer than a chunk of the recording. */
const secondsBefore = 6;

/** Plays a match in real time while Steam films it, until the player is back in the menu and has closed the game. */
export async function playFilmed(pc: PretendPc, played: PlayedMatch) {
  const recording = await startRecording(pc.recordingRoot, { film: filmOf(played, secondsBefore) });
  const posts = postsOf(played, { startMs: (await recording.firstFrameMs()) + secondsBefore * 1000 });
  await pc.play({ posts: [...posts, menuPostOf(played, posts.at(-1)!.atMs + 2000)] });
  await recording.stop();
  await pc.game.close();
}
