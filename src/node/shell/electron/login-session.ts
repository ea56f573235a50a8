import { BrowserWindow, session } from 'electron';
import type { LoginSession } from '../desktop-shell.ts';
import { iconPath } from './icon.ts';

const isWeb = (url: string) => URL.parse(url)?.protocol === 'https:';

/** A website's sign-in in a partition of its own: it never meets our page, its files or its procedures. */
export function loginSession(name: string): LoginSession {
  const kept = session.fromPartition(`persist:${name}`);
  kept.setPermissionRequestHandler((_page, _permission, decide) => decide(false));
  kept.setPermissionCheckHandler(() => false);
  const webPreferences = { session: kept, sandbox: true, contextIsolation: true, nodeIntegration: false };
  return {
    async signIn(url, title) {
      if (!isWeb(url)) throw new Error('Only https pages can be signed in to.');
      const window = new BrowserWindow({ width: 1000, height: 850, title, icon: iconPath, webPreferences });
      window.removeMenu();
      window.on('page-title-updated', (event) => event.preventDefault());
      // Sites send their users through a pop-up of Steam or another account.
      window.webContents.setWindowOpenHandler(({ url: popup }) =>
        isWeb(popup)
          ? {
              action: 'allow',
              overrideBrowserWindowOptions: { width: 560, height: 780, autoHideMenuBar: true, webPreferences },
            }
          : { action: 'deny' },
      );
      // A page that won't load shows so in its window, which the user closes all the same.
      window.loadURL(url).catch(() => {});
      await new Promise<void>((resolve) => window.once('closed', resolve));
      await kept.cookies.flushStore();
    },
    fetch: (url, init) => kept.fetch(url, init),
    async cookies(url) {
      const cookies = await kept.cookies.get({ url });
      return cookies.map(({ expirationDate, ...cookie }) => ({ ...cookie, expires: expirationDate }));
    },
    async setCookie(url, { expires, hostOnly, domain, ...cookie }) {
      // A cookie without a domain belongs to its host alone.
      const site = hostOnly ? {} : { domain };
      await kept.cookies.set({ ...cookie, ...site, url, expirationDate: expires, sameSite: 'lax' });
    },
    removeCookie: (url, cookieName) => kept.cookies.remove(url, cookieName),
    flush: () => kept.cookies.flushStore(),
    clear: () => kept.clearStorageData(),
  };
}
