import type { PlayerDot } from '../layers/player-dots.ts';

/** For name tags: below, right, left, hidden. */
export const hiddenSide = 3;

/** Where a tag has been put, and for how long: a tag that jumps about can't be read. */
export type TagHold = {
  side: number;
  /** The side it would rather have, -1 for none. */
  want: number;
  since: number;
  /** Since when its place has been taken, -1 while it is free. */
  blockedSince: number;
  frame: number;
  /** It goes on from where it was drawn. */
  placed: boolean;
  /** How far it stands from its dot. */
  ox: number;
  oy: number;
};

export type TagMemory = {
  round: number;
  tick: number;
  clock: number;
  frame: number;
  /** Seconds since the last painting. */
  elapsed: number;
  /** Pairs of dots that are one stack, and a set to build the next in. */
  links: Set<number>;
  spare: Set<number>;
  holds: Map<string, TagHold>;
  callouts: Map<string, TagHold>;
  lastTagPos: Map<string, { x: number; y: number; frame: number }>;
  /** How far each player's dot is drawn from where the player is. */
  moved: Map<string, { dx: number; dy: number }>;
  keys: Map<string, number>;
};

export const keyCapacity = 1024;
const longestElapsed = 0.1;
const jumpSeconds = 2;
const backSeconds = 0.05;
/** How far, in dot radii, a tag may be from a dot to be taken over by it. */
const reuseRadii = 8;
/** How fast a tag that got another place glides there. */
const settleSeconds = 0.07;

export const createTagMemory = (): TagMemory => ({
  round: -1,
  tick: 0,
  clock: 0,
  frame: 0,
  elapsed: 0,
  links: new Set(),
  spare: new Set(),
  holds: new Map(),
  callouts: new Map(),
  lastTagPos: new Map(),
  moved: new Map(),
  keys: new Map(),
});

/** Once a painting, before any label is placed. After a jump in time all are placed afresh. */
export function beginLabelFrame(
  memory: TagMemory,
  round: number,
  tick: number,
  tickrate: number,
  clock = tick / tickrate,
) {
  const isFirst = memory.frame === 0;
  const jumped =
    round !== memory.round ||
    Math.abs(tick - memory.tick) > jumpSeconds * tickrate ||
    (!isFirst && clock < memory.clock - backSeconds);
  if (jumped) {
    memory.elapsed = 0;
    for (const part of [memory.links, memory.holds, memory.callouts, memory.lastTagPos, memory.moved]) part.clear();
    if (memory.keys.size >= keyCapacity) memory.keys.clear();
  } else {
    memory.elapsed = isFirst ? 0 : Math.min(longestElapsed, Math.max(0, clock - memory.clock));
  }
  for (const part of [memory.callouts, memory.lastTagPos]) {
    for (const [key, { frame }] of part) if (frame < memory.frame) part.delete(key);
  }
  Object.assign(memory, { round, tick, clock, frame: memory.frame + 1 });
}

/** Notes where each dot's tag went in this painting; `blocked` tells which were kept though covered. */
export function updateTagHolds(
  memory: TagMemory,
  keys: readonly string[],
  sides: readonly number[],
  dots: readonly Pick<PlayerDot, 'px' | 'py' | 'r'>[],
  blocked: readonly boolean[],
) {
  const { holds, clock, frame } = memory;
  for (const [i, key] of keys.entries()) {
    const side = sides[i]!;
    const isBlocked = blocked[i] ?? false;
    const hold = holds.get(key);
    if (!hold) {
      const { px, py, r } = dots[i]!;
      const last = memory.lastTagPos.get(key);
      const continues =
        last !== undefined && last.frame === frame - 1 && Math.hypot(last.x - px, last.y - py) <= reuseRadii * r;
      holds.set(key, {
        side,
        want: -1,
        since: clock,
        blockedSince: isBlocked ? clock : -1,
        frame,
        placed: continues,
        ox: continues ? last.x - px : 0,
        oy: continues ? last.y - py : 0,
      });
      continue;
    }
    if (side !== hold.side) [hold.want, hold.blockedSince, hold.since] = [-1, -1, clock];
    else if (!isBlocked) hold.blockedSince = -1;
    else if (hold.blockedSince < 0) hold.blockedSince = clock;
    if (side === hiddenSide) hold.placed = false;
    hold.side = side;
    hold.frame = frame;
  }
  for (const [key, hold] of holds) if (hold.frame !== frame) holds.delete(key);
}

/** Lets dots part and meet smoothly: in a crowd the way in which they lie apart may change at once. */
export function glideDots({ elapsed, moved }: TagMemory, dots: readonly PlayerDot[]) {
  const share = 1 - Math.exp(-elapsed / settleSeconds);
  for (const dot of dots) {
    const wanted = { dx: dot.px - dot.truePx, dy: dot.py - dot.truePy };
    const { dx, dy } = moved.get(dot.pl.steamId) ?? wanted;
    const next = { dx: dx + (wanted.dx - dx) * share, dy: dy + (wanted.dy - dy) * share };
    moved.set(dot.pl.steamId, next);
    [dot.px, dot.py] = [dot.truePx + next.dx, dot.truePy + next.dy];
  }
}

/** Moves a tag's offset from its dot smoothly towards a new one. */
export function settle({ elapsed }: TagMemory, hold: TagHold, ox: number, oy: number) {
  const share = hold.placed ? 1 - Math.exp(-elapsed / settleSeconds) : 1;
  hold.ox += (ox - hold.ox) * share;
  hold.oy += (oy - hold.oy) * share;
  hold.placed = true;
}

export type CalloutHold = { kept: number; holdBlocked: boolean };

/** The place to keep for a label; one that has been covered for `patience` seconds may go elsewhere. */
export function calloutSide(
  { callouts, clock }: TagMemory,
  key: string,
  natural: number,
  patience: number,
): CalloutHold {
  const held = callouts.get(key);
  if (!held) return { kept: natural, holdBlocked: false };
  const isTired = held.blockedSince >= 0 && clock - held.blockedSince > patience;
  return isTired ? { kept: natural, holdBlocked: false } : { kept: held.side, holdBlocked: true };
}

/** Notes where the label went, and answers where to draw it on its way there. */
export function commitCallout(
  memory: TagMemory,
  key: string,
  { index, softBlocked, x, y }: { index: number; softBlocked: boolean; x: number; y: number },
  anchor: { x: number; y: number },
): { x: number; y: number } {
  const { callouts, clock, frame } = memory;
  let hold = callouts.get(key);
  if (!hold) {
    hold = { side: index, want: -1, since: clock, blockedSince: -1, frame, placed: false, ox: 0, oy: 0 };
    callouts.set(key, hold);
  }
  if (!softBlocked) hold.blockedSince = -1;
  else if (hold.blockedSince < 0) hold.blockedSince = clock;
  hold.side = index;
  hold.frame = frame;
  settle(memory, hold, x - anchor.x, y - anchor.y);
  return { x: anchor.x + hold.ox, y: anchor.y + hold.oy };
}
