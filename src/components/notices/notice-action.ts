import { client } from '../app/rpc/procedures.ts';
import { settingsSections } from '../settings/sections.ts';
import type { NoticeAction } from './notice.ts';

/** A notice may point at a settings page that isn't built yet. */
export const canRun = (action: NoticeAction) =>
  action.type !== 'open-settings' || settingsSections.some(({ id }) => id === action.section);

type Go = (address: string) => void;

/** Does what a notice offers. A failure is logged: the notice stays and can be tried again. */
export async function runNoticeAction(action: NoticeAction, go: Go) {
  try {
    if (action.type === 'reveal') await client.app.showInFolder.mutate({ path: action.path });
    if (action.type === 'open-url') await client.app.openExternal.mutate(action.url);
    if (action.type === 'open-settings') go(`/settings/${action.section}`);
    if (action.type === 'run') await action.run();
  } catch (error) {
    console.error('Notice action failed:', error);
  }
}
