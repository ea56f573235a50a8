/*
 * Shows the pin button and, once a spot is picked, a form in a popover at the place of the click.
 * PinComment holds the state and the order of a save; the component supplies what that needs from
 * the page: the time, the tick, and a save that takes the picture before it adds the note. The
 * typed words live in unsentTexts under one key for each video, because the form is unmounted
 * while its comment is being saved.
 */
import { MapPinIcon } from '@phosphor-icons/react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { videoSrcOf } from '../../../../shared/media-paths.ts';
import { tickForVideoTime } from '../../../../shared/replay/demo-clock.ts';
import { Button, IconButton } from '../../../kit/button.tsx';
import { Popover } from '../../../kit/popover.tsx';
import type { ReviewProps } from '../../review-parts.ts';
import { useMatchFacts } from '../../use-match-facts.ts';
import { TagTextArea } from '../tag-text-area.tsx';
import { currentVersion } from '../note-tags.ts';
import { takePicture } from '../take-picture.ts';
import { useNoteClock } from '../use-note-clock.ts';
import { unsentTexts } from '../unfinished.ts';
import { notesStore } from '../use-notes.ts';
import { PinComment } from './pin-comment.ts';

const label = 'Pin a comment';

type PinToolProps = ReviewProps & {
  /** Why the map can't be reached. */
  unavailable: string | undefined;
};

/** The button beside the pen, and the comment that it opens on the map. */
export function PinTool(props: PinToolProps) {
  const { pen, video, match, clock, now, unavailable } = props;
  // Kept in state, so that placing and a failed comment survive renders; the pen is read on the
  // first render only.
  const [pin] = useState(() => new PinComment(pen));
  const videoSrc = videoSrcOf(match.path);
  const draft = `${videoSrc}|pin`;
  const { isPlacing, spot, hasFailed = false } = useSyncExternalStore(pin.subscribe, pin.get);
  const labelAt = useNoteClock(props);
  const { rounds } = useMatchFacts(match.path, props.snapshot);
  // Without a dependency list this runs after each render, so a later save uses the current props,
  // rounds and clock instead of those from the first render.
  useEffect(() => {
    const { sync } = clock;
    pin.setPage({
      now,
      // Without a sync there is no tick, and PinComment then takes no spot and leaves the video
      // playing.
      tickAt: (seconds) => (sync ? tickForVideoTime(sync, seconds, 'world', clock) : undefined),
      pause: () => video?.pause(),
      async save(comment) {
        const page = { ...props, rounds, roundAt: (at: number) => labelAt(at).number };
        // The picture has to be finished before the note is added. Where takePicture returns null
        // this is undefined, and spreading it below adds nothing, so the comment is saved all the
        // same.
        const picture = await takePicture(page, comment.timestamp, comment.pin)?.picture;
        let key = '';
        const isSaved = await notesStore.add({
          ...picture,
          ...comment,
          videoSrc,
          source: 'pin',
          onListed: (id) => (key = id),
        });
        // The comment opens again, to be sent again; whoever has left meanwhile finds it in the list.
        if (!isSaved && pin.get().isPlacing) notesStore.giveUp(key);
        else unsentTexts.set(draft, '');
        // On true PinComment clears the drawing and stops placing; on false it opens the form
        // again at the same spot, if placing is still on.
        return isSaved;
      },
      // PinComment waits for two of these: the first callback still runs before the closed popover
      // is painted away, the second after it.
      nextFrame: () => new Promise((resolve) => requestAnimationFrame(resolve)),
    });
  });
  // The pen is put away, or the map is gone.
  useEffect(() => {
    if (unavailable) pin.stop();
  }, [pin, unavailable]);
  // The cleanup is stop itself: it takes the pick handler off the pen, which is handed in from
  // outside and would otherwise go on calling this pin.
  useEffect(() => pin.stop, [pin]);
  return (
    <>
      <IconButton
        size="small"
        icon={MapPinIcon}
        label={label}
        tip={{ label, reason: 'Click a spot on the map to pin a comment there, with your drawing' }}
        disabledReason={unavailable}
        aria-pressed={isPlacing}
        className={isPlacing ? 'text-primary!' : ''}
        onClick={pin.toggle}
      />
      {spot && (
        <Popover
          label={label}
          open
          onOpenChange={(isOpen) => !isOpen && pin.cancel()}
          anchor={{ getBoundingClientRect: () => new DOMRect(spot.clientX, spot.clientY, 0, 0) }}
          className="w-64 p-3"
        >
          <PinForm
            draft={draft}
            hasFailed={hasFailed}
            hasDrawing={pen.getStrokes().length > 0}
            onSave={(text) => void pin.submit(text)}
          />
        </Popover>
      )}
    </>
  );
}

type PinFormProps = { draft: string; hasFailed: boolean; hasDrawing: boolean; onSave(text: string): void };

/** A press beside it closes it; its words are there again at the next spot. */
function PinForm({ draft, hasFailed, hasDrawing, onSave }: PinFormProps) {
  // Read only on mounting, which is when words from a closed form or a failed save come back.
  const [text, setText] = useState(() => unsentTexts.get(draft));
  // A drawing is enough by itself: blank text with one stroke can be sent.
  const isEmpty = !text.trim() && !hasDrawing;
  return (
    <form
      className="grid gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (!isEmpty) onSave(text);
      }}
      onKeyDown={(event) => {
        // Plain Enter stays a new line in the text; only Ctrl or Cmd with it sends.
        if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
        event.preventDefault();
        if (!isEmpty) onSave(text);
      }}
    >
      <TagTextArea
        label="Comment"
        height="h-24"
        autoFocus
        placeholder={hasDrawing ? 'Say something about your drawing' : 'What should you know about this spot?'}
        value={text}
        version={currentVersion}
        onChange={(next) => {
          setText(next);
          // Stored with each change, not on closing, since the form can be unmounted at any
          // moment.
          unsentTexts.set(draft, next);
        }}
      />
      {hasFailed && (
        <p role="alert" className="text-bad-ink">
          Couldn't save this comment. Try again.
        </p>
      )}
      <Button
        submits
        look="primary"
        chord="Ctrl+Enter"
        disabledReason={isEmpty ? 'Write something first' : undefined}
        className="justify-self-end"
      >
        Pin
      </Button>
    </form>
  );
}
