/*
 * Shows one pending import with its name, its stage and, while it is being worked on, its
 * progress. The job is looked up by path on each status change, and the row also copes with having
 * none.
 */
import { WarningCircleIcon } from '@phosphor-icons/react';
import type { DemoJobStage } from '../../../shared/records/demo-job.ts';
import { mapDisplayName } from '../../../shared/maps/map-names.ts';
import { Glyph } from '../../kit/glyph.tsx';
import { ProgressBar } from '../../kit/progress.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import { useDemoJobs } from '../status/jobs.ts';

const stages: Record<DemoJobStage, string> = {
  resolve: 'Finding demo',
  download: 'Downloading demo',
  parse: 'Reading demo',
  enrich: 'Building 2D replay',
};

/** A map that was seen once stays: the row must not fall back to the file's name. */
const knownMaps = new Map<string, string>();

/**
 * Cuts the folders and the ending: `/x/game_2d_1.mkv` becomes `game`.
 */
const fileName = (path: string) => path.replace(/^.*[\\/]/, '').replace(/_2d(_\d+)?\.mkv$/, '');

/** A demo on its way to becoming a match. */
export function PendingRow({ path }: { path: string }) {
  const job = useDemoJobs.useSelect((status) => status?.jobs.find(({ videoPath }) => videoPath === path));
  // Stored while the job is there, as the name is still needed after it has gone.
  if (job?.mapName) knownMaps.set(path, mapDisplayName(job.mapName));
  const file = fileName(path);
  const label = knownMaps.get(path) ?? file;
  const isWorking = job?.state === 'active';
  // A row can outlast its job while its match isn't listed yet, hence "Finishing".
  const words = !job ? 'Finishing' : isWorking ? stages[job.stage] : job.state === 'failed' ? 'Failed' : 'Waiting';
  // 0.424 becomes 42. A progress of 0 is still shown, since only undefined hides it.
  const percent = isWorking && job.progress !== undefined ? Math.round(job.progress * 100) : undefined;
  // Names the file even where the row shows the map, so two imports of one map sound different.
  const spoken = `Importing ${file}, ${words.toLowerCase()}${percent === undefined ? '' : `, ${percent}%`}`;
  return (
    <div
      role="group"
      aria-label={spoken}
      {...tipAttribute(file, job?.state === 'failed' ? job.error : undefined)}
      className="flex min-w-0 flex-1 items-center gap-2 text-muted-foreground"
    >
      <span className="min-w-0 flex-1 truncate">{label}</span>
      {job?.state === 'failed' && <Glyph icon={WarningCircleIcon} size={12} className="text-bad-ink" />}
      <span className="text-micro">{words}</span>
      {percent !== undefined && (
        <>
          <span className="font-stretch-semi-condensed">{percent}%</span>
          <ProgressBar label={label} part={percent / 100} className="absolute right-3 bottom-0 left-7.5" />
        </>
      )}
    </div>
  );
}
