import type { LibraryVideo } from '../../../shared/records/library.ts';
import { roundResults } from '../../video-player/timeline/round-entries.ts';

const roundPx = 3;
/** Between the halves. */
const breakPx = 2;
const halfRounds = 12;
const mostLead = 7;
const middle = 7.5;

type Line = { path: string; widthPx: number };
const known = new WeakMap<LibraryVideo, Line | null>();

/** The lead after each round as a line of steps: up for each round won, down for each one lost. */
function leadLine(video: LibraryVideo): Line | null {
  let line = known.get(video);
  if (line === undefined) {
    const results = [...roundResults(video.roundMarkers, video.roundResultMarkers)]
      .filter(([round]) => round > 0)
      .toSorted(([a], [b]) => a - b);
    let lead = 0;
    let x = 0;
    let path = `M0 ${middle}`;
    for (const [round, result] of results) {
      lead += result === 'win' ? 1 : -1;
      x += round === halfRounds ? roundPx + breakPx : roundPx;
      path += `V${middle - Math.max(-mostLead, Math.min(mostLead, lead))}H${x}`;
    }
    line = x > 0 ? { path, widthPx: x } : null;
    known.set(video, line);
  }
  return line;
}

/** How the match went, in the corner of its row. */
export function LeadLine({ video }: { video: LibraryVideo }) {
  const line = leadLine(video);
  if (!line) return null;
  const { path, widthPx } = line;
  return (
    <svg width={widthPx} height={15} aria-hidden className="shrink-0 fill-none [shape-rendering:crispEdges]">
      <path d={`${path}V${middle}z`} className="fill-muted-foreground/28 stroke-input" />
      <path d={path} className="stroke-muted-foreground" />
    </svg>
  );
}
