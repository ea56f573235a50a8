/*
 * Draws recent gunfire as tracers and muzzle flashes, both from the shots found by walking back
 * from the context's tick. A tracer ends at each victim the shot hit, or else runs along the aim,
 * a little past the enemy it came closest to. Flashes sit on the shooter's dot and reuse one
 * sprite that is painted on first need and kept for the life of the module. Both fade with the
 * shot's age and show nothing of players hidden by fog.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { lastRowAt, samplePlayerAt } from '../../../../shared/replay/player-series.ts';
import { seededRandom } from '../../../../shared/seeded-random.ts';
import { headingOf } from './draw-players.ts';
import { type LayerContext, showsPlayer } from './layer-context.ts';
import { displacementOf, playerDotsFor } from './player-dots.ts';

/**
 * About 14 ticks at 64 a second.
 */
const tracerSeconds = 0.22;
const tracerColor = '#ffe9b0';
/** Half the cone in which a missed shot is taken to be meant for someone, in radians. */
const aimCone = 0.14;
const overshootUnits = 120;
/**
 * World units a miss flies when no enemy stands within the cone.
 */
const missUnits = 900;

/**
 * Yaw is in degrees, the position in world units.
 */
type Shot = { tick: number; playerIdx: number; x: number; y: number; z: number; yaw: number };

/** A shot lies between two ticks. */
const shotTime = (tick: number, subtick = 0) => tick + Math.min(1, Math.max(-1, subtick));

/**
 * Answers the newest shots first, which `drawMuzzleFlashes` relies on. The walk stops at the first
 * row that is too old, so the rows must be in order of tick.
 */
function recentShots({ data: { shots }, tick, tickrate }: LayerContext, seconds: number): (Shot & { time: number })[] {
  if (!shots) return [];
  const found = [];
  for (let row = lastRowAt(shots.tick, tick); row >= 0 && shots.tick[row]! >= tick - seconds * tickrate; row--) {
    const time = shotTime(shots.tick[row]!, shots.subtick?.[row]);
    // A shot at tick 100 with subtick 0.5 is not due until 100.5. Older rows may be due already,
    // so the walk goes on.
    if (time > tick) continue;
    found.push({
      time,
      tick: shots.tick[row]!,
      playerIdx: shots.playerIdx[row]!,
      x: shots.x[row]!,
      y: shots.y[row]!,
      z: shots.z[row]!,
      yaw: shots.yaw[row]!,
    });
  }
  return found;
}

export function drawShotTracers(context: LayerContext) {
  const { ctx, data, ser, cal, tick, tickrate, bursts, levelAlpha, rpx, markerScale } = context;
  const dots = playerDotsFor(context);
  ctx.strokeStyle = tracerColor;
  ctx.lineWidth = Math.max(markerScale, rpx(1));
  for (const shot of recentShots(context, tracerSeconds)) {
    const shooter = data.players[shot.playerIdx];
    const fade = 1 - (tick - shot.time) / tickrate / tracerSeconds;
    // The search goes by whole ticks, so a negative subtick can make a shot slightly older than
    // the limit; its fade is then zero or less.
    if (!shooter || fade <= 0 || !showsPlayer(context, shooter.steamId)) continue;
    const alpha = levelAlpha(shot.z) * fade;
    const moved = displacementOf(dots, shooter.steamId);
    const from = worldToRadar(cal, shot.x, shot.y);
    // The start moves with the shooter's dot. The end gets its own shift: the victim's for a hit,
    // the shooter's again for a miss, which keeps the line parallel to the aim.
    const line = (x: number, y: number, { dx, dy }: { dx: number; dy: number }, lineAlpha: number) => {
      const to = worldToRadar(cal, x, y);
      ctx.globalAlpha = lineAlpha;
      ctx.beginPath();
      ctx.moveTo(from.x + moved.dx, from.y + moved.dy);
      ctx.lineTo(to.x + dx, to.y + dy);
      ctx.stroke();
    };
    let isHit = false;
    for (const { tick: hitTick, attackerSteamId, victimSteamId } of bursts) {
      // Leaving the loop early needs bursts in order of tick. A hit counts for this shot at the
      // same tick or the next one.
      if (hitTick > shot.tick + 1) break;
      if (hitTick < shot.tick || attackerSteamId !== shooter.steamId) continue;
      const victim = ser.find(({ steamId }) => steamId === victimSteamId);
      const at = victim && samplePlayerAt(victim, shot.tick);
      if (!at) continue;
      // No break here: one shot may hurt several players, and each gets a line.
      isHit = true;
      line(at.x, at.y, displacementOf(dots, victimSteamId), 0.9 * alpha);
    }
    if (isHit) continue;
    const reach = missReach(context, shot, shooter.teamNum);
    const yaw = (shot.yaw * Math.PI) / 180;
    line(shot.x + Math.cos(yaw) * reach, shot.y + Math.sin(yaw) * reach, moved, 0.8 * alpha);
  }
  ctx.globalAlpha = 1;
}

/** A missed shot flies past the enemy it was meant for. */
function missReach({ ser, samples }: LayerContext, { x, y, yaw }: Shot, team: number): number {
  const angle = (yaw * Math.PI) / 180;
  let nearest = aimCone;
  let reach = missUnits;
  for (const { steamId, teamNum } of ser) {
    const sample = samples.get(steamId);
    if (teamNum === team || !sample?.alive) continue;
    // Distance along the aim and, below, across it. With yaw 0, an enemy 500 ahead and 50 aside is
    // off by about 0.1, inside the cone, so the reach is 620; at 100 aside it is about 0.2 and the
    // miss flies 900.
    const forward = (sample.x - x) * Math.cos(angle) + (sample.y - y) * Math.sin(angle);
    const aside = Math.abs((sample.y - y) * Math.cos(angle) - (sample.x - x) * Math.sin(angle));
    const off = Math.atan2(aside, forward);
    // `nearest` starts as the cone itself, so one comparison both rejects enemies outside it and
    // keeps the one closest to the aim.
    if (forward <= 0 || off >= nearest) continue;
    nearest = off;
    reach = forward + overshootUnits;
  }
  return reach;
}

const flashSeconds = 0.07;
const peakAlpha = 0.95;
const flashSize = 1.1;
const jitterRange = 0.3;
const muzzleOffset = 1.15;
const spriteHeight = 96;
/**
 * The sprite's measure, 48 pixels. The muzzle lies that far from the left edge, leaving 112 to the
 * right, enough for the middle flame's 2.2 units, about 106 pixels.
 */
const unit = spriteHeight / 2;
/** Wide enough for the middle flame. */
const spriteWidth = 160;

let flashSprite: HTMLCanvasElement | undefined;

function muzzleSprite() {
  if (flashSprite) return flashSprite;
  flashSprite = document.createElement('canvas');
  flashSprite.width = spriteWidth;
  flashSprite.height = spriteHeight;
  const ctx = flashSprite.getContext('2d')!;
  ctx.translate(unit, unit);
  // Overlapping flames add up their light instead of covering each other.
  ctx.globalCompositeOperation = 'lighter';
  const petal = (angle: number, length: number, half: number, alpha: number) => {
    ctx.save();
    ctx.rotate(angle);
    const gradient = ctx.createLinearGradient(0, 0, length * unit, 0);
    gradient.addColorStop(0, `rgba(255,252,242,${alpha})`);
    gradient.addColorStop(0.34, `rgba(255,232,190,${alpha / 2})`);
    gradient.addColorStop(1, 'rgba(255,190,120,0)');
    ctx.fillStyle = gradient;
    ctx.beginPath();
    ctx.moveTo(0, 0);
    // A quadratic curve reaches only half the height of its control point, so twice `half` makes
    // the flame bulge by exactly `half` units.
    ctx.quadraticCurveTo((length * unit) / 2, 2 * half * unit, length * unit, 0);
    ctx.quadraticCurveTo((length * unit) / 2, -2 * half * unit, 0, 0);
    ctx.fill();
    ctx.restore();
  };
  petal(-0.62, 1.3, 0.2, 0.34);
  petal(0.62, 1.3, 0.2, 0.34);
  petal(0, 2.2, 0.5, 0.9);
  const core = ctx.createRadialGradient(0, 0, 0, 0, 0, unit);
  core.addColorStop(0, 'rgba(255,253,246,0.92)');
  core.addColorStop(0.3, 'rgba(255,236,200,0.5)');
  core.addColorStop(0.65, 'rgba(255,200,140,0.16)');
  core.addColorStop(1, 'rgba(255,180,110,0)');
  ctx.fillStyle = core;
  ctx.beginPath();
  ctx.arc(0, 0, unit, 0, 2 * Math.PI);
  ctx.fill();
  return flashSprite;
}

export function drawMuzzleFlashes(context: LayerContext) {
  const { ctx, data, tick, tickrate, levelAlpha, dotR, reducedMotion } = context;
  const dots = playerDotsFor(context);
  const latest = new Map<number, Shot & { time: number }>();
  for (const shot of recentShots(context, flashSeconds)) {
    // Newest first, so the first shot met for a player is the latest: rapid fire shows one flash,
    // not a pile of them.
    if (!latest.has(shot.playerIdx)) latest.set(shot.playerIdx, shot);
  }
  for (const [playerIdx, shot] of latest) {
    const dot = dots.get(data.players[playerIdx]?.steamId ?? '');
    const strength = 1 - (tick - shot.time) / tickrate / flashSeconds;
    const alpha = peakAlpha * strength * levelAlpha(shot.z);
    if (!dot || strength <= 0 || alpha <= 0.01) continue;
    // Seeded by shot and player, so repainting the same shot gives the same turn and size rather
    // than a flicker.
    const random = seededRandom(shot.tick * 31 + playerIdx + 1);
    const turn = reducedMotion ? 0 : (random() - 0.5) * jitterRange;
    const size = reducedMotion ? 1 : 0.92 + 0.16 * random();
    // At full strength and size 1, one sprite unit is 1.43 `dotR`; it shrinks towards 0.94 as the
    // flash dies.
    const scale = (dotR * flashSize * size * (0.85 + 0.45 * strength)) / unit;
    ctx.save();
    ctx.globalAlpha = alpha;
    ctx.globalCompositeOperation = 'lighter';
    ctx.translate(dot.px, dot.py);
    ctx.rotate(headingOf(shot.yaw) + turn);
    // After the rotation x points along the aim, so this moves from the dot's centre out to the
    // muzzle.
    ctx.translate(dotR * muzzleOffset, 0);
    ctx.scale(scale, scale);
    ctx.drawImage(muzzleSprite(), -unit, -unit);
    ctx.restore();
  }
}
