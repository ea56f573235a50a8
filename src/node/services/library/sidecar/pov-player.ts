import type { DemoSnapshot } from '../../../../shared/records/demo-snapshot.ts';
import type { Sidecar } from '../../../../shared/records/sidecar.ts';
import { findMatchStart } from './match-start.ts';

/** What events call the player when the game hasn't told a name yet, and what old versions wrote. */
const placeholders = ['You', 'Unknown'];

export const nameInDemo = ({ players, povSteamId }: DemoSnapshot) =>
  players.find(({ steamId }) => steamId === povSteamId)?.name;

/** Whose eyes the recording shows: the name that the game told, else the one that the events name most. */
export function guessPovPlayerName({ events, matchContext }: Sidecar): string | undefined {
  if (matchContext?.povPlayerName) return matchContext.povPlayerName;
  const contentStart = findMatchStart(events).contentStart ?? -Infinity;
  const counts = new Map<string, number>();
  for (const event of events) {
    const name = 'playerName' in event && event.timestamp >= contentStart ? event.playerName : undefined;
    if (name && !placeholders.includes(name)) counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  const [most] = [...counts].toSorted(([, a], [, b]) => b - a);
  return most?.[0];
}

/**
 * Tells the player's own events from those of others they watched. Players change their names: with a demo, only
 * another player's name is someone else.
 */
export function ownNameTest(demo: DemoSnapshot | undefined, povName: string | undefined) {
  const others = demo?.players.filter(({ steamId }) => steamId !== demo.povSteamId).map(({ name }) => name);
  const own = new Set([povName, demo && nameInDemo(demo), ...placeholders]);
  return (name: string) => own.has(name) || (others ? !others.includes(name) : povName === undefined);
}
