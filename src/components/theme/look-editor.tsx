/*
 * Draws a radio group of preset cards and a dark or light choice below it. It holds no state: the
 * chosen preset and mode come in as props, and a click only calls back, so a card turns chosen
 * once the parent passes the new id down. Each card is drawn in the mode chosen now, so switching
 * the mode recolours them all.
 */
import { type ThemeMode, type ThemePresetId, type ThemePreset, themePresets } from '../../shared/theme/presets.ts';
import { Choice } from '../kit/choice.tsx';
import { cx } from '../kit/class-names.ts';
import { Press } from '../kit/press.tsx';
import { moveInGroup } from '../kit/roving.ts';
import { SettingRow } from '../kit/setting-row.tsx';

/**
 * Keyed by every preset id, so a preset added without a name here fails the type check.
 */
const names: Record<ThemePresetId, string> = {
  default: 'Default',
  'field-glass': 'Field glass',
  admiralty: 'Admiralty',
  fathom: 'Fathom',
};

/** A corner of the window in the preset's own colours. */
function Preview({ preset, mode }: { preset: ThemePreset; mode: ThemeMode }) {
  // These go in as inline styles, not as theme classes, because each card must show its own preset
  // while the page wears another.
  const { background, card, border, primary, you, mutedForeground } = preset[mode];
  return (
    <span aria-hidden className="flex h-16 overflow-hidden rounded-t-sm" style={{ background }}>
      <span className="my-2 ml-2 w-0.5" style={{ background: you }} />
      <span
        className="mt-2 ml-4 flex flex-1 flex-col gap-1.5 border-t border-l p-2"
        style={{ background: card, borderColor: border }}
      >
        <span className="h-1 w-3/4 rounded-[2px]" style={{ background: mutedForeground }} />
        <span className="h-1 w-1/2 rounded-[2px]" style={{ background: mutedForeground, opacity: 0.5 }} />
        <span className="mt-auto h-2.5 w-7 rounded-[2px]" style={{ background: primary }} />
      </span>
    </span>
  );
}

type LookEditorProps = {
  presetId: string;
  mode: ThemeMode;
  onPreset(id: ThemePresetId): void;
  onMode(mode: ThemeMode): void;
};

/** The window's preset and mode. */
export const LookEditor = ({ presetId, mode, onPreset, onMode }: LookEditorProps) => (
  <>
    <div role="radiogroup" aria-label="Colors" onKeyDown={moveInGroup} className="mb-6 grid grid-cols-4 gap-3">
      {themePresets.map((preset) => {
        // Only the chosen card is a tab stop; the others have -1 and are left to the group's key
        // handler. `presetId` therefore has to be the id of a listed preset, or no card is checked
        // and none can be reached with Tab.
        const chosen = preset.id === presetId;
        return (
          <Press
            key={preset.id}
            role="radio"
            aria-checked={chosen}
            tabIndex={chosen ? 0 : -1}
            onClick={() => onPreset(preset.id)}
            className={cx(
              'rounded-sm border text-left transition-colors',
              chosen ? 'border-primary bg-accent' : 'border-border hover:bg-hover',
            )}
          >
            <Preview preset={preset} mode={mode} />
            <span className="block px-2 py-1.5 font-medium">{names[preset.id]}</span>
          </Press>
        );
      })}
    </div>
    <SettingRow name="Mode" description="Whatever lies over a recording stays dark.">
      <Choice
        value={mode}
        onChange={onMode}
        options={[
          { value: 'dark', label: 'Dark' },
          { value: 'light', label: 'Light' },
        ]}
      />
    </SettingRow>
  </>
);
