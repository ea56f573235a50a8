/*
 * Keeps the theme in force in one module variable and paints it on a root element, through a data
 * attribute, a `dark` class and, for presets other than `default`, a style element in the head.
 * Listeners run after all of that, so one that reads `currentTheme` gets the new theme on a page
 * that already shows it.
 */
import type { ThemeMode } from '../../shared/theme/presets.ts';
import { styleTokens } from '../../shared/theme/style-tokens.ts';
import { type ResolvedTheme, resolveTheme } from '../../shared/theme/theme.ts';

const styleId = 'tolvanex-brand-tokens';

let current = resolveTheme();
const listeners = new Set<() => void>();

export const currentTheme = () => current;

export function onThemeChange(listener: () => void) {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** Paints the page. The colours of `default` are those of the shipped style sheet. */
export function applyThemePreset(root: HTMLElement, presetId: string, mode: ThemeMode): ResolvedTheme {
  current = resolveTheme(presetId, mode);
  root.dataset.brandPreset = current.presetId;
  root.classList.toggle('dark', current.mode === 'dark');
  const page = root.ownerDocument;
  // Looked up by id, so a later preset refills the same element instead of adding a second.
  let style = page.getElementById(styleId);
  if (current.presetId === 'default') style?.remove();
  else {
    if (!style) {
      style = page.createElement('style');
      style.id = styleId;
      page.head.append(style);
    }
    style.textContent = styleTokens(current.presetId);
  }
  for (const listener of listeners) listener();
  return current;
}
