import { XIcon } from '@phosphor-icons/react';
import { useCallback, useDeferredValue, useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { formatTime } from '../../../shared/format-time.ts';
import { videoSrcOf } from '../../../shared/media-paths.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { IconButton } from '../../kit/button.tsx';
import { KeyCaps } from '../../kit/key-caps.tsx';
import { NoticeLine } from '../../kit/notice-line.tsx';
import { Bar, Empty, Loading } from '../../kit/page-states.tsx';
import { Press } from '../../kit/press.tsx';
import { Tabs } from '../../kit/tabs.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import type { ReviewProps } from '../review-parts.ts';
import { useMatchFacts } from '../use-match-facts.ts';
import { Composer, type Composition } from './composer.ts';
import { ComposerView } from './composer-view.tsx';
import { noteChanges, type Trouble } from './note-changes.ts';
import { NoteList } from './note-list.tsx';
import type { NoteRow } from './note-rows.ts';
import { tagKeysOf } from './note-tags.ts';
import { drawingOn, takePicture } from './take-picture.ts';
import { useNoteClock, useVideoTime } from './use-note-clock.ts';
import { notesStore, useNotes } from './use-notes.ts';

/** How long a note counts as the one being watched. */
const currentSeconds = 5;
/** A seek lands on the frame before. */
const seekSlackSeconds = 0.1;

/** Notes of the match beside its picture. */
export const NotesPanel = (props: ReviewProps) => <Panel key={props.match.path} {...props} />;

function Panel(props: ReviewProps) {
  const { match, video, now, seek, pen, captureTarget } = props;
  const videoSrc = videoSrcOf(match.path);
  const notes = useNotes(videoSrc);
  const labelAt = useNoteClock(props);
  const { rounds } = useMatchFacts(match.path, props.snapshot);
  const [composer] = useState(() => new Composer({ videoSrc, now }));
  useEffect(() => {
    const page = { ...props, rounds, roundAt: (seconds: number) => labelAt(seconds).number };
    composer.setCamera((at) => takePicture(page, at));
  });
  useEffect(
    () =>
      pen.subscribe(() =>
        composer.adopt(() => {
          const target = captureTarget();
          return target ? drawingOn(target) : [];
        }),
      ),
    [pen, composer, captureTarget],
  );
  const composition = useSyncExternalStore(composer.subscribe, composer.get);
  const draft = useSyncExternalStore(composer.subscribe, composer.getDraft);
  const [trouble, setTrouble] = useState<Trouble>();
  const [changes] = useState(() => noteChanges(setTrouble));
  const [tag, setTag] = useState<string>();
  const [shownId, setShownId] = useState<string>();
  useShortcut('notes.newNote', () => composer.openNew());

  const all = useDeferredValue(notes);
  const shown = useMemo(
    () =>
      all
        ?.filter((note) => tag === undefined || tagKeysOf(note).includes(tag))
        .toSorted((a, b) => a.timestamp - b.timestamp || a.createdAt - b.createdAt),
    [all, tag],
  );
  const currentId = useVideoTime(video, () => {
    const seconds = now();
    return shown?.findLast(
      ({ timestamp }) => timestamp <= seconds + seekSlackSeconds && timestamp > seconds - currentSeconds,
    )?.id;
  });
  const save = async ({ note, text, at, picture, touched }: Composition) => {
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
    setTag(undefined);
    return true;
  };
  const open = useCallback(
    ({ id, timestamp }: NoteRow) => {
      setShownId(id);
      seek(timestamp);
    },
    [seek],
  );
  const edit = useCallback((note: NoteRow) => composer.edit(note), [composer]);

  return (
    <div className="flex h-full min-h-0 flex-col">
      <Tabs
        label="Notes"
        tabs={[{ value: 'notes', label: 'Notes', count: notes?.length ?? 0 }]}
        value="notes"
        onChange={() => {}}
        className="px-3"
      >
        {tag !== undefined && (
          <div className="flex h-8 items-center gap-1 border-b border-border pr-1.5 pl-3">
            <span className="min-w-0 truncate font-medium">#{tag}</span>
            <span className="text-muted-foreground">{shown?.length}</span>
            <IconButton
              icon={XIcon}
              size="small"
              label="Show all notes"
              className="ml-auto"
              onClick={() => setTag(undefined)}
            />
          </div>
        )}
        {shown === undefined ? (
          <div className="flex-1 p-3">
            <Loading label="Loading notes">
              <Bar width={180} height={14} />
            </Loading>
          </div>
        ) : shown.length === 0 ? (
          <div className="flex-1 p-3 text-base">
            <Empty title="No notes yet">Stop at a moment worth remembering, and write down what you see.</Empty>
          </div>
        ) : (
          <NoteList
            notes={shown}
            labelAt={labelAt}
            currentId={currentId}
            shownId={shownId}
            changes={changes}
            onOpen={open}
            onEdit={edit}
            onTag={setTag}
          />
        )}
        {trouble && (
          <div
            role="alert"
            className="flex items-center border-t border-border px-3 py-1.5"
            {...tipAttribute({ reason: trouble.raw })}
          >
            <NoticeLine kind="error">{trouble.sentence}</NoticeLine>
            <IconButton
              icon={XIcon}
              size="small"
              label="Close"
              className="ml-auto"
              onClick={() => setTrouble(undefined)}
            />
          </div>
        )}
        {composition ? (
          <ComposerView composer={composer} composition={composition} label={labelAt(composition.at)} onSave={save} />
        ) : (
          <div className="grid gap-2 border-t border-border p-3">
            {draft && (
              <div className="flex items-start gap-1">
                <Press
                  tip="Pick this note back up"
                  onClick={() => composer.openNew()}
                  className="min-w-0 flex-1 text-left hover:text-foreground"
                >
                  <span className="block text-micro text-muted-foreground">Draft · {formatTime(draft.at)}</span>
                  <span className="line-clamp-2">{draft.text}</span>
                </Press>
                <IconButton icon={XIcon} size="small" label="Discard draft" onClick={() => composer.discardDraft()} />
              </div>
            )}
            <NewNoteButton video={video} now={now} onPress={() => composer.openNew()} />
          </div>
        )}
      </Tabs>
    </div>
  );
}

type NewNoteButtonProps = Pick<ReviewProps, 'video' | 'now'> & { onPress(): void };

/** Looks like the field that it opens. */
function NewNoteButton({ video, now, onPress }: NewNoteButtonProps) {
  const time = useVideoTime(video, () => formatTime(now()));
  return (
    <Press
      onClick={onPress}
      className="flex h-7 items-center justify-between rounded-sm border border-input bg-field px-2 text-muted-foreground transition-colors hover:border-muted-foreground"
    >
      Write a note at {time}
      <KeyCaps chord={useChord('notes.newNote')} />
    </Press>
  );
}
