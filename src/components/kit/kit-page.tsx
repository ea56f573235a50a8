import { useEffect, useState } from 'react';
import { type ThemeMode, type ThemePresetId, themePresetIds } from '../../shared/theme/presets.ts';
import { applyThemePreset } from '../theme/apply-theme.ts';
import { Choice } from './choice.tsx';
import { Basics } from './page/basics.tsx';
import { Floating } from './page/floating.tsx';
import { forceStates } from './page/force-states.ts';
import { RowsAndSettings } from './page/rows.tsx';
import { Tooltips } from './tooltips.tsx';

/** Every control in every state, for whoever builds a screen or changes a control. */
export function KitPage() {
  const [preset, setPreset] = useState<ThemePresetId>('fathom');
  const [mode, setMode] = useState<ThemeMode>('dark');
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
      <div className="flex gap-6 px-6 py-5">
        <Choice
          label="Preset"
          value={preset}
          onChange={setPreset}
          options={themePresetIds.map((value) => ({ value, label: value }))}
        />
        <Choice
          label="Mode"
          value={mode}
          onChange={setMode}
          options={[
            { value: 'dark', label: 'Dark' },
            { value: 'light', label: 'Light' },
          ]}
        />
      </div>
      <Tooltips />
    </main>
  );
}
