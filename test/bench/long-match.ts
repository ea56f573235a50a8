/*
 * Writes a made-up match of 24 rounds into a demo file, as a large and repeatable input for a
 * benchmark. writeLongMatch sets up the players and runs the rounds, playRound takes one round
 * from its start to its end, and live changes one living player in one tick. All of them work on
 * the same RecordedMatch, which carries the players and the current tick from round to round.
 * Movement is computed from tick and slot, not from chance, so it comes out the same each time.
 * The file is complete only after finish.
 */
import type { Vector } from '../../src/shared/records/basics.ts';
import { arc, type GrenadeName } from '../pretend/demo-writer/grenades-in-play.ts';
import { RecordedMatch } from '../pretend/demo-writer/recorded-match.ts';
import type { RecordedPlayer } from '../pretend/demo-writer/recorded-player.ts';

/**
 * A bigint, since numbers of this size are beyond what a plain number holds exactly; adding 1
 * could otherwise give a wrong id.
 */
const firstSteamId = 76561198000000001n;
const thrown: readonly GrenadeName[] = ['smokegrenade', 'flashbang', 'hegrenade', 'molotov', 'smokegrenade'];
const roundSeconds = 97;
const roundCount = 24;

/**
 * 24 rounds in about 150,000 ticks, with as many changed fields a tick as recordings of the real game have:
 * people move, their animations tick on, and each round sees ten grenades and a fight every few seconds.
 */
export function writeLongMatch(path: string): { povSteamId: string; lastTick: number } {
  const match = new RecordedMatch({
    path,
    players: Array.from({ length: 10 }, (_, i) => ({
      name: `Player ${i + 1}`,
      steamId: String(firstSteamId + BigInt(i)),
      side: i < 5 ? ('T' as const) : ('CT' as const),
    })),
    // The ground lies at z 0 and a single wall stands beyond x 700; everything else is open.
    isWall: ({ x, z }) => z < 0 || x > 700,
  });
  for (let round = 0; round < roundCount; round++) {
    // Round counts from 0, so the sides change before the thirteenth round.
    if (round === roundCount / 2) match.switchSides();
    playRound(match);
  }
  match.finish();
  return { povSteamId: String(firstSteamId), lastTick: match.tick - 1 };
}

function playRound(match: RecordedMatch) {
  match.startRound();
  for (const [i, player] of match.players.entries()) {
    // The bag can outlast a round, so the knife is given only to a player who has nothing.
    if (player.bag.length === 0) match.give(player, 'knife');
    match.give(player, 'ak47');
    match.give(player, thrown[i % thrown.length]!);
    // Each side stands in a row, x from -300 to 300 in steps of 150, with 3000 units between the
    // two rows.
    player.moveTo({ x: (i % 5) * 150 - 300, y: player.side === 'T' ? -1500 : 1500, z: 0 });
  }
  match.wait(5);
  match.goLive();
  const { tickrate } = match.writer;
  let second = 0;
  match.wait(roundSeconds, (tick) => {
    for (const player of match.players) if (player.isAlive) live(match, player, tick);
    // From here on the work is done once a second, not in every tick.
    if (tick % tickrate !== 0) return;
    second++;
    const alive = match.players.filter(({ isAlive }) => isAlive);
    // Second 4 gives index 0, second 8 index 1, and second 40 index 9. In between the index is a
    // fraction, and after 40 it is past the last player; both give undefined and no throw.
    const thrower = match.players[second / 4 - 1];
    const grenade = thrower && thrown.find((name) => thrower.item(name));
    if (thrower?.isAlive && grenade) {
      const { x, y } = thrower.position;
      match.throwGrenade(thrower, grenade, arc({ x, y, z: 60 }, { x: x + 200, y: y * 0.4, z: 4 }, 90));
    }
    // At second 8 with ten alive, the ninth of them shoots the first living player of the other
    // side. Once a side has nobody left there is no victim, and no shot.
    if (second % 8 === 0) {
      const shooter = alive[second % alive.length]!;
      const victim = alive.find(({ side }) => side !== shooter.side);
      if (victim) match.shoot(shooter, victim, { damage: 60 });
    }
  });
  match.endRound('T', 't_win');
}

function live(match: RecordedMatch, player: RecordedPlayer, tick: number) {
  const { slot, position } = player;
  const to: Vector = {
    x: position.x + Math.sin(tick / 40 + slot) * 3,
    y: position.y + Math.cos(tick / 90 + slot) * 3,
    z: Math.max(0, Math.sin(tick / 10 + slot) * 20),
  };
  // The remainder keeps yaw from -180 to just under 180: tick 100 and slot 2 give 142, and so -38.
  // The slot sets the players apart, so they don't all turn alike.
  player.moveTo(to, { pitch: Math.sin(tick / 50) * 10, yaw: ((tick * 0.7 + slot * 36) % 360) - 180 });
  // Bytes that differ with every step of the tick, so the fields count as changed. At tick 100
  // with speed 1 the first three are 300, 400 and 500, cut to 44, 144 and 244.
  const pulse = (count: number, speed: number) =>
    Array.from({ length: count }, (_, i) => (Math.floor(tick / speed) * (i + 3)) & 255);
  match.writer.set(player.controller, { m_nTickBase: match.writer.serverTick });
  match.writer.set(player.body, {
    m_flSimulationTime: match.writer.serverTick,
    'CBodyComponent.m_skeletonInstance.m_angRotation': [0, player.view.yaw, 0],
    'CBodyComponent.m_animationController.m_SerializePoseRecipeAG2Dynamic': pulse(6, 1),
    'm_pWeaponServices.m_networkAnimTiming': pulse(5, 1),
  });
}
