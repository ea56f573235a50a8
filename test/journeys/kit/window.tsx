/*
 * Mounts the kit page and, beneath it, a working shortcut editor. What the editor saves becomes
 * state here and goes on to the shared keybinds store, and a visible counter goes up when the
 * play/pause shortcut fires, so a changed chord can be tried out on the page.
 */
import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import '../../../src/components/app/styles.css';
import { type ChordOverrides, keybindsStore } from '../../../src/components/keys/keybinds-store.ts';
import { ShortcutEditor } from '../../../src/components/keys/shortcut-editor.tsx';
import { useShortcut } from '../../../src/components/keys/use-shortcut.ts';
import { KitPage } from '../../../src/components/kit/kit-page.tsx';

function Keys() {
  const [overrides, setOverrides] = useState<ChordOverrides>({});
  const [plays, setPlays] = useState(0);
  useEffect(() => keybindsStore.setOverrides(overrides), [overrides]);
  // Counts from the latest value, so a handler kept from an earlier render still adds up.
  useShortcut('playback.playPause', () => setPlays((count) => count + 1));
  return (
    <aside style={{ width: 720, margin: '24px auto' }}>
      <ShortcutEditor overrides={overrides} onSave={setOverrides} />
      <output aria-label="Plays">{plays}</output>
    </aside>
  );
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <KitPage />
    <Keys />
  </>,
);
