import { CameraIcon, PathIcon, VideoCameraIcon } from '@phosphor-icons/react';
import { radarCalibrationOf } from '../../../shared/maps/radar-calibration.ts';
import { useChord } from '../../keys/keybinds-store.ts';
import { useShortcut } from '../../keys/use-shortcut.ts';
import { Button } from '../../kit/button.tsx';
import { Choice } from '../../kit/choice.tsx';
import { Slider } from '../../kit/slider.tsx';
import { ToolRow } from '../../kit/tool-row.tsx';
import type { BoardViewState } from './board-view-model.ts';

type BoardToolsProps = {
  view: BoardViewState;
  level: number;
  mapName: string | undefined;
  onChange(changes: Partial<BoardViewState>): void;
  onSavePicture(): void;
};

const floors = [
  { value: '0', label: 'Upper' },
  { value: '1', label: 'Lower' },
];

/** What the full board shows, over its upper right corner. */
export function BoardTools({ view, level, mapName, onChange, onSavePicture }: BoardToolsProps) {
  useShortcut('board.autoCamera', () => onChange({ autoCamera: !view.autoCamera }));
  const hasFloors = (mapName ? radarCalibrationOf(mapName)?.levels.length : 1) === 2;
  return (
    <div data-nodrag className="absolute top-2 right-3 flex w-50 flex-col gap-1">
      <ToolRow
        icon={PathIcon}
        label="Trails"
        on={view.showTrails}
        onChange={(showTrails) => onChange({ showTrails })}
      />
      {view.showTrails && (
        <div className="flex items-center gap-2 pr-2 pl-8 text-muted-foreground">
          Last
          <Slider
            label="Length of the trails"
            value={view.trailSeconds}
            min={1}
            max={10}
            format={(seconds) => `${seconds} s`}
            onCommit={(trailSeconds) => onChange({ trailSeconds })}
          />
        </div>
      )}
      <ToolRow
        icon={VideoCameraIcon}
        label="Follow the action"
        chord={useChord('board.autoCamera')}
        on={view.autoCamera}
        onChange={(autoCamera) => onChange({ autoCamera })}
      />
      {hasFloors && (
        <div data-board-cover="levelControl" className="px-2">
          <Choice
            label="Floor"
            options={floors}
            value={String(level)}
            onChange={(floor) => onChange({ levelPin2d: Number(floor) })}
          />
        </div>
      )}
      <Button look="quiet" icon={CameraIcon} className="self-start" onClick={onSavePicture}>
        Save picture
      </Button>
    </div>
  );
}
