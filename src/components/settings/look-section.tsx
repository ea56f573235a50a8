import { resolveTheme } from '../../shared/theme/theme.ts';
import { LookEditor } from '../theme/look-editor.tsx';
import { SaveProblem } from './save-problem.tsx';
import { saveSettings, useSetting } from './settings.ts';

export function LookSection() {
  // What the page shows, whatever the settings say: a preset may come from another version.
  const { presetId, mode } = resolveTheme(useSetting('themePreset'), useSetting('themeMode'));
  return (
    <>
      <h1 className="mb-3 text-head">Look</h1>
      <SaveProblem keys={['themePreset', 'themeMode']} />
      <LookEditor
        presetId={presetId}
        mode={mode}
        onPreset={(themePreset) => void saveSettings({ themePreset })}
        onMode={(themeMode) => void saveSettings({ themeMode })}
      />
    </>
  );
}
