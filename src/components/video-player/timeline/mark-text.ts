/*
 * Words the tooltip for every kind of mark on the timeline. One switch on the marker's type either
 * builds the text directly or hands over to a function for kills, deaths, merged kills or opening
 * duels. Kills and duels are looked up in each other: a kill learns whether it opened its round,
 * and a won duel how many kills came with it. Optional details are written as conditions, and
 * those that don't hold are dropped from the lines.
 */
import { weaponLabel } from '../../../shared/labels/weapon-label.ts';
import type { DeathMarker, KillMarker, OpeningDuelMarker, RapidKillMarker, TimelineMarker } from './markers.ts';
import type { NoteMarker } from './note-markers.ts';

/** What the tooltip of a mark says: a line for what happened, more about it, and what a click does. */
export type MarkText = { title: string; lines: string[]; hint: string };

type Fights = { kills: readonly KillMarker[]; openingDuels: readonly OpeningDuelMarker[] };

/** Leetify's opening duel and the live event of the same fight are never further apart. */
const sameFightMs = 2000;

/**
 * A kill counts as the opening one if a won duel of the same round lies at most two seconds from
 * it, before or after. Lost duels are left out, since there the player was the victim.
 */
const isOpening = (kill: KillMarker, { openingDuels }: Fights) =>
  openingDuels.some(
    ({ won, round, timestamp }) => won && round === kill.round && Math.abs(timestamp - kill.timestamp) <= sameFightMs,
  );

const watch = 'Click to watch';

/** `fights` tell which kill opened its round, and what came after. */
export function markText(marker: TimelineMarker | NoteMarker, fights: Fights): MarkText {
  switch (marker.type) {
    case 'kill':
    case 'headshot':
      return killText(marker, isOpening(marker, fights));
    case 'rapidKill':
      return rapidKillText(marker, fights);
    case 'death':
      return deathText(marker);
    case 'assist':
      return { title: 'Assist', lines: [], hint: watch };
    case 'openingDuelWon':
    case 'openingDuelLost':
      return openingText(marker, fights);
    case 'note':
      return {
        title: marker.label,
        lines: marker.author ? [`· ${marker.author}`] : [],
        hint: 'Click to go to this note',
      };
    case 'clutchStart':
    case 'clutchWin':
    case 'clutchLoss': {
      const titles = { clutchStart: 'Clutch begins', clutchWin: 'Clutch won', clutchLoss: 'Clutch lost' };
      return { title: `${titles[marker.type]}, 1 against ${marker.clutchSize}`, lines: [], hint: watch };
    }
    // Only the three bomb types are left here, which is what lets the type index the titles. A new
    // marker type without its own case fails to compile at that lookup.
    default: {
      const titles = { bombPlant: 'Bomb planted', bombDefuse: 'Bomb defused', bombExplode: 'Bomb exploded' };
      return { title: titles[marker.type], lines: marker.playerName ? [`By ${marker.playerName}`] : [], hint: watch };
    }
  }
}

/**
 * Lets callers write a line as a condition followed by its text: false and undefined fall out,
 * strings stay in order.
 */
const present = (lines: (string | false | undefined)[]) => lines.filter((line) => typeof line === 'string');

function killText({ victimName, weapon, isHeadshot, isTradeKill }: KillMarker, opened: boolean): MarkText {
  return {
    title: victimName ? `You killed ${victimName}` : 'Kill',
    lines: present([
      `${weaponLabel(weapon)}${isHeadshot ? ', headshot' : ''}`,
      opened && 'Opening kill',
      isTradeKill && 'Traded a team-mate',
    ]),
    hint: watch,
  };
}

/**
 * The traded value wins if it is there, even when false; wasTraded only fills in for undefined.
 * With neither known, the card says nothing about a trade.
 */
function deathText({ killerName, weapon, isHeadshot, wasTraded, traded = wasTraded }: DeathMarker): MarkText {
  return {
    title: killerName ? `${killerName} killed you` : 'Death',
    lines: present([
      weapon && `${weaponLabel(weapon)}${isHeadshot ? ', headshot' : ''}`,
      traded ? 'Traded' : traded === false && 'Not traded',
    ]),
    hint: watch,
  };
}

/**
 * Victims are listed only if every name is known, so a partial list can't pass for the whole.
 * Weapons are made unique by their label, in order of first use.
 */
function rapidKillText({ killCount, kills, timespan, weapons }: RapidKillMarker, fights: Fights): MarkText {
  const victims = kills.map(({ victimName }) => victimName);
  const headshots = kills.filter(({ isHeadshot }) => isHeadshot).length;
  return {
    title: `${killCount} kills in ${timespan.toFixed(1)}s`,
    lines: present([
      victims.every(Boolean) && victims.join(', '),
      [...new Set(weapons.map(weaponLabel))].join(', '),
      headshots > 0 && (headshots === 1 ? '1 headshot' : `${headshots} headshots`),
      kills.some((kill) => isOpening(kill, fights)) && 'Opening kill',
    ]),
    hint: watch,
  };
}

function openingText(duel: OpeningDuelMarker, { kills }: Fights): MarkText {
  const { won, round, weapon, opponentName, traded } = duel;
  const title = won ? 'Opening kill' : 'Opening death';
  const named = opponentName && (won ? opponentName : `Killed by ${opponentName}`);
  // The opening kill is itself among the round's kills, so three kills read as 2 more. If none is
  // on the timeline the result is -1, which shows no line either.
  const more = won ? kills.filter((kill) => kill.round === round).length - 1 : 0;
  return {
    title: named || title,
    lines: present([
      weapon && weaponLabel(weapon),
      named && title,
      more > 0 && (more === 1 ? '1 more kill' : `${more} more kills`),
      !won && traded !== undefined && (traded ? 'Traded' : 'Untraded'),
    ]),
    hint: watch,
  };
}
