import { CheckIcon, TrashIcon } from '@phosphor-icons/react';
import { formatDate } from '../../../shared/format-date.ts';
import { RowButton, RowButtons } from '../../kit/tree/row-buttons.tsx';
import { warmUpMatch } from '../../video-player/playback/start-place.ts';
import { isNewMatch, matchTime } from '../match-facts.ts';
import { StatusMark } from '../status/status-mark.tsx';
import type { MatchNode } from '../tree/display-tree.ts';
import { triage } from '../triage/match-triage.ts';
import { LeadLine } from './lead-line.tsx';
import { MatchScore } from './match-score.tsx';
import { RowName } from './row-name.tsx';
import { renameMatch } from './tree-actions.ts';

export function MatchRow({ node }: { node: MatchNode }) {
  const { id, text, data: video } = node;
  return (
    // Pressing takes a tenth of a second: the match's file is open by the time the click is done.
    <div className="min-w-0 flex-1" onPointerDown={() => warmUpMatch(video.path)}>
      <div className="flex h-4 items-center gap-2">
        <RowName id={id} text={text} onRename={(name) => void renameMatch(video, name)} className="font-semibold" />
        <span className="-my-1 flex">
          <RowButtons>
            {isNewMatch(video) && (
              <RowButton icon={CheckIcon} label="Keep" chord="1" onClick={() => void triage.keep([video], 'list')} />
            )}
            <RowButton
              icon={TrashIcon}
              label="Delete"
              chord="2"
              onClick={() => triage.ask({ kind: 'delete', videos: [video], source: 'list' })}
            />
          </RowButtons>
        </span>
        <StatusMark video={video} />
        <MatchScore metadata={video.metadata} />
      </div>
      <div className="mt-px flex h-3.75 items-center gap-2 text-micro text-muted-foreground">
        <span className="min-w-0 flex-1 truncate">{formatDate(matchTime(video))}</span>
        <LeadLine video={video} />
      </div>
    </div>
  );
}
