/*
 * Checks how dots that lie close are grouped, linked over time, glided and spread. Dots have a
 * radius of 5, so two of them touch at a distance of 10, and the factors under test multiply that
 * 10.
 */
import { describe, expect, test } from 'vitest';
import { groupStacks, linkDots, spreadStack } from './dot-stacks.ts';
import type { PlayerDot } from '../layers/player-dots.ts';
import { beginLabelFrame, createTagMemory, glideDots } from './tag-memory.ts';

const dot = (px: number, py = 0, more: Partial<PlayerDot> = {}) =>
  ({ px, py, r: 5, hovered: false, isPov: false, alpha: 1, led: false, carrier: false, ...more }) as PlayerDot;

describe('stacks', () => {
  // Without links given, dots join below 1.6 * 10 = 16. In the chain, 0 and 30 are too far apart
  // but both reach 15, which is why index 2 comes before 1.
  test.each([
    { name: 'dots apart', dots: [dot(0), dot(100)], stacks: [[0], [1]] },
    { name: 'a chain', dots: [dot(0), dot(30), dot(15)], stacks: [[0, 2, 1]] },
    { name: 'the own player leads', dots: [dot(0), dot(10, 0, { isPov: true })], stacks: [[1, 0]] },
    {
      name: 'the pointer, then whoever is in sight, then the bomb',
      dots: [dot(0, 0, { alpha: 0.3 }), dot(5, 0, { carrier: true }), dot(10), dot(15, 0, { hovered: true })],
      stacks: [[3, 1, 2, 0]],
    },
  ])('$name', ({ dots, stacks }) => expect(groupStacks(dots)).toEqual(stacks));

  test('join when near, and part only when clearly apart', () => {
    const memory = createTagMemory();
    // Dots join below 15 and part at 20: 18 is apart at first, still linked after 14, and apart
    // again once 21 has broken the link.
    const linkedAt = (distance: number) => linkDots(memory, ['a', 'b'], [dot(0), dot(distance)], 1.5, 2)(0, 1);
    expect([18, 14, 18, 21, 18].map(linkedAt)).toEqual([false, true, true, false, false]);
  });

  test('glide to another order, but stand there at once after a jump in time', () => {
    const memory = createTagMemory();
    const drawnAt = (tick: number, px: number) => {
      beginLabelFrame(memory, 1, tick, 64);
      const moved = dot(px, 0, { truePx: 0, truePy: 0, pl: { steamId: 'a' } as PlayerDot['pl'] });
      glideDots(memory, [moved]);
      return Math.round(moved.px);
    };
    // The target flips from 10 to -10, and the drawn dot follows over several frames.
    expect([drawnAt(0, 10), drawnAt(1, -10), drawnAt(40, -10), drawnAt(80, -10)]).toEqual([10, 6, -6, -9]);
    expect(drawnAt(1000, 10)).toBe(10);
  });

  test('spread until no dot covers another, as little as needed', () => {
    const dots = [dot(0), dot(0), dot(2, 1), dot(3, -2), dot(-1, 2)];
    spreadStack(dots);
    for (const [i, a] of dots.entries()) {
      // Spreading stops after a fixed number of passes, so slightly less than 10 is accepted.
      for (const b of dots.slice(i + 1)) expect(Math.hypot(a.px - b.px, a.py - b.py)).toBeGreaterThan(8.5);
      expect(Math.hypot(a.px, a.py)).toBeLessThan(15);
    }
    const apart = [dot(0), dot(11)];
    spreadStack(apart);
    expect(apart.map(({ px }) => px)).toEqual([0, 11]);
  });
});
