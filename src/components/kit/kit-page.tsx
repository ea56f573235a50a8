/*
 * Shows the sample sections on one page, with a look editor that changes the theme they are drawn
 * in. Preset and mode live here: the editor hands back a choice, the state changes, and an effect
 * then applies both to the root element.
 */
import { useEffect, useState } from 'react';
import { type ThemeMode, type ThemePresetId } from '../../shared/theme/presets.ts';
import { applyThemePreset } from '../theme/apply-theme.ts';
import { LookEditor } from '../theme/look-editor.tsx';
import { Basics } from './page/basics.tsx';
import { Floating } from './page/floating.tsx';
import { forceStates } from './page/force-states.ts';
import { Reports } from './page/reports.tsx';
import { RowsAndSettings } from './page/rows.tsx';
import { Tooltips } from './tooltips.tsx';

/** Every control in every state, for whoever builds a screen or changes a control. */
export function KitPage() {
  const [preset, setPreset] = useState<ThemePresetId>('fathom');
  const [mode, setMode] = useState<ThemeMode>('dark');
  // The empty list keeps this to mounting, when the sections below are already in the document. A
  // theme change doesn't run it again.
  useEffect(forceStates, []);
  useEffect(() => {
    applyThemePreset(document.documentElement, preset, mode);
  }, [preset, mode]);
  return (
    <main className="bg-card">
      <h1 className="sr-only">Control kit</h1>
      <Basics />
      <Floating />
      <RowsAndSettings />
      <section aria-label="Look" className="mx-auto w-180 py-6">
        <LookEditor presetId={preset} mode={mode} onPreset={setPreset} onMode={setMode} />
        <Reports />
      </section>
      <Tooltips />
    </main>
  );
}
