import type { Side } from './basics.ts';

type Timing = {
  /** Wall-clock ms, on the clock of the sidecar's `videoStartTime`. */
  timestamp: number;
  /** From 1; 0 is the knife round. */
  round: number;
  roundTimeSeconds?: number;
  /** Added by a repair, never seen live. Such an event isn't added twice. */
  derived?: true;
};

type Details =
  | { type: 'kill'; playerName: string; weapon: string; isHeadshot: boolean; roundKillCount: number }
  | { type: 'death'; playerName: string }
  | { type: 'assist'; playerName: string; isFlashAssist: boolean }
  | { type: 'multiKill'; playerName: string; killCount: number; weapon: string }
  | { type: 'bombPlant' | 'bombDefuse' | 'bombPickup' | 'bombDrop'; playerName?: string }
  | { type: 'bombExplode' }
  /** `clutchSize` equals `enemiesAlive`, so that every clutch event names its size alike. */
  | { type: 'clutchStart'; playerName: string; enemiesAlive: number; clutchSize: number }
  | { type: 'clutchWin' | 'clutchLoss'; playerName: string; clutchSize: number }
  | { type: 'timeout'; team: Side }
  | { type: 'roundStart'; playerTeam: Side; ctScore: number; tScore: number }
  /** `playerEquipValue` is what the player carries once buying is over. */
  | { type: 'freezetimeEnd'; playerEquipValue?: number }
  | { type: 'roundEnd'; winTeam: Side; winReason?: string; ctScore: number; tScore: number };

export type MatchEvent = Timing & Details;

export type MatchEventType = MatchEvent['type'];

export type MatchEventOf<Type extends MatchEventType> = MatchEvent & { type: Type };
