/*
 * Draws the row of controls under the video and turns clicks into calls on the playback it is
 * given. What is shown comes back through usePlayback and usePlayhead, each with a selector, so a
 * button redraws for its own part of the state and not for every change. The buttons keep no
 * playback state themselves, so a change made by a key shows here as well. Event steps and the
 * skipping of dead time are handed in by the parent.
 */
import {
  ArrowClockwiseIcon,
  ArrowCounterClockwiseIcon,
  CornersOutIcon,
  FastForwardIcon,
  PauseIcon,
  PlayIcon,
  SkipBackIcon,
  SkipForwardIcon,
  SpeakerHighIcon,
  SpeakerSlashIcon,
} from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { formatTime } from '../../../shared/format-time.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { Button, buttonClass, IconButton, ToggleButton } from '../../kit/button.tsx';
import { cx } from '../../kit/class-names.ts';
import { Glyph } from '../../kit/glyph.tsx';
import { MenuChoice } from '../../kit/menu-items.tsx';
import { Menu } from '../../kit/menu.tsx';
import { Popover } from '../../kit/popover.tsx';
import { Press } from '../../kit/press.tsx';
import { Slider } from '../../kit/slider.tsx';
import { type Playback, usePlayback } from './playback.ts';
import { type Playhead, usePlayhead } from './playhead.ts';
import { skipSeconds } from './use-playback-keys.ts';

function PlayPauseButton({ playback, disabledReason }: { playback: Playback; disabledReason?: string }) {
  // Icon and label both follow this one value, so they can't disagree, whoever started or stopped
  // the video.
  const isPlaying = usePlayback(playback, (state) => state.isPlaying);
  return (
    <IconButton
      look="plain"
      icon={isPlaying ? PauseIcon : PlayIcon}
      label={isPlaying ? 'Pause' : 'Play'}
      chord={useChord('playback.playPause')}
      disabledReason={disabledReason}
      onClick={playback.togglePlay}
    />
  );
}

/**
 * onSeek gets the signed number, so one handler such as playback.seekBy serves both directions.
 */
type SeekButtonProps = { seconds: number; onSeek(seconds: number): void; disabledReason?: string };

/** Negative seconds go back. */
function SeekButton({ seconds, onSeek, disabledReason }: SeekButtonProps) {
  // The sign picks icon, words and chord, while the number shown has none: -5 reads "Back 5s" but
  // is still passed on as -5.
  const isBack = seconds < 0;
  const length = Math.abs(seconds);
  // The choice is made inside the argument, so the hook runs on every render, as React requires.
  const chord = useChord(isBack ? 'playback.seekBack' : 'playback.seekForward');
  return (
    <Press
      aria-label={`Seek ${isBack ? 'backward' : 'forward'} ${length} seconds`}
      tip={{ label: `${isBack ? 'Back' : 'Forward'} ${length}s`, chord }}
      disabledReason={disabledReason}
      onClick={() => onSeek(seconds)}
      className={cx(buttonClass('quiet', disabledReason ? 'off' : undefined), 'relative size-7')}
    >
      <Glyph icon={isBack ? ArrowCounterClockwiseIcon : ArrowClockwiseIcon} size={20} />
      <span className="absolute text-micro font-semibold font-stretch-semi-condensed">{length}</span>
    </Press>
  );
}

/**
 * A disabledReason does two jobs: its presence turns the button off, and its text says why.
 */
type EventButtonProps = { direction: 'previous' | 'next'; onStep(): void; disabledReason?: string };

function EventButton({ direction, onStep, disabledReason }: EventButtonProps) {
  const isNext = direction === 'next';
  return (
    <IconButton
      icon={isNext ? SkipForwardIcon : SkipBackIcon}
      label={isNext ? 'Next shown event' : 'Previous shown event'}
      chord={useChord(isNext ? 'jump.nextEvent' : 'jump.prevEvent')}
      disabledReason={disabledReason}
      onClick={onStep}
    />
  );
}

/**
 * The menu works with strings, so 0.5 becomes the value "0.5" with the label "0.5×", and RateMenu
 * turns the choice back with Number. The value has to stay a plain number in text for that to
 * work.
 */
const rates = [0.25, 0.5, 1, 1.5, 2, 4].map((rate) => ({ value: String(rate), label: `${rate}×` }));

function RateMenu({ playback }: { playback: Playback }) {
  // The trigger prints this rate as it is, so one that isn't in the list still shows on the
  // button, with no option matching it in the menu.
  const rate = usePlayback(playback, (state) => state.rate);
  return (
    <Menu
      side="top"
      align="end"
      trigger={
        <Button look="quiet" size="small" tip="Speed" className="min-w-11">
          {rate}×
        </Button>
      }
    >
      <MenuChoice
        label="Speed"
        options={rates}
        value={String(rate)}
        onChange={(value) => playback.setRate(Number(value))}
      />
    </Menu>
  );
}

/**
 * The slider counts in whole percent and the playback from 0 to 1, so 35 is passed on as 0.35.
 * While it is dragged, each draft goes to hearAt; the value it is let go at goes to setVolume. A
 * draft can be undefined, which is skipped, but a draft of 0 must get through, hence the
 * comparison instead of a truth test.
 */
function VolumeButton({ playback }: { playback: Playback }) {
  // Muted counts as 0, so a volume of 0.8 that is muted shows the crossed-out speaker and a slider
  // at 0, though the state still holds 0.8.
  const volume = usePlayback(playback, (state) => (state.muted ? 0 : state.volume));
  return (
    <Popover
      label="Volume"
      side="top"
      align="end"
      className="w-60 p-3"
      trigger={<IconButton size="small" icon={volume > 0 ? SpeakerHighIcon : SpeakerSlashIcon} label="Volume" />}
    >
      <Slider
        label="Volume"
        value={Math.round(volume * 100)}
        min={0}
        max={100}
        format={(value) => `${value}%`}
        onDraft={(value) => value !== undefined && playback.hearAt(value / 100)}
        onCommit={(value) => playback.setVolume(value / 100)}
      />
    </Popover>
  );
}

/**
 * The parent owns everything here; playback and playhead should belong to the same video, since
 * the length is read from one and the time from the other.
 */
type TransportProps = {
  playback: Playback;
  playhead: Playhead;
  /** What the game's clock shows. */
  gameClock: ReactNode;
  /**
   * Gets -1 from the previous button and 1 from the next.
   */
  onEvent(direction: 1 | -1): void;
  /** Why there is no event to go to. */
  noEvents?: string;
  /**
   * isPossible only decides whether the toggle can be used; isOn is shown either way.
   */
  skip: { isOn: boolean; set(on: boolean): void; isPossible: boolean };
};

/** The buttons under the picture. */
export function Transport({ playback, playhead, gameClock, onEvent, noEvents, skip }: TransportProps) {
  const durationSeconds = usePlayback(playback, (state) => state.durationSeconds);
  // formatTime is the selector, so the row redraws when the text changes, not at each of the
  // playhead's reports, which come several times a second. A selector here has to return a plain
  // value: a new object each time would look like a change each time.
  const time = usePlayhead(playhead, formatTime);
  // Also sets the room kept for the running time: a length of five characters reserves 4.5ch, so
  // what stands beside it doesn't shift as digits are added.
  const length = formatTime(durationSeconds);
  return (
    <div className="flex h-10 items-center gap-1 px-3">
      <EventButton direction="previous" onStep={() => onEvent(-1)} disabledReason={noEvents} />
      <SeekButton seconds={-skipSeconds} onSeek={playback.seekBy} />
      <PlayPauseButton playback={playback} />
      <SeekButton seconds={skipSeconds} onSeek={playback.seekBy} />
      <EventButton direction="next" onStep={() => onEvent(1)} disabledReason={noEvents} />
      <span className="ml-2 flex items-baseline gap-2">
        {gameClock}
        <span className="font-stretch-semi-condensed text-muted-foreground">
          <span className="inline-block text-right" style={{ minWidth: `${length.length - 0.5}ch` }}>
            {time}
          </span>{' '}
          / {length}
        </span>
      </span>
      <span className="flex-1" />
      <ToggleButton
        size="small"
        icon={FastForwardIcon}
        on={skip.isOn}
        onChange={skip.set}
        tip={{ reason: 'Goes on with the next round as soon as one is decided' }}
        disabledReason={skip.isPossible ? undefined : "Needs the match's demo"}
      >
        Skip dead time
      </ToggleButton>
      <span className="mx-1 h-4 border-l border-border" />
      <RateMenu playback={playback} />
      <VolumeButton playback={playback} />
      <IconButton size="small" icon={CornersOutIcon} label="Full screen" onClick={toggleFullScreen} />
    </div>
  );
}

/**
 * Asks the document each time instead of remembering, so leaving full screen with Escape can't put
 * the button out of step.
 */
function toggleFullScreen() {
  // Refused where the window isn't allowed to; the button then does nothing, as anywhere on the web.
  const done = document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen();
  // Both calls answer with a promise; without this a refusal would be reported as an unhandled
  // rejection.
  done.catch(() => {});
}
