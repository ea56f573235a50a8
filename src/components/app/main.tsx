import { createRoot } from 'react-dom/client';
import { DiskNotices } from '../notices/disk-notices.ts';
import { holdNoticesWhileHidden, notices } from '../notices/notices.ts';
import { useDiskStatus } from './app-state.ts';
import { followFileHolds } from './follow-file-holds.ts';
import { followSettings } from './follow-settings.ts';
import { useLibraryVideos } from './library-lists.ts';
import { MatchList, pageAt, pageOf } from './pages.ts';
import { Root } from './root.tsx';
import { recallWindowMemory } from './window-memory.ts';
import './styles.css';

function tellOfTheDisk() {
  const diskNotices = new DiskNotices(notices);
  useDiskStatus.subscribe(() => {
    const status = useDiskStatus.getLatest();
    if (status) diskNotices.take(status);
  });
}

async function firstPicture() {
  if (import.meta.env.DEV && location.hash === '#/kit') {
    const { KitPage } = await import('../kit/kit-page.tsx');
    return <KitPage />;
  }
  // Both come as soon as they can, but keep no page waiting.
  void MatchList.preload();
  useLibraryVideos.subscribe(() => {});
  const firstPage = pageAt({ pathname: location.hash.slice(1) }) ?? 'home';
  // Colours and letters come first: a window that changes them under the eyes looks broken.
  await Promise.all([
    followSettings(),
    recallWindowMemory(),
    document.fonts.load('12px "IBM Plex Sans Variable"').catch(() => {}),
    pageOf(firstPage).view?.preload(),
  ]);
  holdNoticesWhileHidden();
  followFileHolds();
  tellOfTheDisk();
  return <Root />;
}

const root = createRoot(document.getElementById('root') as HTMLElement);
// Never awaited here: pages import what this file is bundled with, and would wait for it to end.
void firstPicture().then((picture) => root.render(picture));
