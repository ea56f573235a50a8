import type { Side, Vector } from './basics.ts';
import type { MatchEventType } from './match-event.ts';

export type PenStroke = {
  /** `#` and six hexadecimal digits. */
  color: string;
  /** Flat x, y pairs, in fractions of the picture's width and height. */
  points: number[];
};

/** A comment pinned on the map. */
export type NotePin = {
  /** Fractions of the map picture. */
  x: number;
  y: number;
  tick: number;
  strokes: PenStroke[];
  /** Start and end of each stroke, in ms into the drawing. */
  timing: number[];
};

type SnapshotBasics = {
  v: 1;
  map: string;
  round: number;
  tick: number;
  /** Names of picture files beside the library, never paths. */
  image?: string;
  thumb?: string;
  /** Width by height. */
  aspect?: number;
  /** Callout, added by the main process. */
  place?: string;
};

export type PositionsSnapshot = SnapshotBasics & {
  kind: 'positions';
  players: ({ steamId: string } & Vector)[];
  povSteamId?: string;
};

export type UtilitySnapshot = SnapshotBasics & {
  kind: 'utility';
  grenade: 'smoke' | 'flash' | 'he' | 'molotov' | 'inferno';
  landing: Vector;
  /** Where it was thrown from. */
  origin?: Vector;
  /** Callout of `origin`, added by the main process. */
  throwFrom?: string;
  thrower?: { steamId?: string; name?: string; side?: Side };
  /** The console line that practises the throw. */
  command?: string;
  style?: string;
  strength?: string;
  view?: '2d';
  /** Picture files of the throw in first person; `aim` and `eyesBake` only come with `eyes`. */
  eyes?: string;
  aim?: string;
  /** Key of the 3D map that `eyes` was drawn with. */
  eyesBake?: string;
};

export type FrameSnapshot = SnapshotBasics & { kind: 'frame' };

/** A note's picture and its moment in the replay. */
export type NoteSnapshot = PositionsSnapshot | UtilitySnapshot | FrameSnapshot;

export type NoteReply = {
  id: string;
  content: string;
  /** Wall-clock ms, like all times of notes but `Note.timestamp`. */
  createdAt: number;
  updatedAt?: number;
  deletedAt?: number;
  author?: string;
  authorId?: string;
};

export type Note = {
  /** 2; lower or missing for notes whose tags follow the old rules. */
  v?: number;
  /** Missing on old notes. */
  id?: string;
  videoSrc: string;
  /** Seconds into the video. */
  timestamp: number;
  content: string;
  /** Identifies the note within its video. */
  createdAt: number;
  updatedAt?: number;
  /** A deleted note stays, so that no merge brings it back. */
  deletedAt?: number;
  /** Missing on the user's own notes. */
  author?: string;
  /** Oldest first. */
  replies?: NoteReply[];
  snapshot?: NoteSnapshot;
  /** Over the picture, so only beside a `snapshot`. */
  drawing?: PenStroke[];
  pin?: NotePin;
  /** The review session that the note answers. */
  review?: { id: string; label: string };
};

export type NearbyEvent = {
  type: MatchEventType;
  /** Seconds from the note, to 0.1. */
  offsetSeconds: number;
  playerName?: string;
  weapon?: string;
  isHeadshot?: boolean;
  killCount?: number;
  clutchSize?: number;
};

/** A note as listed: with its pictures' full paths and its round. */
export type ListedNote = Note & {
  id: string;
  snapshotImagePath?: string;
  snapshotThumbPath?: string;
  eyesImagePath?: string;
  aimImagePath?: string;
  round?: number;
  roundScore?: { ct: number; t: number; playerTeam?: Side };
  roundOutcome?: 'win' | 'loss';
  /** Nearest first. */
  nearbyEvents?: NearbyEvent[];
};
