/*
 * Draws the glyph of a match as a small icon or spinner, with its words as tip and label. Work
 * under way spins; the rest takes its icon from a table. A failed demo, or a waiting one that can
 * be hurried, becomes a button that requests the conversion again, and other glyphs are a plain
 * image.
 */
import { ClockIcon, type Icon, InfoIcon, WarningCircleIcon } from '@phosphor-icons/react';
import type { LibraryVideo } from '../../../shared/records/library.ts';
import { client } from '../../app/rpc/procedures.ts';
import { Glyph, Spinner } from '../../kit/glyph.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import type { StatusGlyph } from './status-glyphs.ts';
import { useStatusGlyph } from './use-status-glyph.ts';

/**
 * Kinds without an entry, convert and bake among them, get a plain clock while they wait. The
 * upload entry is for a failed one, since an upload at work spins.
 */
const still: Partial<Record<StatusGlyph['kind'], [Icon, string]>> = {
  'demo-failed': [WarningCircleIcon, 'text-bad-ink'],
  'demo-attention': [WarningCircleIcon, 'text-warning-ink'],
  'demo-unavailable': [InfoIcon, ''],
  'demo-waiting': [ClockIcon, ''],
  'demo-queued': [ClockIcon, ''],
  upload: [WarningCircleIcon, 'text-bad-ink'],
};

const isAtWork = (glyph: StatusGlyph) =>
  glyph.kind === 'demo-active' ||
  (glyph.kind === 'upload' && glyph.state === 'uploading') ||
  (glyph.kind === 'convert' && glyph.phase === 'converting') ||
  (glyph.kind === 'bake' && glyph.state !== 'queued');

/** What is being done with a match, or what keeps it from being done. */
export function StatusMark({ video }: { video: LibraryVideo }) {
  const glyph = useStatusGlyph(video);
  if (glyph.kind === 'none') return null;
  // Only a demo at work gets its percentage here, as the details of shrinks and bakes already
  // carry theirs.
  const progress = glyph.kind === 'demo-active' && glyph.progress > 0 ? `, ${Math.round(glyph.progress * 100)}%` : '';
  const words = `${glyph.detail}${progress}`;
  const [icon, ink] = still[glyph.kind] ?? [ClockIcon, ''];
  const mark = isAtWork(glyph) ? <Spinner /> : <Glyph icon={icon} size={12} className={ink} />;
  const shared = { ...tipAttribute(words), className: 'flex shrink-0 text-muted-foreground' };
  const retries = glyph.kind === 'demo-failed' || (glyph.kind === 'demo-waiting' && glyph.clickable);
  if (!retries)
    return (
      <span role="img" aria-label={words} {...shared}>
        {mark}
      </span>
    );
  // Nothing waits for the answer; a new state shows through the demo jobs that useStatusGlyph
  // follows.
  const retry = () => void client.demo.requestConversion.mutate({ videoPath: video.path });
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`${words}. Try now`}
      onClick={retry}
      {...shared}
      {...tipAttribute(words, 'A click tries now')}
    >
      {mark}
    </button>
  );
}
