import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PretendPc } from '../pretend/pretend-pc.ts';
import { runFfmpeg } from '../pretend/recording.ts';

/** Puts a minute of video into the library as the match `match`, before the app starts. Answers its path. */
export async function addMatch(pc: PretendPc): Promise<string> {
  const library = join(pc.folder, 'My matches #1');
  pc.writeSettings({ onboardingComplete: true, outputPath: library });
  mkdirSync(library);
  const videoPath = join(library, 'match.mkv');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=60', '-f', 'lavfi', '-i', 'sine=d=60', videoPath]);
  const metadata = { id: 'match', mapName: 'de_nuke', ctScore: 13, tScore: 4, timestamp: Date.UTC(2026, 0, 31) };
  writeFileSync(join(library, 'match.json'), JSON.stringify({ schemaVersion: 2, metadata, events: [], notes: [] }));
  return videoPath;
}
