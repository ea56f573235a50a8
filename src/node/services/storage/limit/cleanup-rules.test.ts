/*
 * Plays whole cleanups through on plain data, without touching a file. Each row describes its
 * matches as short texts, which matchesOf turns into records and cleanupOf completes with
 * defaults. cleanUp then carries out whatever nextCleanupStep asks for, feeds the changed state
 * back in until it answers null, and asks blockedReason about what is left. A row thus fixes the
 * full order of steps, not just the first one.
 */
import { expect, test } from 'vitest';
import { blockedReason, type Cleanup, type CleanupStep, nextCleanupStep, type StoredMatch } from './cleanup-rules.ts';

/** `old 4GB protected`: a match by name, size and state, each a day younger than the one before it. */
function matchesOf(...texts: string[]): StoredMatch[] {
  // The place in the list sets the age: the first match is played at 0 ms, the second at
  // 86,400,000. The last one is therefore the newest.
  return texts.map((text, day) => {
    // parseFloat stops at the unit, so 'a 4GB protected' gives path 'a', 4 and one state.
    const [path = '', size = '', ...states] = text.split(' ');
    return {
      path,
      sizeGB: Number.parseFloat(size),
      createdMs: day * 24 * 3_600_000,
      isProtected: states.includes('protected'),
      isInUse: states.includes('in-use'),
      is2D: states.includes('2D'),
    };
  });
}

const demo = (path: string, keptMs: number) => ({ path, sizeGB: 1, keptMs });

/**
 * 100 GB free keeps the drive out of play unless a row lowers it. `rest` is spread last, so it can
 * also replace the matches, as the row with the reversed list does.
 */
const cleanupOf = (matches: StoredMatch[], rest: Partial<Cleanup> = {}): Cleanup => ({
  matches,
  keptDemos: [],
  limitGB: 10,
  freeGB: 100,
  shrinks: true,
  tried: new Map(),
  stuck: new Set(),
  ...rest,
});

/** Does what the rules say until they want no more. */
function cleanUp(cleanup: Cleanup) {
  const steps: string[] = [];
  // Ends only because each step changes the state: a shrunk match turns 2D, and a deleted match or
  // dropped demo leaves its list. `tried` stays as the row gave it.
  for (let step: CleanupStep | null; (step = nextCleanupStep(cleanup));) {
    const { action, path } = step;
    steps.push(`${action} ${path}`);
    // Matches and demos are looked up by path together, so a row must not use one name for both.
    const size = [...cleanup.matches, ...cleanup.keptDemos].find((file) => file.path === path)!.sizeGB;
    // Shrinking 4 GB frees 3.8 and leaves 0.2.
    const freedGB = size * (action === 'shrink' ? 0.95 : 1);
    const matches = cleanup.matches.flatMap((match) => {
      if (match.path !== path) return match;
      return action === 'shrink' ? { ...match, sizeGB: match.sizeGB - freedGB, is2D: true } : [];
    });
    const keptDemos = cleanup.keptDemos.filter((demo) => demo.path !== path);
    // Freed space counts for the drive as well, so a full drive can stop being full halfway
    // through.
    cleanup = { ...cleanup, matches, keptDemos, freeGB: cleanup.freeGB + freedGB };
  }
  // Asked of the final state, since the reason depends on what the steps have left.
  return { steps, reason: blockedReason(cleanup) };
}

/**
 * 20 GB against the default limit of 10. Shrinking goes 16.2, 12.4, 8.6 and deleting goes 16, 12,
 * 8, so both take three steps.
 */
const five = ['a 4GB', 'b 4GB', 'c 4GB', 'd 4GB', 'e 4GB'];
test.each<{ name: string; matches: string[]; rest?: Partial<Cleanup>; steps: string[]; reason?: string }>([
  { name: 'a library under its limit is left alone', matches: ['a 4GB', 'b 6GB'], steps: [] },
  { name: 'the oldest lose their picture first', matches: five, steps: ['shrink a', 'shrink b', 'shrink c'] },
  {
    name: 'the order is that of the matches, not of the list',
    matches: five,
    rest: { matches: matchesOf(...five).toReversed() },
    steps: ['shrink a', 'shrink b', 'shrink c'],
  },
  {
    name: 'a protected match is passed over',
    matches: ['a 4GB protected', 'b 4GB', 'c 4GB', 'd 4GB', 'e 4GB'],
    steps: ['shrink b', 'shrink c', 'shrink d'],
  },
  {
    name: 'the newest stays, however large',
    matches: ['a 1GB', 'b 30GB'],
    steps: ['shrink a'],
    reason: 'PROTECTED',
  },
  {
    name: 'the newest with a picture stays too',
    matches: ['a 12GB', 'b 0.1GB 2D'],
    steps: [],
    reason: 'PROTECTED',
  },
  {
    name: 'protected, newest and 2D only: nothing is left to clear',
    matches: ['a 8GB protected', 'b 0.1GB 2D', 'c 8GB'],
    steps: [],
    reason: 'PROTECTED',
  },
  {
    name: 'a match in use waits for the next check',
    matches: ['a 4GB in-use', 'b 4GB', 'c 4GB'],
    steps: ['shrink b'],
  },
  {
    name: 'who wants no 2D matches has them deleted',
    matches: five,
    rest: { shrinks: false },
    steps: ['delete a', 'delete b', 'delete c'],
  },
  {
    name: 'a drive without room for a smaller copy gets some by deleting',
    matches: five,
    rest: { freeGB: 0.1, limitGB: 50 },
    steps: ['delete a', 'shrink b'],
  },
  {
    name: 'an almost full drive is cleared under the limit as well',
    matches: five,
    rest: { freeGB: 2, limitGB: 50 },
    steps: ['shrink a'],
  },
  {
    name: 'others fill the drive',
    matches: ['a 4GB protected', 'b 4GB'],
    rest: { freeGB: 2 },
    steps: [],
    reason: 'DISK_FULL',
  },
  {
    name: 'a locked match is made up for by the next',
    matches: five,
    rest: { tried: new Map([['a', 'EBUSY']]) },
    steps: ['shrink b', 'shrink c', 'shrink d'],
    reason: 'LOCKED',
  },
  {
    name: 'a match that can not be shrunk is never deleted for it',
    matches: ['a 12GB', 'b 1GB'],
    rest: { tried: new Map([['a', null]]) },
    steps: [],
  },
  {
    name: 'kept demos count, but go last, the oldest first',
    matches: ['a 4GB', 'b 4GB'],
    rest: { limitGB: 6.5, keptDemos: [demo('new', 3), demo('old', 1), demo('older', 0)] },
    steps: ['shrink a', 'drop-demo older'],
  },
  {
    name: 'they stay as long as a match may still go',
    matches: ['a 4GB in-use', 'b 4GB'],
    rest: { limitGB: 6, keptDemos: [demo('old', 1)] },
    steps: [],
  },
  {
    name: 'also when it could not be cleared, such as without the video tool',
    matches: ['a 8GB', 'b 4GB'],
    rest: { tried: new Map([['a', null]]), keptDemos: [demo('old', 1)] },
    steps: [],
  },
  {
    name: 'but not for one that will never go, such as a broken video',
    matches: ['a 8GB', 'b 4GB'],
    rest: { tried: new Map([['a', null]]), stuck: new Set(['a']), keptDemos: [demo('old', 1)] },
    steps: ['drop-demo old'],
  },
  { name: 'without a chosen limit only the drive counts', matches: five, rest: { limitGB: Infinity }, steps: [] },
])('$name', ({ matches, rest, steps, reason }) => {
  // toEqual takes an undefined property as a missing one, so a row without `reason` demands that
  // none is given.
  expect(cleanUp(cleanupOf(matchesOf(...matches), rest))).toEqual({ steps, reason });
});
