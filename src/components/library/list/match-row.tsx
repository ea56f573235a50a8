import { formatDate } from '../../../shared/format-date.ts';
import { matchTime } from '../match-facts.ts';
import type { MatchNode } from '../tree/display-tree.ts';
import { LeadLine } from './lead-line.tsx';
import { MatchScore } from './match-score.tsx';

export function MatchRow({ node }: { node: MatchNode }) {
  const { text, data: video } = node;
  return (
    <div className="min-w-0 flex-1">
      <div className="flex h-4 items-center gap-2">
        <span className="min-w-0 flex-1 truncate font-semibold">{text}</span>
        <MatchScore metadata={video.metadata} />
      </div>
      <div className="mt-px flex h-3.75 items-center gap-2 text-micro text-muted-foreground">
        <span className="min-w-0 flex-1 truncate">{formatDate(matchTime(video))}</span>
        <LeadLine video={video} />
      </div>
    </div>
  );
}
