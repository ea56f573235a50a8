import type { MatchMetadata } from '../../../../shared/records/sidecar.ts';

type Titled = { metadata?: Partial<MatchMetadata> };

/** What a match is called in the library's tree: its map, the score with the own side first, and when it ended. */
export function treeTitle({ metadata = {} }: Titled, fileName: string, now = Date.now(), locale?: string): string {
  const { mapName, ctScore, tScore, playerTeam, timestamp } = metadata;
  if (!mapName || ctScore === undefined || tScore === undefined) return fileName.replace(/\.json$/, '');
  const score = playerTeam === 'T' ? `${tScore}-${ctScore}` : `${ctScore}-${tScore}`;
  const date = new Date(timestamp || now).toLocaleString(locale, {
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
  return `${mapName} (${score}) - ${date}`;
}
