import type { PlayerDot } from '../layers/player-dots.ts';
import { keyCapacity, type TagMemory } from './tag-memory.ts';

/** Dots that lie so close that they share one tag, by index; the most important one leads. */
export type Stack = number[];
export type Linked = (i: number, j: number) => boolean;

/** In sums of two radii: dots join at the first distance and part at the second. */
const enterFactor = 1.45;
const stayFactor = 1.75;
const defaultFactor = 1.6;

type StackDot = Pick<PlayerDot, 'px' | 'py' | 'r' | 'hovered' | 'isPov' | 'alpha' | 'led' | 'carrier'>;

const distance = (a: StackDot, b: StackDot) => Math.hypot(a.px - b.px, a.py - b.py);

export function groupStacks(dots: readonly StackDot[], linked?: Linked): Stack[] {
  const isLinked = linked ?? ((i, j) => distance(dots[i]!, dots[j]!) < defaultFactor * (dots[i]!.r + dots[j]!.r));
  const rank = ({ hovered, isPov, alpha, led, carrier }: StackDot) => [
    Number(hovered),
    Number(isPov),
    Number(alpha >= 0.5),
    Number(led),
    alpha,
    Number(carrier),
  ];
  const ranks = dots.map(rank);
  const order = [...dots.keys()].sort((i, j) => {
    const at = ranks[i]!.findIndex((value, k) => value !== ranks[j]![k]);
    return at < 0 ? i - j : ranks[j]![at]! - ranks[i]![at]!;
  });
  const isTaken = dots.map(() => false);
  const stacks: Stack[] = [];
  for (const lead of order) {
    if (isTaken[lead]) continue;
    const stack = [lead];
    isTaken[lead] = true;
    for (const member of stack) {
      for (const other of order) {
        if (isTaken[other] || !isLinked(member, other)) continue;
        isTaken[other] = true;
        stack.push(other);
      }
    }
    stacks.push(stack);
  }
  return stacks;
}

/** Links dots for a painting, and remembers it: a stack holds until its dots are clearly apart. */
export function linkDots(
  memory: TagMemory,
  players: readonly string[],
  dots: readonly StackDot[],
  enter = enterFactor,
  stay = stayFactor,
): Linked {
  const { keys, links, spare } = memory;
  const numbers = players.map((player) => {
    let number = keys.get(player);
    if (number === undefined) keys.set(player, (number = keys.size));
    return number;
  });
  const pairKey = (i: number, j: number) =>
    Math.min(numbers[i]!, numbers[j]!) * keyCapacity + Math.max(numbers[i]!, numbers[j]!);
  for (let i = 0; i < dots.length; i++) {
    for (let j = i + 1; j < dots.length; j++) {
      const key = pairKey(i, j);
      const factor = links.has(key) ? stay : enter;
      if (distance(dots[i]!, dots[j]!) < factor * (dots[i]!.r + dots[j]!.r)) spare.add(key);
    }
  }
  links.clear();
  [memory.links, memory.spare] = [spare, links];
  return (i, j) => spare.has(pairKey(i, j));
}

/** In sums of two radii: how far apart the dots of a stack are drawn, so that each number can be read. */
const apart = 1;
const passes = 12;

/** Moves the dots of a stack off each other, each as little as possible. */
export function spreadStack(dots: readonly PlayerDot[]) {
  for (let pass = 0; pass < passes; pass++) {
    let moved = false;
    for (let i = 0; i < dots.length; i++) {
      for (let j = i + 1; j < dots.length; j++) {
        const [a, b] = [dots[i]!, dots[j]!];
        let dx = b.px - a.px;
        let dy = b.py - a.py;
        let length = Math.hypot(dx, dy);
        const missing = apart * (a.r + b.r) - length;
        if (missing <= 0.01) continue;
        if (length < 0.01) {
          // On one spot they have no direction: each pair gets its own.
          const angle = (i * 2 + j) * 2.4;
          [dx, dy, length] = [Math.cos(angle), Math.sin(angle), 1];
        }
        const push = missing / 2 / length;
        a.px -= dx * push;
        a.py -= dy * push;
        b.px += dx * push;
        b.py += dy * push;
        moved = true;
      }
    }
    if (!moved) return;
  }
}
