/*
 * Checks how RecordingReader gets through damaged recordings. Both tests write a small recording
 * to the same temporary path, read it back and compare what the handlers were told. The first
 * damages the contents of one tick, the second rewrites tick numbers inside the finished file.
 * Since they share the path, each writes its own recording before it reads.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { breakTick } from '../../../test/pretend/demo-writer/broken-update.ts';
import { RecordingWriter } from '../../../test/pretend/demo-writer/recording-writer.ts';
import { CommandFile } from './command-file.ts';
import { RecordingReader } from './recording-reader.ts';

const folder = mkdtempSync(join(tmpdir(), 'tolvanex-recording-'));
const path = join(folder, 'teams.dem');
afterAll(() => rmSync(folder, { recursive: true }));

const lastTick = 300;

test('after a damaged packet the world is back with the next full one, and events are never lost', () => {
  // With a full packet every 100 ticks, damage at tick 110 is made good at tick 200.
  const writer = new RecordingWriter({ path, mapName: 'de_mirage', people: [], fullPacketTicks: 100 });
  const team = writer.spawn('CCSTeam', 5, { m_iScore: 0 });
  const leaving = writer.spawn('CCSTeam', 6, { m_iScore: 1 });
  for (let tick = 1; tick <= lastTick; tick++) {
    writer.set(team, { m_iScore: tick });
    if (tick === 110) breakTick(writer);
    if (tick === 120) writer.remove(leaving);
    // This falls into the gap. Events do not depend on the entities, so it is heard at 130, while
    // the removal at 120 and the spawn at 150 show only at 200.
    if (tick === 130) writer.event('round_freeze_end', {});
    if (tick === 150) writer.spawn('CCSTeam', 7, { m_iScore: 9 });
    writer.nextTick();
  }
  writer.finish();

  const scores: number[] = [];
  const heard: string[] = [];
  let score = 0;
  // The type is spelled out because the handlers mention the reader inside its own initializer.
  const reader: RecordingReader = new RecordingReader({
    wantedEvents: new Set(['round_freeze_end']),
    event: ({ name }) => heard.push(`${name} at ${reader.tick}`),
    classKnown(cls) {
      if (cls.name !== 'CCSTeam') return undefined;
      score = cls.keep('m_iScore');
      return {
        created: ({ index }) => heard.push(`${index} comes at ${reader.tick}`),
        removed: ({ index }) => heard.push(`${index} goes at ${reader.tick}`),
      };
    },
    tickEnded(tick) {
      scores[tick] = reader.entities.at(5)!.numbers[score]!;
    },
  });
  reader.read(path);

  expect(reader.gaps).toEqual([{ fromTick: 110, toTick: 199, reason: expect.any(String) }]);
  // Tick 199 still has the score of tick 110, the last one read before the world was lost.
  expect([109, 110, 199, 200, 201, lastTick].map((tick) => scores[tick])).toEqual([109, 110, 110, 200, 201, lastTick]);
  expect(heard).toEqual(['5 comes at 1', '6 comes at 1', 'round_freeze_end at 130', '6 goes at 200', '7 comes at 200']);
});

test('a damaged tick neither stretches the match nor takes it back, and a real leap is followed', () => {
  const writer = new RecordingWriter({ path, mapName: 'de_mirage', people: [] });
  for (let tick = 1; tick <= lastTick; tick++) writer.nextTick();
  writer.finish();

  const bytes = readFileSync(path);
  const file = new CommandFile(path);
  // The update takes the position before it reads on, so `at` is where the current command starts.
  for (let at = 0, command = file.next(); command; at = file.position, command = file.next()) {
    const { tick } = command;
    // The number after the command's kind; two bytes hold up to 16383.
    const damaged = { 200: 16_383, 210: 128 }[tick] ?? (tick > 250 ? tick + 10_000 : tick);
    // Writes the number as a varint of two bytes: 16383 becomes 255, 127. Ticks below 128 take a
    // single byte and are left as they are.
    if (tick >= 128) bytes.set([(damaged & 127) | 128, damaged >> 7], at + 1);
  }
  file.close();
  writeFileSync(path, bytes);

  const ticks: number[] = [];
  new RecordingReader({ wantedEvents: new Set(), tickEnded: (tick) => ticks.push(tick) }).read(path);
  expect(ticks.toSorted((a, b) => a - b)).toEqual(ticks);
  // Tick 251 reads as 10251, a leap that nothing confirms yet, so it still counts as 250. The next
  // command says 10252, which follows 10251, and from there the leap is believed up to 10300.
  expect(ticks.slice(-51)).toEqual([249, 250, ...Array.from({ length: 49 }, (_, i) => 10_252 + i)]);
});
