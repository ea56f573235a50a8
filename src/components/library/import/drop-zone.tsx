/*
 * Listens for file drags on the whole window and shows a hint over the page while one is in
 * progress. A drop is split: demos go to the team target if one is set, and all other importable
 * files go to the import queue. The mounted component also keeps the subscription to demo links
 * alive.
 */
import { DownloadSimpleIcon } from '@phosphor-icons/react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { windowBridge } from '../../app/rpc/connection.ts';
import { Glyph } from '../../kit/glyph.tsx';
import { notices } from '../../notices/notices.ts';
import { usage } from '../../usage/usage.ts';
import { dropWords } from './drop-words.ts';
import { followDemoLinks } from './follow-demo-links.ts';
import { canImport, importFiles, isDemoFile } from './import-demos.ts';
import { teamDropTarget } from './team-drop-target.ts';

const emptyDropKey = 'import:empty-drop';

async function takeFiles(dropped: readonly File[]) {
  const files = dropped.filter(canImport);
  if (files.length === 0) {
    notices.info('Nothing to import', {
      key: emptyDropKey,
      icon: 'import',
      detail: 'Drop demos, ZIPs or .tolvanex packages.',
    });
    return;
  }
  notices.dismiss(emptyDropKey);
  usage.capture('DEMO_IMPORT_REQUESTED', { via: 'drop' });
  const { target } = teamDropTarget.getState();
  // Archives and packages are imported as usual even with a target set: of `a.dem` and `b.zip`,
  // just `a.dem` goes to the team.
  const forTeam = target ? files.filter(isDemoFile) : [];
  const others = files.filter((file) => !forTeam.includes(file));
  if (others.length > 0) void importFiles(others);
  const paths = await Promise.all(forTeam.map((file) => windowBridge.getPathForFile(file)));
  if (paths.length > 0) target?.onDropDemoPaths(paths.filter(Boolean));
}

/** Follows files that are dragged over the window; answers how to stop. */
function followFileDrags(show: (isOver: boolean) => void) {
  // Every element on the way is entered and left.
  let entered = 0;
  // One signal removes all four listeners.
  const stop = new AbortController();
  const on = (type: 'dragenter' | 'dragover' | 'dragleave' | 'drop', act: (event: DragEvent) => void) =>
    window.addEventListener(
      type,
      (event) => {
        // Drags of text or page elements pass through untouched.
        if (!event.dataTransfer?.types.includes('Files')) return;
        event.stopPropagation();
        // Without this the browser would refuse the drop, or open the file itself.
        if (type !== 'dragleave') event.preventDefault();
        act(event);
      },
      { capture: true, signal: stop.signal },
    );
  on('dragenter', ({ dataTransfer }) => {
    // Moving onto a child enters it before the parent is left, so the count goes 1, 2, 1 and the
    // hint doesn't flicker.
    if (++entered > 1) return;
    console.debug('[demo-drop] file drag entered, types:', dataTransfer?.types, dataTransfer?.effectAllowed);
    show(true);
  });
  on('dragover', ({ dataTransfer }) => {
    if (dataTransfer) dataTransfer.dropEffect = 'copy';
  });
  on('dragleave', () => {
    entered = Math.max(0, entered - 1);
    if (entered === 0) show(false);
  });
  on('drop', ({ dataTransfer }) => {
    // A drop brings no `dragleave`, so the count must be reset here or the next drag would start
    // at 1 and show nothing.
    entered = 0;
    show(false);
    // The files are copied at once, because the browser empties `dataTransfer` after the event.
    void takeFiles([...(dataTransfer?.files ?? [])]);
  });
  return () => stop.abort();
}

/** The whole window takes dropped demos. */
export function DropZone() {
  const [isOver, setIsOver] = useState(false);
  const { target } = useStore(teamDropTarget);
  useEffect(() => followFileDrags(setIsOver), []);
  useEffect(followDemoLinks, []);
  if (!isOver) return null;
  const { title, detail } = dropWords(target);
  return (
    <div className="pointer-events-none fixed inset-0 z-50 grid place-items-center bg-board-bg/60">
      <div className="grid w-100 justify-items-center gap-2 rounded-lg border border-primary bg-popover p-6 text-center shadow-pop">
        <Glyph icon={DownloadSimpleIcon} size={20} className="text-primary" />
        <p className="text-title">{title}</p>
        <p className="text-base text-muted-foreground">{detail}</p>
      </div>
    </div>
  );
}
