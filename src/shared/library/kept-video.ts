import { Packr } from 'msgpackr';
import type { LibraryVideo, MatchMarkers } from '../records/library.ts';

type MarkerKey = keyof MatchMarkers | 'roundCalibration';
const markerKeys = Object.keys({
  roundMarkers: true,
  roundResultMarkers: true,
  killMarkers: true,
  deathMarkers: true,
  assistMarkers: true,
  bombMarkers: true,
  multiKillMarkers: true,
  clutchMarkers: true,
  equipmentMarkers: true,
  roundCalibration: true,
} satisfies Record<MarkerKey, true>) as MarkerKey[];

type VideoFacts = Omit<LibraryVideo, MarkerKey>;
type VideoMarkers = Pick<LibraryVideo, MarkerKey>;

/** A match as it is kept in a file and sent to the window. */
export type VideoParts = { facts: VideoFacts; /** Packed. */ markers: Uint8Array };

/**
 * A match of the list. Nearly all of it are its markers, and most matches are only listed: they stay packed until
 * somebody reads them, else thousands of matches would take seconds.
 */
export type KeptVideo = LibraryVideo & VideoRecord;

export class VideoRecord {
  declare readonly parts: VideoParts;
  declare private readMarkers?: VideoMarkers;

  constructor(parts: VideoParts) {
    Object.assign(this, parts.facts);
    Object.defineProperties(this, { parts: { value: parts }, readMarkers: { writable: true }, ...markerProperties });
  }

  static markersOf(video: VideoRecord): VideoMarkers {
    return (video.readMarkers ??= packr.unpack(video.parts.markers) as VideoMarkers);
  }
}

const packr = new Packr();

/** Copies of a match have them too: they look like any other property. */
const markerProperties = Object.fromEntries(
  markerKeys.map((key) => [
    key,
    {
      enumerable: true,
      get(this: VideoRecord) {
        return VideoRecord.markersOf(this)[key];
      },
    },
  ]),
);

export const keptVideo = (parts: VideoParts) => new VideoRecord(parts) as KeptVideo;

export function keepVideo(video: LibraryVideo): KeptVideo {
  const isMarker = ([key]: [string, unknown]) => (markerKeys as readonly string[]).includes(key);
  const { true: markers = [], false: facts = [] } = Object.groupBy(Object.entries(video), (entry) =>
    String(isMarker(entry)),
  );
  return keptVideo({
    facts: Object.fromEntries(facts) as VideoFacts,
    markers: packr.pack(Object.fromEntries(markers)),
  });
}
