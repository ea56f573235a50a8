import { ShortcutEditor } from '../keys/shortcut-editor.tsx';
import { type ActionId, actionIds } from '../keys/shortcuts.ts';
import { SaveProblem } from './save-problem.tsx';
import { saveSettings, useSetting } from './settings.ts';

const none = {};

/** No screen answers these yet: a key that does nothing looks broken. Take an action out with its screen. */
const unanswered = new Set<ActionId>([
  'playback.scoreboard',
  'playback.holdLine',
  'playback.swing',
  'playback.aimLayer',
  'playback.aimLayerPrev',
  'playback.zoomRound',
  'jump.prevMoment',
  'jump.nextMoment',
  'clip.editOrSave',
  'board.compare',
  'utility.cycleScope',
  'view3d.firstPerson',
  'view3d.follow',
  'view3d.cleanView',
]);
const answered = actionIds.filter((id) => !unanswered.has(id));

export const ShortcutsSection = () => (
  <>
    <SaveProblem keys={['keybinds']} />
    <ShortcutEditor
      actions={answered}
      overrides={useSetting('keybinds') ?? none}
      onSave={(keybinds) => void saveSettings({ keybinds })}
    />
  </>
);
