import { useEffect, useEffectEvent } from 'react';
import { followFocus, hideRingOfClicked, isLayerOpen, isTextEntry, pressesFocusedControl } from './key-target.ts';
import { keybindsStore } from './keybinds-store.ts';
import type { ActionId } from './shortcuts.ts';

type Options = {
  enabled?: boolean;
  /** Act again and again while the key is held. */
  repeats?: boolean;
};

/** Runs the action's handler when its chord is pressed anywhere in the window, except where the key means something else. */
export function useShortcut(id: ActionId, run: (event: KeyboardEvent) => void, options: Options = {}) {
  const { enabled = true, repeats = false } = options;
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || !keybindsStore.matches(event, id)) return;
    if (isTextEntry(event.target) || pressesFocusedControl(event) || isLayerOpen()) return;
    event.preventDefault();
    hideRingOfClicked(event);
    if (repeats || !event.repeat) run(event);
  });
  useEffect(() => {
    if (!enabled) return undefined;
    followFocus();
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [enabled]);
}
