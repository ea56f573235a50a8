import type { PenStroke } from '../../../shared/records/note.ts';

const path = ({ points }: PenStroke) =>
  // A single point is drawn as a line to itself.
  (points.length === 2 ? [...points, ...points] : points).join(' ');

type StrokesPictureProps = { strokes: readonly PenStroke[] | undefined; widthPx: number };

/** A finished drawing over its picture. */
export function StrokesPicture({ strokes, widthPx }: StrokesPictureProps) {
  if (!strokes?.length) return null;
  return (
    <svg
      aria-hidden
      viewBox="0 0 1 1"
      preserveAspectRatio="none"
      className="pointer-events-none absolute inset-0 size-full"
    >
      {strokes.map((stroke, i) =>
        [0, 1].map((layer) => (
          <polyline
            key={`${i}-${layer}`}
            points={path(stroke)}
            fill="none"
            stroke={layer ? stroke.color : '#0b0e13'}
            strokeOpacity={layer ? 1 : 0.5}
            strokeWidth={layer ? widthPx : widthPx * 1.6}
            strokeLinecap="round"
            strokeLinejoin="round"
            vectorEffect="non-scaling-stroke"
          />
        )),
      )}
    </svg>
  );
}
