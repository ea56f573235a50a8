/*
 * Draws the column of tools beside the picture and passes each click on to the view model or the
 * pen, keeping no view state itself. Both models are read as external stores, so a change made by
 * a key or a live session shows here as well. Where the match has a replay, the rail offers the
 * choice of view and the map; where it has none, a button that asks for the demo takes their
 * place. The answer to that request goes through demoPromptOf and demoPromptWords to become the
 * popover's text.
 */
import { CubeIcon, MapTrifoldIcon, PencilSimpleIcon } from '@phosphor-icons/react';
import { useMutation } from '@tanstack/react-query';
import { useSyncExternalStore } from 'react';
import { procedures } from '../../app/rpc/procedures.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { Button } from '../../kit/button.tsx';
import { Choice } from '../../kit/choice.tsx';
import { cx } from '../../kit/class-names.ts';
import { Glyph } from '../../kit/glyph.tsx';
import { Popover } from '../../kit/popover.tsx';
import { Press } from '../../kit/press.tsx';
import { togglePen } from '../pen/pen-on-stage.tsx';
import type { PenModel } from '../pen/pen.ts';
import { demoPromptOf, demoPromptWords } from './demo-request.ts';
import { type ReplayViewModel, viewOf } from './replay-view.ts';

/**
 * Shared by the rail's plain buttons. It leaves the text colour out, because each button adds its
 * own for on and off.
 */
const railButton =
  'flex min-h-11 w-full flex-col items-center justify-center gap-0.75 rounded-sm text-micro/3 font-stretch-semi-condensed transition-colors hover:bg-hover';

/** Asks for the demo that the board needs. */
function DemoButton({ videoPath }: { videoPath: string }) {
  // The mutation holds all the state of the request: its error replaces the prompt's text, and
  // being pending marks the button as busy.
  const request = useMutation(procedures.demo.request.mutationOptions());
  // Stays undefined until an answer is there, which demoPromptWords turns into the words shown
  // before asking. Once the state is 'queued' the button goes away, so the same demo isn't asked
  // for twice from here; after 'server' or 'unavailable' it stays for another try.
  const prompt = request.data && demoPromptOf(request.data);
  const { title, text } = demoPromptWords(prompt);
  return (
    <Popover
      label="2D replay"
      side="left"
      className="w-60 p-3"
      trigger={
        <Press className={`${railButton} text-muted-foreground hover:text-foreground`}>
          <Glyph icon={CubeIcon} />
          Get 2D
        </Press>
      }
    >
      <p className="font-semibold">{title}</p>
      <p className="mt-1 text-muted-foreground">{request.error ? "Couldn't ask for the demo. Try again." : text}</p>
      {prompt?.state !== 'queued' && (
        <Button
          look="primary"
          className="mt-3"
          busy={request.isPending ? 'Looking' : undefined}
          onClick={() => request.mutate({ videoPath })}
        >
          Find the demo
        </Button>
      )}
    </Popover>
  );
}

type ToolsRailProps = {
  videoPath: string;
  replayView: ReplayViewModel;
  pen: PenModel;
  /**
   * Decides between the view controls and the demo button; drawing is offered either way.
   */
  hasReplay: boolean;
  /** Why the recording can't be shown. */
  noPicture?: string;
};

/** What the picture shows, and what lies over it. */
export function ToolsRail({ videoPath, replayView, pen, hasReplay, noPicture }: ToolsRailProps) {
  // Both functions are arrow fields of the model, so they keep their `this` when passed bare. The
  // model must replace its state object on a change and return the same one in between: React
  // compares by identity, and would miss a change made in place.
  const state = useSyncExternalStore(replayView.subscribe, replayView.get);
  // The chords are only shown in the tips. Pressing the first two is handled in useReplayView.
  const toggleChord = useChord('view.toggleReplay');
  const modeChord = useChord('view.toggleMapMode');
  const drawChord = useChord('draw.toggle');
  const isDrawing = useSyncExternalStore(pen.subscribe, pen.isOn);
  const view = viewOf(state);
  // 'pov' alone doesn't tell whether the small map is on. With the board shown as an overlay the
  // view is 'pov' and this is true; with the board off it is 'pov' and false; with a full board
  // the view is '2d' or '3d', and the map button isn't drawn.
  const isMapOn = state.shown && view === 'pov';
  return (
    <aside
      aria-label="Replay tools"
      data-tip-side="left"
      className="flex w-16 flex-col gap-2 border-l border-border bg-card px-1 py-2"
    >
      {hasReplay ? (
        <>
          <Choice
            label="Show"
            direction="column"
            fill
            value={view}
            onChange={(next) => replayView.setReplayView(next)}
            options={[
              { value: 'pov', label: 'POV', disabledReason: noPicture, tip: 'Your recording' },
              { value: '2d', label: '2D', tip: { label: '2D replay', chord: modeChord } },
            ]}
          />
          {view === 'pov' && (
            <Press
              aria-pressed={isMapOn}
              tip={{ label: 'Map over the recording', chord: toggleChord }}
              onClick={() => replayView.toggleOverlay()}
              className={cx(railButton, isMapOn ? 'text-primary' : 'text-muted-foreground hover:text-foreground')}
            >
              <Glyph icon={MapTrifoldIcon} on={isMapOn} />
              Map
            </Press>
          )}
        </>
      ) : (
        // What was asked for one match says nothing about the next.
        <DemoButton key={videoPath} videoPath={videoPath} />
      )}
      <Press
        aria-pressed={isDrawing}
        tip={{ label: 'Draw on what you see', chord: drawChord }}
        onClick={() => togglePen(pen)}
        className={cx(railButton, isDrawing ? 'text-primary' : 'text-muted-foreground hover:text-foreground')}
      >
        <Glyph icon={PencilSimpleIcon} on={isDrawing} />
        Draw
      </Press>
    </aside>
  );
}
