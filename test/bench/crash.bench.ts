// Kills the app at 100 random moments of a match's road: played, saved, its demo dropped, filed, with a note. After
// each the app starts again. What it has said to be saved must be there at the end, and nothing else be left over.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Road, walk } from './crash-road.ts';
import { figure } from './figure.ts';

const kills = 100;
const roadsAtOnce = 4;
/** For the logs of what went wrong. */
const logFolder = join(import.meta.dirname, '../../tmp');
mkdirSync(logFolder, { recursive: true });

/** Names differ from road to road in their numbers. */
const plainName = (file: string) =>
  file.replace(/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/g, 'ID').replace(/\d+/g, '#');

function leftIn({ files }: Road, { files: expected }: Road): string[] {
  const known = expected.map(plainName);
  return files.filter((file) => {
    const at = known.indexOf(plainName(file));
    if (at >= 0) known.splice(at, 1);
    return at < 0;
  });
}

const undisturbed = await walk(0);
const counts = { killed: 0, lost: 0, errors: 0, left: 0 };
async function walkUntil(kills: number) {
  for (let killed = 0; killed < kills;) {
    const road = await walk(kills - killed);
    const left = leftIn(road, undisturbed);
    if (road.seconds < undisturbed.seconds) road.lost.push('a part of the video');
    killed += road.killed;
    counts.killed += road.killed;
    counts.lost += road.lost.length;
    counts.errors += road.errors.length;
    counts.left += left.length;
    if (road.lost.length + road.errors.length + left.length === 0) continue;
    const logFile = join(logFolder, `crash-${counts.killed}.log`);
    writeFileSync(logFile, road.log.join('\n'));
    console.error({ lost: road.lost, errors: road.errors, left, logFile });
  }
}
await Promise.all(Array.from({ length: roadsAtOnce }, () => walkUntil(kills / roadsAtOnce)));
figure({ name: 'times the app was killed', value: counts.killed, unit: 'kills' });
figure({ name: 'reported as saved, and lost', value: counts.lost, unit: 'things' });
figure({ name: 'errors in the log of the next start', value: counts.errors, unit: 'lines' });
figure({ name: 'left over', value: counts.left, unit: 'files' });
process.exit();
