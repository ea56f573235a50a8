import type { Side, Vector } from '../../../src/shared/records/basics.ts';
import type { MadeMap } from '../maps/map-maker.ts';
import type { GrenadeName, ItemName } from './arms.ts';

export const tickrate = 64;

/** Indexes into `players`. */
type Player = number;

export type EndReason = 'bomb_exploded' | 'bomb_defused' | 'ct_win' | 't_win' | 'target_saved';

/** An item on its way through the match; `id` stays with it from hand to hand. */
export type Item = { id: number; name: ItemName };

/** Everything that happens, in the order in which it does. */
export type MatchAction = { tick: number } & (
  | { kind: 'roundStart' | 'live' }
  | { kind: 'roundEnd'; winner: Side; reason: EndReason }
  /** The knife round's winners choose: then all is set back to 0-0. */
  | { kind: 'restart' }
  /** A backup is loaded: the score is what it was. */
  | { kind: 'restore'; score: Record<Side, number> }
  | { kind: 'switchSides' }
  /** Everyone hands in what they carry. */
  | { kind: 'strip' }
  | { kind: 'money'; player: Player; amount: number }
  /** Given by the game when `price` is 0. */
  | { kind: 'get'; player: Player; item: Item; price: number }
  | { kind: 'armor'; player: Player; helmet: boolean; kit: boolean; price: number }
  /** The thing slides to where it stays, one place a tick. */
  | { kind: 'drop'; player: Player; item: Item; path: Vector[] }
  | { kind: 'pickUp'; player: Player; item: Item }
  | { kind: 'hold'; player: Player; item: Item }
  | { kind: 'shot'; player: Player; weapon: ItemName; recoil: number; inaccuracy: number }
  | {
      kind: 'hurt';
      attacker: Player | null;
      victim: Player;
      weapon: string;
      damage: number;
      armorDamage: number;
      /** 1 head, 2 chest, 3 stomach, 6 legs. */
      hitgroup: number;
      healthAfter: number;
      throughSmoke: boolean;
      attackerBlind: boolean;
      /** Who helped, when it kills. */
      assister: Player | null;
      assistedFlash: boolean;
    }
  /** The path has one place a tick; at its end the grenade goes off. */
  | { kind: 'throw'; player: Player; item: Item; grenade: GrenadeName; path: Vector[] }
  | { kind: 'blind'; attacker: Player; victim: Player; seconds: number }
  | { kind: 'plantBegin' | 'plantAbort' | 'planted' | 'defuseAbort' | 'defused' | 'exploded'; player: Player }
  | { kind: 'defuseBegin'; player: Player; kit: boolean }
  /** States: 0 closed, 1 opening, 2 open, 3 closing. */
  | { kind: 'door'; door: number; state: 0 | 1 | 2 | 3; yaw: number }
);

export type ActionOf<Kind extends MatchAction['kind']> = Extract<MatchAction, { kind: Kind }>;

export type PlayedRound = {
  /** 0 is the knife round. */
  round: number;
  startTick: number;
  freezeEndTick: number;
  /** When it was decided. */
  endEventTick: number;
  endTick: number;
  winner: Side;
  reason: EndReason;
  /** What the terrorists were up to. */
  plan: string;
};

/** One player at every tick. */
export type Track = {
  x: Float32Array;
  y: Float32Array;
  z: Float32Array;
  yaw: Float32Array;
  pitch: Float32Array;
  /** Percent. */
  duck: Uint8Array;
  health: Uint8Array;
  armor: Uint8Array;
  money: Uint16Array;
  helmet: Uint8Array;
  kit: Uint8Array;
};

export type MatchPlayer = { name: string; steamId: string; startingSide: Side; knifeSide: Side };

export type PlayedMatch = {
  map: MadeMap;
  seed: number;
  players: MatchPlayer[];
  rounds: PlayedRound[];
  actions: MatchAction[];
  tracks: Track[];
  /** Number of ticks; the first is 0, though recordings begin with 1. */
  ticks: number;
};
