/*
 * Checks the title built from map, score and time, and the file name used when a score or all
 * metadata is missing.
 */
import { expect, test } from 'vitest';
import type { MatchMetadata } from '../../../../shared/records/sidecar.ts';
import { treeTitle } from './tree-title.ts';

/**
 * Months count from 0, so 8 is September.
 */
const time = new Date(2026, 8, 3, 14, 5).getTime();

test.each<{ metadata: Partial<MatchMetadata> | undefined; expected: string }>([
  {
    metadata: { mapName: 'de_nuke', ctScore: 13, tScore: 9, playerTeam: 'T', timestamp: time },
    expected: 'de_nuke (9-13) - Sep 3, 02:05 PM',
  },
  {
    metadata: { mapName: 'de_nuke', ctScore: 13, tScore: 0, timestamp: 0 },
    expected: 'de_nuke (13-0) - Sep 3, 02:05 PM',
  },
  { metadata: { mapName: 'de_nuke', ctScore: 13 }, expected: 'a.json' },
  { metadata: undefined, expected: 'a.json' },
])('match title $expected', ({ metadata, expected }) => {
  // One `.json` is cut off, leaving `a.json`; `time` also stands in for the timestamp 0.
  expect(treeTitle({ metadata }, 'a.json.json', time, 'en-US')).toBe(expected);
});
