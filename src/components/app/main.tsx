import { createRoot } from 'react-dom/client';
import { followSettings } from './follow-settings.ts';
import { pageAt, pageOf } from './pages.ts';
import { holdNoticesWhileHidden } from '../notices/notices.ts';
import { Root } from './root.tsx';
import { recallWindowMemory } from './window-memory.ts';
import './styles.css';

const root = createRoot(document.getElementById('root') as HTMLElement);

if (import.meta.env.DEV && location.hash === '#/kit') {
  const { KitPage } = await import('../kit/kit-page.tsx');
  root.render(<KitPage />);
} else {
  const firstPage = pageAt({ pathname: location.hash.slice(1) }) ?? 'home';
  // Colours and letters come first: a window that changes them under the eyes looks broken.
  await Promise.all([
    followSettings(),
    recallWindowMemory(),
    document.fonts.load('12px "IBM Plex Sans Variable"').catch(() => {}),
    pageOf(firstPage).view?.preload(),
  ]);
  holdNoticesWhileHidden();
  root.render(<Root />);
}
