/*
 * Picks the sentences around the ignore switch from the ignore status, with no state of its own.
 * The explanation also depends on being on a server, and the extra line about real matches needs a
 * connection to the game.
 */
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';

/**
 * The type asks for a sentence per reason, so a new reason doesn't compile without one.
 */
const reasons: Record<NonNullable<SessionIgnoreStatus['unavailable']>, string> = {
  'cs2-not-running': "Open CS2 first. It covers the server you're playing on.",
  'match-recording': "A match that's already saving keeps saving.",
  'real-match-server':
    "This server doesn't look like practice. It works on practice servers like Refrag or MatchZy, a few seconds after you join.",
  broken: 'It ran into a problem and stays off until Tolvanex restarts, so everything saves.',
};

/** Explains the switch "Ignore this session" as it stands. */
export function ignoreExplanation({ state, unavailable }: SessionIgnoreStatus, onServer: boolean): string {
  // An active state is explained before any reason: 'waiting' with `unavailable` set still says
  // what turns it off.
  if (state === 'ignoring') return 'It turns off when you leave this server.';
  if (state === 'waiting') return 'A real match turns it off.';
  if (unavailable) return reasons[unavailable];
  return onServer
    ? 'Turn it on to skip everything on this server, like a .dryrun or a mode swap, until you leave.'
    : "Turn it on to skip the next server you join, if it's a practice server.";
}

/** Whether to add that real matches are never ignored. */
export const saysRealMatchesSave = ({ state, unavailable }: SessionIgnoreStatus, isConnected: boolean) =>
  isConnected && (state !== 'off' || !unavailable || unavailable === 'real-match-server');
