/*
 * Hands the stored key bindings to an editor and saves what comes back.
 */
import { ShortcutEditor } from '../keys/shortcut-editor.tsx';
import { answeredActionIds } from '../keys/shortcuts.ts';
import { SaveProblem } from './save-problem.tsx';
import { saveSettings, useSetting } from './settings.ts';

/**
 * A shared object, so `overrides` keeps its identity between renders while nothing is stored.
 */
const none = {};

export const ShortcutsSection = () => (
  <>
    <SaveProblem keys={['keybinds']} />
    <ShortcutEditor
      actions={answeredActionIds}
      overrides={useSetting('keybinds') ?? none}
      onSave={(keybinds) => void saveSettings({ keybinds })}
    />
  </>
);
