import { useEffect, useRef, useState } from 'react';
import { isLayerOpen } from '../../keys/key-target.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { cx } from '../../kit/class-names.ts';
import { listPin, listPlace, togglePin, useIsOverMatch } from './list-pin.tsx';
import { MatchList } from './match-list.tsx';

const openAfterMs = 120;
const closeAfterMs = 300;
const chosenForMs = 1000;

/** The keyboard is at work in it: the pointer may be anywhere. */
const isTypedIn = (panel: Element | null) => panel?.querySelector('[data-keys], input:focus') !== null;

/** The match list beside home; over an open match it comes from the left edge, unless it is pinned there. */
export function ListPanel() {
  const { isPinned } = listPin.use();
  const [isOut, setIsOut] = useState(false);
  const panel = useRef<HTMLDivElement>(null);
  const timer = useRef(0);
  const isOverMatch = useIsOverMatch();
  const slides = isOverMatch && !isPinned;
  const isHidden = slides && !isOut;
  useShortcut('view.toggleSidebar', togglePin, { enabled: isOverMatch });
  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => listPlace.setState({ isHidden }), [isHidden]);
  // Whoever has chosen a match beside home wants to see all of it, unless a key has more to do in the list.
  useEffect(() => {
    if (!isOverMatch) return;
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => setIsOut(isLayerOpen() || isTypedIn(panel.current)), chosenForMs);
  }, [isOverMatch]);

  const comeOut = () => {
    clearTimeout(timer.current);
    setIsOut(true);
  };
  const settle = (isInside: boolean) => {
    if (isInside && !isHidden) return comeOut();
    clearTimeout(timer.current);
    timer.current = window.setTimeout(
      () => {
        // A menu or dialog of the list needs it behind itself.
        if (!isInside && isLayerOpen()) settle(false);
        else setIsOut(isInside || isTypedIn(panel.current));
      },
      isInside ? openAfterMs : closeAfterMs,
    );
  };
  return (
    <div
      ref={panel}
      onPointerEnter={() => settle(true)}
      onPointerLeave={() => settle(false)}
      onFocus={comeOut}
      onBlur={({ relatedTarget }) => {
        if (!panel.current?.contains(relatedTarget) && !panel.current?.matches(':hover')) settle(false);
      }}
      className={cx('flex shrink-0', slides && 'relative z-20 w-0')}
    >
      {slides && <div className="absolute inset-y-0 left-0 w-2" />}
      <div
        inert={isHidden}
        className={cx(
          'flex transition-[translate,visibility] duration-200',
          slides && 'absolute inset-y-0 left-0 shadow-pop',
          isHidden && 'invisible -translate-x-full',
        )}
      >
        <MatchList />
      </div>
    </div>
  );
}
