/*
 * Feeds `validateExtract` one small extract that passes, then the same extract with a single fault
 * per case, and expects the matching message. `extract()` builds its lists afresh on each call, so
 * a harmed door or smoke doesn't reach the next case. `rows`, `at` and `fire` are shared between
 * calls, so a case has to replace them rather than write into them.
 */
import { expect, test } from 'vitest';
import { validateExtract } from './read-extract.ts';

const at = { x: 0, y: 0, z: 0 };
const fire = { startTick: 1, endTick: 9, startPosition: at, endPosition: at };
/**
 * One row, for player 0 at tick 0. The same object serves `ticks` and `fightTicks`, so a fault
 * written into it would show up in both.
 */
const rows = Object.fromEntries(
  (
    'tick roster x y z yaw pitch duck alive health isScoped zoomLvl weapon ' +
    'punchPitch punchYaw viewPunchPitch viewPunchYaw flinchPitch flinchYaw'
  )
    .split(' ')
    .map((name) => [name, [0]]),
);

function extract() {
  const sample = { tick: 1, state: 0, locked: false, position: at, angles: at };
  return {
    format: 1,
    players: [{}],
    ticks: rows,
    fightTicks: rows,
    doors: [{ key: 'a', closedPosition: at, closedAngles: at, mins: at, maxs: at, samples: [sample] }],
    props: [{ key: 'b', className: 'c', position: at, createdTicks: [1], removedTicks: [] }],
    droppedItems: [
      {
        dropTick: 1,
        endTick: 9,
        endReason: 'removed',
        className: 'CAK47',
        itemDefIndex: 7,
        wasActiveWeapon: true,
        originalTeam: null,
        clipAmmo: 30,
        reserveAmmo: null,
        samples: [{ tick: 1, position: at }],
      },
    ],
    fireProjectiles: [fire],
    infernos: [{ ...fire, patches: [{ slot: 0, position: at, startTick: 1, endTick: 9 }] }],
    smokes: [{ startTick: 1, endTick: 9, voxelSize: 20, frames: [{ tick: 1, added: [1], removed: [2] }] }],
  };
}
type Extract = ReturnType<typeof extract>;

test('a sound extract passes, with or without props', () => {
  const { props: _props, ...rest } = extract();
  expect(validateExtract(extract())).toEqual(extract());
  // Left out altogether, props come back as an empty list.
  expect(validateExtract(rest).props).toEqual([]);
});

// `toThrow` is satisfied by a message that contains the string. Several faults sit just past a
// limit: door state 4 where 3 is the highest, a sample at tick 10 where the item ends at 9, a
// smoke frame at tick 0 where the smoke starts at 1.
test.each<[error: string, harm: (extract: Extract) => unknown]>([
  ['replay entity extractor door result must be an array', (e) => Object.assign(e, { doors: {} })],
  ['door[1] has an invalid/duplicate key', ({ doors }) => doors.push(doors[0]!)],
  ['door[0].samples[0] has invalid state/tick', ({ doors }) => (doors[0]!.samples[0]!.state = 4)],
  ['prop[0] has an invalid key or class', ({ props }) => (props[0]!.className = '')],
  ['dropped item emitted invalid endReason', ({ droppedItems: [item] }) => (item!.endReason = 'lost')],
  ['dropped item emitted invalid className', ({ droppedItems: [item] }) => (item!.className = '')],
  ['dropped item emitted invalid flags/samples', ({ droppedItems: [item] }) => Object.assign(item!, { samples: 1 })],
  ['dropped item trace has no samples', ({ droppedItems: [item] }) => (item!.samples = [])],
  ['dropped item samples are outside the trace lifetime', ({ droppedItems: [item] }) => (item!.samples[0]!.tick = 10)],
  ['inferno patch extends beyond its entity lifetime', ({ infernos }) => (infernos[0]!.patches[0]!.endTick = 10)],
  ['smokes[0] has invalid voxel size/frames', ({ smokes }) => (smokes[0]!.frames = [])],
  ['smoke frames are outside their trace lifetime', ({ smokes }) => (smokes[0]!.frames[0]!.tick = 0)],
  ['smoke frame cannot add and remove the same voxel', ({ smokes }) => (smokes[0]!.frames[0]!.removed = [1])],
  ['demo extractor ticks row references an unknown player', (e) => (e.players = [])],
  ['demo extractor fightTicks columns differ in length', (e) => (e.fightTicks = { ...rows, duck: [] })],
])('%s', (error, harm) => {
  // With no players left, for example, roster 0 is no longer below the player count of 0, and
  // `ticks` fails before `fightTicks` is looked at.
  const harmed = extract();
  harm(harmed);
  expect(() => validateExtract(harmed)).toThrow(error);
});
