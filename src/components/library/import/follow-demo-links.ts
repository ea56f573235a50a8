/*
 * Subscribes to link events and, for each, takes the import off the pending rows and then shows a
 * notice that names the recording.
 */
import { useLibraryVideos } from '../../app/library-lists.ts';
import { client } from '../../app/rpc/procedures.ts';
import { notices } from '../../notices/notices.ts';
import { matchNameOf } from '../triage/match-triage.ts';
import { forgetLinkedImport } from './pending-imports.ts';

/** Tells which recording a dropped demo belonged to. Answers how to stop. */
export function followDemoLinks() {
  const subscription = client.demo.onLinked.subscribe(undefined, {
    onData({ kind, videoPath, demoName, importPath }) {
      // The import gets no match of its own, so without this its row could go on waiting for one.
      forgetLinkedImport(importPath);
      // The list may not be loaded or may lack the path; the notice then says "its recording".
      const video = useLibraryVideos.getLatest()?.find(({ path }) => path === videoPath);
      const label = video ? matchNameOf(video) : 'its recording';
      const options = { key: `demo-linked:${videoPath}`, icon: 'import', videoPath } as const;
      if (kind === 'already-linked') {
        const detail = `${demoName} matches this recording, and its 2D replay is already here.`;
        notices.info(`Already linked to ${label}`, { ...options, detail });
      } else notices.success(`Linked demo to ${label}`, { ...options, detail: `2D replay added from ${demoName}.` });
    },
    onError: (error) => console.error('demo.onLinked ended:', error),
  });
  return () => subscription.unsubscribe();
}
