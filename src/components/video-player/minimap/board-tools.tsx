/*
 * Shows the controls for the full board's settings and keeps no state of its own. Values come in
 * through view, and each control answers with only the fields it changes, so the owner has to
 * merge them and render again before a control shows its new value. The shortcut and the camera
 * button send the same change.
 */
import { CameraIcon, PathIcon, VideoCameraIcon } from '@phosphor-icons/react';
import { radarCalibrationOf } from '../../../shared/maps/radar-calibration.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { IconButton } from '../../kit/button.tsx';
import { Choice } from '../../kit/choice.tsx';
import { Popover } from '../../kit/popover.tsx';
import { Slider } from '../../kit/slider.tsx';
import { ToolRow } from '../../kit/tool-row.tsx';
import type { BoardViewState } from './board-view-model.ts';

type BoardToolsProps = {
  view: BoardViewState;
  mapName: string | undefined;
  /**
   * Gets a partial state: the fields left out are to stay as they are.
   */
  onChange(changes: Partial<BoardViewState>): void;
  onSavePicture(): void;
};

/**
 * The choice works with strings, the state with a number or null. A pin of 1 is shown as '1' and
 * goes back through Number, while 'auto' stands for null. Floor 0 is a real pin, so the test below
 * is for null and not for a falsy value.
 */
const floors = [
  { value: 'auto', label: 'Auto', tip: "The players' floor" },
  { value: '0', label: 'Upper' },
  { value: '1', label: 'Lower' },
];

/** What the full board shows, and how. */
export function BoardTools({ view, mapName, onChange, onSavePicture }: BoardToolsProps) {
  const { showTrails, trailSeconds, autoCamera, levelPin2d } = view;
  const followChord = useChord('board.autoCamera');
  // Turns around the value of the latest render, as the button does.
  useShortcut('board.autoCamera', () => onChange({ autoCamera: !autoCamera }));
  // The choice offers exactly two floors, so it is left out for a map with another number of
  // levels, without a calibration or without a name.
  const hasFloors = mapName !== undefined && radarCalibrationOf(mapName)?.levels.length === 2;
  return (
    <div className="flex items-center gap-1">
      {hasFloors && (
        <div data-board-cover="levelControl">
          <Choice
            label="Floor"
            size="small"
            options={floors}
            value={levelPin2d === null ? 'auto' : String(levelPin2d)}
            onChange={(floor) => onChange({ levelPin2d: floor === 'auto' ? null : Number(floor) })}
          />
        </div>
      )}
      <Popover
        label="Trails"
        side="top"
        align="end"
        className="w-56 p-1.5"
        trigger={<IconButton icon={PathIcon} label="Trails" aria-pressed={showTrails} />}
      >
        <ToolRow icon={PathIcon} label="Trails" on={showTrails} onChange={(on) => onChange({ showTrails: on })} />
        <div className="flex items-center gap-2 py-1 pr-2 pl-8 text-muted-foreground">
          Last
          <Slider
            label="Length of the trails"
            value={trailSeconds}
            min={1}
            max={10}
            format={(seconds) => `${seconds} s`}
            onCommit={(seconds) => onChange({ trailSeconds: seconds })}
            disabledReason={showTrails ? undefined : 'Trails are off'}
          />
        </div>
      </Popover>
      <IconButton
        icon={VideoCameraIcon}
        label="Follow the action"
        chord={followChord}
        aria-pressed={autoCamera}
        onClick={() => onChange({ autoCamera: !autoCamera })}
      />
      <IconButton icon={CameraIcon} label="Save a picture of the board" onClick={onSavePicture} />
    </div>
  );
}
