import { tickForVideoTime } from '../../../shared/replay/demo-clock.ts';
import { samplePlayerAt } from '../../../shared/replay/player-series.ts';
import type { ArtifactRound } from '../../../shared/records/artifact.ts';
import type { NoteSnapshot, PenStroke } from '../../../shared/records/note.ts';
import { windowBridge } from '../../app/rpc/connection.ts';
import { storedFraction } from '../pen/polyline.ts';
import type { ReviewProps } from '../review-parts.ts';
import type { CaptureTarget } from '../stage/capture-target.ts';
import type { Taking } from './composer.ts';
import { capturePicture } from './picture/capture-picture.ts';

type Page = Pick<ReviewProps, 'match' | 'snapshot' | 'clock' | 'captureTarget' | 'replayBoard'> & {
  rounds: readonly ArtifactRound[] | undefined;
  /** As the recording's own events count them. */
  roundAt(seconds: number): number | undefined;
};

/** Takes the picture of a note. The moment and the drawing are kept even where there is no picture. */
export function takePicture(page: Page, seconds: number): Taking | null {
  const target = page.captureTarget();
  if (!target) return null;
  const moment = momentOf(page, target, seconds);
  const drawing = drawingOn(target);
  const { promise: taken, resolve: onTaken } = Promise.withResolvers<void>();
  const picture = capturePicture({ target, grab: windowBridge.grabPicture, onTaken }).then((captured) => ({
    snapshot: captured ? { ...moment, aspect: captured.aspect } : moment,
    image: captured?.image ?? null,
    thumb: captured?.thumb ?? null,
    drawing,
  }));
  return { taken, picture };
}

/** What was drawn on the page, in fractions of the picture that is taken of it. */
export function drawingOn({ rect, sources: { pen } }: CaptureTarget): PenStroke[] {
  if (!pen) return [];
  const { strokes, box } = pen;
  return strokes.map(({ color, points }) => ({
    color,
    points: points.map((value, i) =>
      storedFraction(
        i % 2
          ? (box.top + value * box.height - rect.y) / rect.height
          : (box.left + value * box.width - rect.x) / rect.width,
      ),
    ),
  }));
}

function momentOf(page: Page, { view }: CaptureTarget, seconds: number): NoteSnapshot {
  const { match, snapshot, clock, rounds, roundAt } = page;
  const { sync } = clock;
  const tick = sync ? tickForVideoTime(sync, seconds, 'world', clock) : 0;
  const round = rounds?.find(({ startTick, endTick }) => startTick <= tick && tick <= endTick)?.round;
  const moment = {
    v: 1 as const,
    map: snapshot?.mapName ?? match.metadata.mapName ?? '',
    round: (sync && round) ?? roundAt(seconds) ?? 0,
    tick,
  };
  const shown = view === 'pov' ? undefined : page.replayBoard()?.painted?.round;
  if (!shown) return { ...moment, kind: 'frame' };
  const players = shown.ser.flatMap((series) => {
    const sample = samplePlayerAt(series, tick);
    return sample?.alive ? [{ steamId: series.steamId, x: sample.x, y: sample.y, z: sample.z }] : [];
  });
  return { ...moment, kind: 'positions', players, povSteamId: snapshot?.povSteamId ?? match.povPlayerSteamId };
}
