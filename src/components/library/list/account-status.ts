/*
 * Turns the account settings into the words of the account line: a Steam code that must be renewed
 * comes first, then whatever is still unconnected.
 */
import type { Settings } from '../../../shared/records/settings.ts';

type Accounts = Pick<Settings, 'matchHistory' | 'steamAuth' | 'faceitUser'>;

export type AccountStatus = { label: string; hint: string; attention: boolean };

/** Whether the next matches' demos come by themselves. */
export function accountStatus({ matchHistory, steamAuth, faceitUser }: Accounts): AccountStatus {
  const hasFaceit = faceitUser !== undefined;
  // Must come before the checks below: matchHistory is still set here, so Steam would count as
  // connected.
  if (matchHistory?.badAuthCode || matchHistory?.needsNewCode) {
    const hint = hasFaceit ? "Faceit's connected" : 'Valve stopped taking the old one';
    return { label: 'Steam needs a new code', hint, attention: true };
  }
  // Either of the two is enough to count as Steam.
  const hasSteam = matchHistory !== undefined || steamAuth !== undefined;
  const said = (label: string, hint: string) => ({ label, hint, attention: false });
  if (hasSteam && hasFaceit) return said('Steam and Faceit', 'Connected');
  if (hasSteam) return said('Connect Faceit', "Steam's connected");
  if (hasFaceit) return said('Connect Steam', "Faceit's connected");
  return said('Connect Steam or Faceit', "Get your next matches' demos automatically");
}
