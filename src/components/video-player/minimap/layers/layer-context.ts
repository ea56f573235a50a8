import type { RadarCalibration } from '../../../../shared/maps/radar-calibration.ts';
import type {
  ArtifactKill,
  ArtifactRoundSlice,
  BombEvent,
  DroppedItem,
  UtilityEffect,
} from '../../../../shared/records/artifact.ts';
import type { Side } from '../../../../shared/records/basics.ts';
import type { BombProgress, BombState } from '../../../../shared/replay/bomb.ts';
import type { PlayerSample, PlayerSeries } from '../../../../shared/replay/player-series.ts';
import type { SideInput } from '../../../../shared/replay/sides.ts';
import type { ThemePalette } from '../../../../shared/theme/palette.ts';
import type { LabelBox } from '../labels/label-placement.ts';
import type { TagMemory } from '../labels/tag-memory.ts';

/** Damage as the board shows it: what one hit took from its victim. */
export type DamageBurst = { tick: number; attackerSteamId: string | null; victimSteamId: string; dmg: number };

/** Colours every player alike, as when rounds are compared. */
export type Tint = { hex: string; rgb: string; alpha: number };

/** The board square inside the canvas, in device pixels. */
export type BoardFrame = { x: number; y: number; side: number };

/** Canvas pixels a radar pixel, and where the radar begins: reading them back from the canvas takes long. */
export type BoardTransform = { scale: number; left: number; top: number };

/**
 * All that a layer draws from, made anew for every painting. Positions and sizes are radar pixels: the
 * context's transform maps them to the canvas.
 */
export type LayerContext = BoardTransform & {
  ctx: CanvasRenderingContext2D;
  canvas: { width: number; height: number };
  palette: ThemePalette;
  cal: RadarCalibration;
  data: ArtifactRoundSlice;
  ser: readonly PlayerSeries[];
  samples: ReadonlyMap<string, PlayerSample>;
  tick: number;
  tickrate: number;
  /** Index of the floor shown. */
  level: number;
  sideInput: SideInput;
  displayPovSteamId: string | undefined;
  fogActive: boolean;
  fogTeams: Record<Side, boolean>;
  playerVisible(steamId: string): boolean;
  /** 1 when all is known about a player. */
  playerIntelAlpha(steamId: string): number;
  dotR: number;
  /** Screen pixels as radar pixels. */
  rpx(pixels: number): number;
  /** World units as radar pixels. */
  worldR(units: number): number;
  /** Less for what lies on another floor. */
  levelAlpha(z: number): number;
  markerScale: number;
  labelScale: number;
  nameFont: number;
  trail?: { seconds: number; strength: number };
  tint?: Tint;
  reducedMotion: boolean;
  /** Runs on while the match does. */
  animationSeconds: number;
  frame?: BoardFrame;
  cssSide: number;
  tagBounds?: LabelBox;
  tagMemory?: TagMemory;
  kills: readonly ArtifactKill[];
  bursts: readonly DamageBurst[];
  utility: readonly UtilityEffect[];
  bombEvents: readonly BombEvent[];
  bombState: BombState;
  bombAction: BombProgress | null;
  droppedItems: readonly DroppedItem[];
};

/** Fog hides the marks of a player too. */
export const showsPlayer = ({ fogActive, playerVisible }: LayerContext, steamId: string | null | undefined) =>
  !fogActive || (steamId != null && playerVisible(steamId));
