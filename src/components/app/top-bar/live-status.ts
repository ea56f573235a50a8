/*
 * Turns what is known about the game into one tone, label, title and lead. It is a pure function,
 * and the order of its checks is the priority: ignoring comes first, then a closed game, a lost
 * connection, a match being saved, and watching as the rest. The first that applies returns, so a
 * new case has to go in at its rank.
 */
import type { SessionIgnoreStatus } from '../../../shared/records/game-state.ts';
import { mapDisplayName } from '../../../shared/maps/map-names.ts';

export type LiveTone = 'ignoring' | 'problem' | 'saving' | 'watching' | 'closed';

/** What the app is doing about the game: a few words for the bar, a title and the sentence under it. */
export type LiveStatus = { tone: LiveTone; label: string; title: string; lead: string };

export type LiveFacts = {
  cs2Open: boolean;
  onServer: boolean;
  /** How the game's own posts arrive; `details` is the map being played. */
  link: { status: string; details: string | null; cs2Found?: boolean } | undefined;
  ignore: SessionIgnoreStatus;
  /** Nothing in the set-up is known to keep matches from being saved. */
  savingReady: boolean;
};

/**
 * Only an explicit false says that CS2 can't be found; a missing `cs2Found` or `link` gets the
 * other sentence.
 */
const notConnected = ({ link }: LiveFacts) =>
  link?.cs2Found === false
    ? "Tolvanex can't find CS2 on this PC, so matches can't save."
    : "CS2 isn't reaching Tolvanex, so matches can't save. Starting CS2 again usually connects it.";
const notReady = 'Something in your setup keeps matches from saving.';

function ignoringStatus({ state, mapName, dropped }: SessionIgnoreStatus, map: string | undefined): LiveStatus {
  if (state === 'waiting') {
    return {
      tone: 'ignoring',
      label: 'Ignoring next server',
      title: 'Ignoring the next practice server',
      lead: "The next server you join won't save if it's a practice server.",
    };
  }
  // The map noted with the ignore status goes before the current one. With neither, the texts say
  // "this server" and the title names no map.
  const ignored = mapName ? mapDisplayName(mapName) : map;
  const place = ignored ? `this ${ignored} server` : 'this server';
  return {
    tone: 'ignoring',
    label: 'Ignoring this session',
    title: ignored ? `Ignoring this session on ${ignored}` : 'Ignoring this session',
    lead: dropped ? `A match on ${place} was skipped, and nothing else here saves.` : `Nothing on ${place} saves.`,
  };
}

export function liveStatus(facts: LiveFacts): LiveStatus {
  const { cs2Open, onServer, link, ignore, savingReady } = facts;
  // Off a server the map is left out even if `details` has one. On a server 'de_nuke' becomes
  // "Nuke".
  const map = onServer && link?.details ? mapDisplayName(link.details) : undefined;
  // Other states, such as 'waiting' or a link not yet fetched, don't count as cut off, so no
  // problem is shown before one is known.
  const isCutOff = link?.status === 'disconnected';
  if (ignore.state !== 'off') return ignoringStatus(ignore, map);
  if (!cs2Open) {
    // With the game closed, a lost connection changes the lead alone; the tone stays 'closed'. It
    // also goes before `notReady`.
    const ready = savingReady ? 'Your next match saves when you play with Tolvanex open.' : notReady;
    return { tone: 'closed', label: 'CS2 closed', title: 'CS2 closed', lead: isCutOff ? notConnected(facts) : ready };
  }
  if (isCutOff) {
    return {
      tone: 'problem',
      label: 'CS2 not connected',
      title: 'CS2 open, not connected to Tolvanex',
      lead: notConnected(facts),
    };
  }
  // The reason why ignoring is blocked doubles as the sign that a match is being saved.
  if (ignore.unavailable === 'match-recording') {
    return {
      tone: 'saving',
      label: 'Saving this match',
      title: `CS2 open, saving this match${map ? ` on ${map}` : ''}`,
      lead: `This match${map ? ` on ${map}` : ''} is saving. It shows up in your library after it ends.`,
    };
  }
  // Used only if saving is ready; otherwise `notReady` takes its place under the same tone and
  // title.
  const lead = map
    ? `You're on ${map}. A match that starts on this server saves.`
    : 'Your next match saves on its own and shows up in your library after it ends.';
  return {
    tone: 'watching',
    label: 'Watching for a match',
    title: map ? `CS2 open on ${map}, watching for a match` : 'CS2 open, watching for your next match',
    lead: savingReady ? lead : notReady,
  };
}
