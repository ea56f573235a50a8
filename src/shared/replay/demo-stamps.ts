import type { DemoSnapshot, DemoSummary, DemoSync, SyncAnchor } from '../records/demo-snapshot.ts';

const anchorStamp = (anchor: SyncAnchor | undefined) => (anchor ? `${anchor.tick}@${Math.round(anchor.wallMs)}` : '');

/** Changes whenever the sync does. */
export function syncStamp(sync: DemoSync | undefined): string {
  if (!sync) return 'none';
  const { anchors, calibration } = sync;
  const view = calibration?.view;
  return [
    sync.syncVersion,
    sync.roundOffset,
    Math.round(sync.gsiLagMs),
    anchors.length,
    anchorStamp(anchors[0]),
    anchorStamp(anchors.at(-1)),
    sync.synthetic ? 'synthetic' : '',
    calibration ? `${calibration.version}@${calibration.measuredAt}` : '',
    view ? `view${view.version}/${view.spans?.length ?? 0}` : '',
  ].join(':');
}

/** Names the mapping itself. What was measured on top of a sync holds only while this stays the same. */
export const baseSyncStamp = (sync: DemoSync) =>
  [syncStamp({ ...sync, calibration: undefined }), ...sync.anchors.slice(1, -1).map(anchorStamp)].join(':');

export function demoSummaryOf(demo: DemoSnapshot | undefined): DemoSummary | undefined {
  if (!demo) return undefined;
  const { source, sync, capturedAt, parserVersion, artifactFile, demoGone } = demo;
  return {
    source,
    hasSync: sync !== undefined,
    ...(sync && { medianAbsMs: sync.quality.medianAbsMs, grade: sync.quality.grade }),
    artifactStamp: [capturedAt, parserVersion, artifactFile, syncStamp(sync)].join('|'),
    ...(demoGone && { demoGone }),
  };
}

/** Names the artifact whatever its sync: what was derived from the demo alone outlives a new sync. */
export function artifactIdentityOf(summary: Pick<DemoSummary, 'artifactStamp'> | undefined): string | null {
  if (!summary) return null;
  return summary.artifactStamp?.split('|').slice(0, 3).join('|') ?? 'replay';
}
