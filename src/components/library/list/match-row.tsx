/*
 * Draws a match's row in two lines: name, buttons, status and score above, time, protection and
 * the course of the rounds below. The buttons act through triage, where keeping runs at once and
 * deleting is put as a question first. Which row is pointed at or has the cursor comes from
 * rowSession and listView, so each row asks these stores about its own id.
 */
import { CheckIcon, TrashIcon } from '@phosphor-icons/react';
import { useStore } from 'zustand';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { RowButton, RowButtons } from '../../kit/tree/row-buttons.tsx';
import { When } from '../../kit/when.tsx';
import { warmUpMatch } from '../../video-player/playback/start-place.ts';
import { useSetting } from '../../settings/settings.ts';
import { isNewMatch, matchTime } from '../match-facts.ts';
import { StatusMark } from '../status/status-mark.tsx';
import type { MatchNode } from '../tree/display-tree.ts';
import { triage } from '../triage/match-triage.ts';
import { LeadLine } from './lead-line.tsx';
import { listView } from './list-view.ts';
import { ProtectedMark } from './protected-mark.tsx';
import { RowName } from './row-name.tsx';
import { RowScore } from './row-score.tsx';
import { rowSession } from './row-session.ts';
import { renameMatch } from './tree-actions.ts';

/** Built only where they show: in thousands of rows they would be half of the work. */
function TriageButtons({ id, video }: { id: string; video: LibraryVideo }) {
  // The selector answers true or false, so a pointer that goes from one row to the next draws only
  // those two again. Selecting the pointed id itself would draw every row.
  const isPointed = useStore(rowSession, ({ pointed }) => pointed === id);
  const isCursor = listView.useIsCursor(id);
  // The span keeps its width while it is empty, so the name doesn't shift when the buttons come.
  // Its height of 6 less a margin of 1 above and below fits the line's height of 4.
  return (
    <span className="-my-1 flex h-6 w-12 shrink-0 justify-end">
      {(isPointed || isCursor) && (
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
      )}
    </span>
  );
}

export function MatchRow({ node }: { node: MatchNode }) {
  const { id, text, data: video } = node;
  // Protection goes by the file's path, not by the row's id.
  const isProtected = useSetting('protectedVideos')?.includes(video.path);
  return (
    // Pressing takes a tenth of a second: the match's file is open by the time the click is done.
    <div className="min-w-0 flex-1" onPointerDown={() => warmUpMatch(video.path)}>
      <div className="flex h-4 items-center gap-2">
        <RowName id={id} text={text} onRename={(name) => void renameMatch(video, name)} className="font-semibold" />
        <TriageButtons id={id} video={video} />
        <StatusMark video={video} />
        <RowScore metadata={video.metadata} />
      </div>
      <div className="mt-px flex h-3.75 items-center gap-2 text-micro text-muted-foreground">
        <span className="truncate">
          <When timeMs={matchTime(video)} />
        </span>
        {isProtected && <ProtectedMark />}
        <span className="flex-1" />
        <LeadLine video={video} />
      </div>
    </div>
  );
}
