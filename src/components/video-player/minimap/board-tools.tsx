import { PathIcon } from '@phosphor-icons/react';
import { radarCalibrationOf } from '../../../shared/maps/radar-calibration.ts';
import { Choice } from '../../kit/choice.tsx';
import { Slider } from '../../kit/slider.tsx';
import { ToolRow } from '../../kit/tool-row.tsx';
import type { BoardViewState } from './board-view-state.ts';

type BoardToolsProps = {
  view: BoardViewState;
  level: number;
  mapName: string | undefined;
  onChange(changes: Partial<BoardViewState>): void;
};

const floors = [
  { value: '0', label: 'Upper' },
  { value: '1', label: 'Lower' },
];

/** What the full board shows, over its upper right corner. */
export function BoardTools({ view, level, mapName, onChange }: BoardToolsProps) {
  const hasFloors = (mapName ? radarCalibrationOf(mapName)?.levels.length : 1) === 2;
  return (
    <div data-nodrag className="absolute top-2 right-3 flex w-44 flex-col gap-1">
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
    </div>
  );
}
