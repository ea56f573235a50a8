import { fallbackPresetId } from '../../shared/theme/theme.ts';
import { LookEditor } from '../theme/look-editor.tsx';
import { SaveProblem } from './save-problem.tsx';
import { saveSettings, useSetting } from './settings.ts';

export const LookSection = () => (
  <>
    <h1 className="mb-3 text-head">Look</h1>
    <SaveProblem keys={['themePreset', 'themeMode']} />
    <LookEditor
      presetId={useSetting('themePreset') ?? fallbackPresetId}
      mode={useSetting('themeMode') ?? 'dark'}
      onPreset={(themePreset) => void saveSettings({ themePreset })}
      onMode={(themeMode) => void saveSettings({ themeMode })}
    />
  </>
);
