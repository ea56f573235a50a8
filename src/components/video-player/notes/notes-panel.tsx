/*
 * Puts the notes, moments and deaths of one match into tabs, with the composer or its dock below
 * them. The panel holds the chosen tab, the tag filter and the marked row, while the notes come
 * from a store and the text being written from the composer. Saving, opening and editing a row all
 * pass through callbacks made here, which keep tab, video, board and composer in step.
 */
import { XIcon } from '@phosphor-icons/react';
import { Suspense, useCallback, useMemo, useRef, useState } from 'react';
import { videoSrcOf } from '../../../shared/media-paths.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { IconButton } from '../../kit/button.tsx';
import { NoticeLine } from '../../kit/notice-line.tsx';
import { Tabs } from '../../kit/tabs.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import type { NotesPanelProps } from '../review-parts.ts';
import { ComposerDock } from './composer-dock.tsx';
import { ComposerView } from './composer-view.tsx';
import type { Composition } from './composer.ts';
import { deathItems } from './deaths/death-items.ts';
import { DeathsTab } from './deaths/deaths-tab.tsx';
import { MomentKeysHint } from './moments/moment-keys-hint.tsx';
import { useMomentKeys } from './moments/use-moment-keys.ts';
import { noteChanges, type Trouble } from './note-changes.ts';
import type { NoteRow } from './note-rows.ts';
import { NotesTab } from './notes-tab.tsx';
import { panelParts } from './panel-parts.ts';
import { useComposer } from './use-composer.ts';
import { useNoteClock } from './use-note-clock.ts';
import { notesStore, useNotes } from './use-notes.ts';

/** What the user wrote about the match, and what is worth writing about. */
export const NotesPanel = (props: NotesPanelProps) => <Panel key={props.match.path} {...props} />;

/**
 * Mounted anew for each match path, so tab, filter, marked row and trouble start fresh with
 * another match.
 */
function Panel(props: NotesPanelProps) {
  const { match, snapshot, clock, seek, now, pen, replayView } = props;
  const videoSrc = videoSrcOf(match.path);
  const notes = useNotes(videoSrc);
  const labelAt = useNoteClock(props);
  const { composer, composition, drafts } = useComposer(props, labelAt);
  const [tab, setTab] = useState<'notes' | 'moments' | 'deaths'>('notes');
  const [trouble, setTrouble] = useState<Trouble>();
  // Made once by the initializer and kept across renders, so it goes on using the composer of the
  // first render.
  const [changes] = useState(() =>
    // What was being changed of it couldn't be saved any more.
    noteChanges(setTrouble, (note) => composer.discard({ at: note.timestamp, note })),
  );
  const [tag, setTag] = useState<string>();
  const [shownId, setShownId] = useState<string>();
  const moments = useMomentKeys(props, () => setTab('moments'));
  /** Stands there already when the note asked for is the one being written. */
  const field = useRef<HTMLTextAreaElement>(null);
  useShortcut('notes.newNote', () => {
    composer.openNew({ at: now() });
    field.current?.focus();
  });

  // Taken out of the clock so that the memo below depends on the value: a new clock object with
  // the same start time doesn't work out the deaths again.
  const { videoStartTime } = clock;
  const povSteamId = snapshot?.povSteamId ?? match.povPlayerSteamId;
  const deaths = useMemo(
    () =>
      deathItems({
        ...match,
        clock: { videoStartTime, roundCalibration: match.roundCalibration },
        moments: moments.all,
        povSteamId,
      }),
    [match, videoStartTime, moments.all, povSteamId],
  );

  // A changed note answers with what `changes.update` gives. A new one answers true without
  // waiting for the disk, since its row shows a failure and can be retried.
  const save = async ({ note, text, at, picture, touched }: Composition) => {
    // Read before `pen.clear()` below. For a new note that is `touched`, even an empty drawing is
    // handed on: the store prefers it to the drawing of a picture that comes later, so strokes
    // that were wiped don't return.
    const drawing = composer.getDrawing();
    if (note) return changes.update(note, text, drawing);
    // The list shows the rest: the row, and whether it could be stored.
    void notesStore.add({
      ...(picture.status === 'ready' && picture),
      ...(picture.status === 'loading' && { later: picture.later }),
      ...((touched || drawing.length > 0) && { drawing }),
      videoSrc,
      timestamp: at,
      content: text,
      source: 'panel',
      onListed: setShownId,
    });
    pen.clear();
    // The new note may lack the tag that the list is filtered by, and would then be hidden.
    setTag(undefined);
    setTab('notes');
    return true;
  };
  // Without a sync there is no board to switch to, and a pinned note just seeks.
  const hasBoard = clock.sync !== null;
  const open = useCallback(
    ({ id, timestamp, pin }: NoteRow) => {
      // Marks the row, as `onListed` does for a note just added.
      setShownId(id);
      // It is on the board's map.
      if (pin && hasBoard && replayView.view() !== '2d') replayView.setReplayView('2d');
      seek(timestamp);
    },
    [seek, replayView, hasBoard],
  );
  const edit = useCallback(
    (note: NoteRow) => {
      // If the field isn't mounted yet, the ref is null and the focus call does nothing.
      composer.edit(note);
      field.current?.focus();
    },
    [composer],
  );

  // This part may be absent, and then its tab is left out of the list as well.
  const { moments: Moments } = panelParts;
  // `as const` keeps the values as literals, so that they fit the type of `tab`. Notes that
  // haven't arrived yet count as 0.
  const tabs = [
    { value: 'notes', label: 'Notes', count: notes?.length ?? 0 },
    ...(Moments ? [{ value: 'moments', label: 'Moments', count: moments.all.length } as const] : []),
    { value: 'deaths', label: 'Deaths', count: deaths.length },
  ] as const;
  // The composer's key joins the moment and the edited note's creation time, so going from one
  // composition to another mounts a fresh view instead of reusing the old one's state. Trouble
  // shows under whichever tab is open.
  return (
    <div className="flex h-full min-h-0 flex-col">
      <Tabs label="Notes" tabs={tabs} value={tab} onChange={setTab} className="px-3">
        {tab === 'notes' && (
          <NotesTab
            {...props}
            notes={notes}
            tag={tag}
            labelAt={labelAt}
            shownId={shownId}
            changes={changes}
            onOpen={open}
            onEdit={edit}
            onTag={setTag}
          />
        )}
        {tab === 'moments' && Moments && (
          <Suspense>
            <Moments
              {...props}
              openedId={moments.opened?.id}
              fromKeyboard={moments.opened?.fromKeyboard ?? false}
              onOpen={moments.open}
              onListed={moments.setListed}
            />
            <MomentKeysHint />
          </Suspense>
        )}
        {tab === 'deaths' && <DeathsTab {...props} deaths={deaths} labelAt={labelAt} />}
        {trouble && <TroubleLine trouble={trouble} onClose={() => setTrouble(undefined)} />}
        {composition ? (
          <ComposerView
            key={`${composition.at} ${composition.note?.createdAt}`}
            field={field}
            composer={composer}
            composition={composition}
            label={labelAt(composition.at)}
            onSave={save}
          />
        ) : (
          <ComposerDock {...props} composer={composer} drafts={drafts} labelAt={labelAt} />
        )}
      </Tabs>
    </div>
  );
}

/**
 * Shows the readable sentence and leaves the raw error to the tip. The alert role lets screen
 * readers announce it when it appears.
 */
const TroubleLine = ({ trouble, onClose }: { trouble: Trouble; onClose(): void }) => (
  <div
    role="alert"
    className="flex items-center border-t border-border px-3 py-1.5"
    {...tipAttribute({ reason: trouble.raw })}
  >
    <NoticeLine kind="error">{trouble.sentence}</NoticeLine>
    <IconButton icon={XIcon} size="small" label="Close" className="ml-auto" onClick={onClose} />
  </div>
);
