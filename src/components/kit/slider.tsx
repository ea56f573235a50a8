/*
 * A range input with its formatted value beside it, which tells a value being tried from one that
 * is settled. Each change goes into the draft of `useDraft` and out through `onDraft`; letting go
 * clears the caller's draft and then settles. The same `shown` value feeds the input, the spoken
 * text, the written text and the filled part of the track, so they move together.
 */
import type { CSSProperties } from 'react';
import { cx } from './class-names.ts';
import { useControlName } from './control-name.ts';
import { useDraft } from './draft.ts';
import { tipAttribute } from './tip.ts';

type SliderProps = {
  label?: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  /** How the value is written, beside the slider and aloud. */
  format(value: number): string;
  /** Once, on release, and only for a new value. */
  onCommit(value: number): void;
  /** The value under the thumb while it is held; nothing once it is let go. */
  onDraft?(value: number | undefined): void;
  disabledReason?: string;
  strong?: boolean;
};

/**
 * Both colours of the gradient meet at `--at`, which gives a hard edge: filled before it, empty
 * after.
 */
const track =
  '[&::-webkit-slider-runnable-track]:h-1 [&::-webkit-slider-runnable-track]:rounded-[2px] [&::-webkit-slider-runnable-track]:bg-linear-[90deg,hsl(var(--primary))_var(--at),hsl(var(--input))_var(--at)]';
/**
 * The thumb is 12px high on a 4px track, so it is pulled up by (12 - 4) / 2 = 4px to sit in the
 * middle.
 */
const thumb =
  '[&::-webkit-slider-thumb]:-mt-1 [&::-webkit-slider-thumb]:size-3 [&::-webkit-slider-thumb]:appearance-none [&::-webkit-slider-thumb]:rounded-pill [&::-webkit-slider-thumb]:bg-foreground [&::-webkit-slider-thumb]:ring-2 [&::-webkit-slider-thumb]:ring-card';
const focusedThumb =
  'focus-visible:outline-none focus-visible:[&::-webkit-slider-thumb]:outline-2 focus-visible:[&::-webkit-slider-thumb]:outline-offset-2 focus-visible:[&::-webkit-slider-thumb]:outline-ring';

export function Slider(props: SliderProps) {
  const { label, value, min, max, step = 1, format, onCommit, onDraft, disabledReason, strong } = props;
  const { shown, change, isHeld, settle } = useDraft(value, onCommit);
  const off = Boolean(disabledReason);
  // Several events can end one hold, such as a pointer release and a later blur, and a key release
  // or blur may come with nothing held. `isHeld` stops those from settling.
  const end = () => {
    if (!isHeld()) return;
    onDraft?.(undefined);
    settle();
  };
  // From 0 to 100, a value of 25 gives 0.25; on an input 212px wide `--at` is then 6 + 0.25 * 200
  // = 56px, the middle of the thumb. A range without width gives 0 instead of dividing by zero.
  const part = max > min ? (shown - min) / (max - min) : 0;
  // Room for the longer of the two end texts, so the track keeps its length while the number
  // changes: "0%" and "100%" give 4ch, with 44px as the least.
  const widest = Math.max(format(min).length, format(max).length);
  return (
    <span className="flex min-w-0 flex-1 items-center gap-2">
      <input
        type="range"
        {...useControlName(label)}
        {...tipAttribute(undefined, disabledReason)}
        {...{ min, max, step }}
        value={shown}
        aria-valuetext={format(shown)}
        aria-disabled={off || undefined}
        aria-description={disabledReason}
        onChange={({ target }) => {
          // `aria-disabled` only announces the state and the input still fires changes, so they
          // are dropped here.
          if (off) return;
          change(target.valueAsNumber);
          onDraft?.(target.valueAsNumber);
        }}
        onPointerUp={end}
        onPointerCancel={end}
        onKeyUp={end}
        onBlur={end}
        // The thumb is 12 px wide and stops at the ends of the track.
        style={{ '--at': `calc(6px + ${part} * (100% - 12px))` } as CSSProperties}
        className={cx(
          'h-4 min-w-20 flex-1 appearance-none bg-transparent',
          track,
          thumb,
          focusedThumb,
          off && 'opacity-50',
        )}
      />
      <span
        className={cx(
          'shrink-0 text-right font-stretch-semi-condensed',
          strong && 'font-semibold',
          off && 'text-muted-foreground',
        )}
        style={{ minWidth: `max(44px, ${widest}ch)` }}
      >
        {format(shown)}
      </span>
    </span>
  );
}
