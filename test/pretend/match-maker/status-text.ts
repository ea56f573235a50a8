/*
 * Turns a played match into subtitles in the ASS format. Four helpers make lines for the clock,
 * the kills, the health and the tick, with their times in match ticks. Then statusText adds the
 * menus, drops lines that are over before the recording begins, cuts the start of those already
 * running, and turns ticks into times counted from fromTick.
 */
import { bombSeconds, roundSeconds } from '../../../src/shared/game-constants.ts';
import { formatClock } from '../../../src/shared/replay/round-clock.ts';
import { deathsOf } from './account.ts';
import { type PlayedMatch, tickrate } from './played-match.ts';
import { sideOfPlayer } from './sides-played.ts';

type Line = { style: 'Clock' | 'Kill' | 'Health' | 'Tick' | 'Menu'; from: number; until: number; text: string };

/**
 * The values must follow the order of the Format line in the head. Place is laid out like a number
 * pad: 8 is top centre, 1 bottom left, 5 the middle. Colours are alpha, blue, green, red, where
 * alpha 00 is opaque.
 */
const style = (name: Line['style'], size: number, place: number, margin: number) =>
  `Style: ${name},DejaVu Sans,${size},&H00FFFFFF,&H50000000,&H00000000,1,1,2,0,${place},24,24,${margin}`;

const head = `[Script Info]
PlayResX: 1280
PlayResY: 720

[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, OutlineColour, BackColour, Bold, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV
${style('Clock', 26, 8, 26)}
${style('Kill', 18, 9, 30)}
${style('Health', 26, 1, 24)}
${style('Tick', 16, 3, 24)}
${style('Menu', 40, 5, 0)}

[Events]
Format: Start, End, Style, Text
`;

/** What the game writes over its picture: clock and score, kills, the player's health; as subtitles. */
export function statusText(played: PlayedMatch, fromTick: number, you = 0): string {
  const lines = [...clockLines(played), ...killLines(played), ...healthLines(played, you), ...tickLines(played)];
  // Shows only when fromTick is below 0, that is, when the recording begins before the match.
  lines.push({ style: 'Menu', from: fromTick, until: 0, text: 'Counter-Strike 2 (pretend)\\NLooking for a match…' });
  lines.push({ style: 'Menu', from: played.ticks, until: Infinity, text: 'Counter-Strike 2 (pretend)\\NMain menu' });
  const stamp = (tick: number) => {
    // The cap is 9:59:59, the last second with a one-digit hour, and it also gives the endless
    // menu line an end.
    const seconds = Math.min(35_999, (tick - fromTick) / tickrate);
    // Rounds to hundredths first, so the cut drops just a zero: 96 ticks are 1.5 seconds and give
    // 0:00:01.50.
    return new Date(Math.round(seconds * 100) * 10).toISOString().slice(12, 22);
  };
  const events = lines
    .filter(({ from, until }) => until > Math.max(from, fromTick))
    .map(
      ({ style: name, from, until, text }) =>
        `Dialogue: ${stamp(Math.max(from, fromTick))},${stamp(until)},${name},${text}`,
    );
  return `${head}${events.join('\n')}\n`;
}

function clockLines(played: PlayedMatch): Line[] {
  const wins = { CT: 0, T: 0 };
  // Needs at least one round.
  const warmupEnds = played.rounds[0]!.startTick;
  const lines: Line[] = [{ style: 'Clock', from: 0, until: warmupEnds, text: 'Warm-up' }];
  for (const { startTick, freezeEndTick, endEventTick, endTick, winner, round } of played.rounds) {
    const planted = played.actions.find(
      ({ kind, tick }) => kind === 'planted' && tick >= startTick && tick <= endEventTick,
    );
    // Reads the wins when called, so the same function gives the old score during the round and
    // the new one after it. The % is where the clock or "over" goes.
    const score = () => `CT ${wins.CT}   %   ${wins.T} T`;
    // One line for each second, the last cut short at the decision. A plant therefore shows from
    // the next line on, up to a second late.
    for (let from = startTick; from < endEventTick; from += tickrate) {
      const hasPlanted = planted && planted.tick <= from;
      // Counts down to the explosion once planted, before that to the end of the freeze time, and
      // then to the end of the round.
      const end = hasPlanted
        ? planted.tick + bombSeconds * tickrate
        : from < freezeEndTick
          ? freezeEndTick
          : freezeEndTick + roundSeconds * tickrate;
      // Half a second on, it is the same second in the app.
      const clock = formatClock((end - from) / tickrate - 0.5);
      const until = Math.min(from + tickrate, endEventTick);
      const text = score().replace('%', `${hasPlanted ? 'Bomb ' : ''}${clock}`);
      lines.push({ style: 'Clock', from, until, text: `${text}\\N{\\fs16}${round ? `Round ${round}` : 'Knives'}` });
    }
    // The knife round is 0 and adds no win.
    if (round) wins[winner]++;
    const text = `${score().replace('%', 'over')}\\N{\\fs16}${winner} win the round`;
    lines.push({ style: 'Clock', from: endEventTick, until: endTick + 1, text });
  }
  return lines;
}

function killLines(played: PlayedMatch): Line[] {
  const nameOf = (player: number, round: number) => {
    // Blue comes first in these colours too: F0B070 is a light blue, 60B8F0 an amber. The name is
    // followed by a return to white.
    const color = sideOfPlayer(played, player, round) === 'CT' ? 'F0B070' : '60B8F0';
    return `{\\c&H${color}&}${played.players[player]!.name}{\\c&HFFFFFF&}`;
  };
  return deathsOf(played).map(({ tick, attacker, victim, weapon, hitgroup, round }) => {
    // A death without an attacker leaves the killer's place empty.
    const killer = attacker === null ? '' : nameOf(attacker, round);
    const text = `${killer}  ${weapon}${hitgroup === 1 ? ' ◎' : ''}  ${nameOf(victim, round)}`;
    return { style: 'Kill', from: tick, until: tick + 5 * tickrate, text };
  });
}

function healthLines({ tracks, ticks }: PlayedMatch, you: number): Line[] {
  const { health, armor } = tracks[you]!;
  const lines: Line[] = [];
  for (let from = 0; from < ticks;) {
    let until = from + 1;
    // Joins ticks with the same health and armour into one line. Until starts one past from, so
    // the loop moves on even if the values change at every tick.
    while (until < ticks && health[until] === health[from] && armor[until] === armor[from]) until++;
    const text = health[from] ? `+ ${health[from]}   {\\fs18}armour ${armor[from]}` : 'You are dead';
    lines.push({ style: 'Health', from, until, text });
    from = until;
  }
  return lines;
}

/** Often enough for a person: each frame has its own on top. */
function tickLines({ ticks }: PlayedMatch): Line[] {
  // Every 8 ticks. A match of 100 ticks gets 13 lines, the last from 96 to 104, past the end.
  const every = tickrate / 8;
  return Array.from({ length: Math.ceil(ticks / every) }, (_, i) => {
    const from = i * every;
    return { style: 'Tick', from, until: from + every, text: `tick ${from}` };
  });
}
