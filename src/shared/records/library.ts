import type { DemoSummary } from './demo-snapshot.ts';
import type { LeetifyPlayerStats } from './leetify.ts';
import type { MatchEventOf } from './match-event.ts';
import type { ListedNote } from './note.ts';
import type { PovRenderRecord } from './pov-render.ts';
import type {
  CoachingRecord,
  CompressionRecord,
  MatchMetadata,
  ProMatchRef,
  ReviewProgress,
  RoundCalibration,
} from './sidecar.ts';

/** One match of the library list. */
export type LibraryVideo = {
  /** `metadata.id`, or empty. */
  id: string;
  path: string;
  /** File name. */
  name: string;
  /** Bytes. */
  size: number;
  /** Modification time of the video, wall-clock ms. */
  created: number;
  /** Without any in the sidecar: empty texts, no score, and the video's time. */
  metadata: MatchMetadata;
  roundMarkers: MatchEventOf<'roundStart'>[];
  roundResultMarkers: MatchEventOf<'roundEnd'>[];
  killMarkers: MatchEventOf<'kill'>[];
  deathMarkers: MatchEventOf<'death'>[];
  assistMarkers: MatchEventOf<'assist'>[];
  bombMarkers: MatchEventOf<'bombPlant' | 'bombDefuse' | 'bombExplode'>[];
  multiKillMarkers: MatchEventOf<'multiKill'>[];
  clutchMarkers: MatchEventOf<'clutchStart' | 'clutchWin' | 'clutchLoss'>[];
  equipmentMarkers: { round: number; timestamp: number; playerEquipValue: number }[];
  youtubeVideoId?: string;
  reviewProgress?: ReviewProgress;
  /** Wall-clock ms of the first frame. */
  videoStartTime?: number;
  roundCalibration?: RoundCalibration;
  povPlayerName?: string;
  povPlayerSteamId?: string;
  demo?: DemoSummary;
  audioOnly?: boolean;
  /** Without a picture of any kind: a rendered one counts. */
  demoOnly?: boolean;
  /** `onImport`: the match had no recording before. */
  povRender?: Pick<PovRenderRecord, 'steamId' | 'playerName' | 'renderedAt' | 'segments' | 'fps'> & {
    onImport: boolean;
  };
  proMatch?: ProMatchRef;
  coaching?: Pick<CoachingRecord, 'role' | 'linkId' | 'transferId'>;
  coachStudent?: { linkId: string };
  compression?: CompressionRecord;
  leetifyStats?: LeetifyPlayerStats;
  /** Its record can't be read: all else is what the list last knew of it. */
  isDamaged?: true;
};

/** What the screens mark of a match, a list a kind. */
export type MatchMarkers = Pick<LibraryVideo, Extract<keyof LibraryVideo, `${string}Markers`>>;

export type LibraryClip = {
  /** `clip-<created>`. */
  id: string;
  path: string;
  name: string;
  /** Bytes. */
  size: number;
  /** Wall-clock ms. */
  created: number;
  /** Seconds. */
  duration: number;
  sourceVideoName: string;
  customName?: string;
  youtubeVideoId?: string;
};

/** The notes of one match, for the notebook. */
export type LibraryNotes = {
  videoName: string;
  videoPath: string;
  videoExists: boolean;
  metadata: MatchMetadata | null;
  proMatch?: ProMatchRef;
  notes: ListedNote[];
};

type TreeNode = {
  id: string;
  /** Id of the containing folder; empty at the top. */
  parent: string;
  /** The shown name. */
  text: string;
};

export type VideoTreeFolder = TreeNode & { droppable: true; data: { type: 'folder' } };

/** The id is the match's `metadata.id`, or its path without one. */
export type VideoTreeMatch = TreeNode & {
  droppable: false;
  data: { path: string; youtubeVideoId?: string };
};

/** The order of siblings in the list is the user's own. */
export type VideoTreeNode = VideoTreeFolder | VideoTreeMatch;
