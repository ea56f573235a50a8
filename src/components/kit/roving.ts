import type { KeyboardEvent } from 'react';
import { isReachedByKeyboard } from '../keys/key-target.ts';

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/**
 * Arrow keys inside a group with a single tab stop. Items that are off take the focus, so that their reason can be
 * read, but aren't chosen.
 */
export function moveInGroup(event: KeyboardEvent<HTMLElement>) {
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"], [role="tab"]')];
  const at = items.indexOf(event.target as HTMLElement);
  const step = steps[event.key];
  if (at < 0 || event.ctrlKey || event.altKey || event.metaKey || !isReachedByKeyboard(event.target)) return;
  let next: HTMLElement | undefined;
  if (step) next = items[(at + step + items.length) % items.length];
  else if (event.key === 'Home') next = items[0];
  else if (event.key === 'End') next = items.at(-1);
  if (!next) return;
  event.preventDefault();
  next.focus();
  if (next.ariaDisabled !== 'true') next.click();
}
