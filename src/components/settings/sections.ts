/*
 * Lists the settings pages, each loading its code by a dynamic import; the ids serve as the last
 * part of the address.
 */
import { screen, type Screen } from '../app/screen.tsx';

type Section = { id: string; label: string; view: Screen };

/** The pages of the settings, in their order. */
export const settingsSections: readonly Section[] = [
  {
    id: 'shortcuts',
    label: 'Shortcuts',
    view: screen(async () => (await import('./shortcuts-section.tsx')).ShortcutsSection),
  },
  { id: 'look', label: 'Look', view: screen(async () => (await import('./look-section.tsx')).LookSection) },
];
