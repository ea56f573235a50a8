/*
 * Draws what kills and hits leave on the radar: a fading line from attacker to victim, a cross
 * where the victim fell, and a number that rises as it fades. Rows are chosen by their age at the
 * context's tick, and rows of players hidden by fog are skipped. Lines and numbers shift with dots
 * that were moved out of a stack, so the dots need their final places first; crosses stay at the
 * recorded position.
 */
import { worldToRadar } from '../../../../shared/maps/radar-calibration.ts';
import { samplePlayerAt } from '../../../../shared/replay/player-series.ts';
import { type LayerContext, showsPlayer } from './layer-context.ts';
import { displacementOf, playerDotsFor } from './player-dots.ts';
import { sideInRound } from './side-in-round.ts';
import { inDevicePixels, stampText, textSprite } from '../labels/text-sprites.ts';

const killLineSeconds = 1.6;
const damageSeconds = 1;
const markGrowSeconds = 0.25;

export function drawKillLines(context: LayerContext) {
  const { ctx, kills, cal, tick, tickrate, rpx, markerScale, palette } = context;
  const dots = playerDotsFor(context);
  const rgb = palette.mode === 'light' ? '20,22,22' : '255,255,255';
  ctx.lineWidth = Math.max(2 * markerScale, rpx(1));
  for (const { tick: killTick, attackerSteamId, victimSteamId, attackerPos, victimPos } of kills) {
    const age = (tick - killTick) / tickrate;
    if (!attackerPos || !victimPos || age < 0 || age > killLineSeconds) continue;
    // One visible end is enough for the line. While fog is active, a missing attacker counts as
    // hidden.
    if (!showsPlayer(context, attackerSteamId) && !showsPlayer(context, victimSteamId)) continue;
    // Only the attacker's end follows a moved dot; the victim's end stays where the kill was
    // recorded.
    const { dx, dy } = displacementOf(dots, attackerSteamId);
    const from = worldToRadar(cal, attackerPos.x, attackerPos.y);
    const to = worldToRadar(cal, victimPos.x, victimPos.y);
    // A kill 64 ticks ago at 64 ticks a second has age 1, so strength is 0.375 and the victim's
    // end is drawn at about 0.32.
    const strength = 1 - age / killLineSeconds;
    const gradient = ctx.createLinearGradient(from.x + dx, from.y + dy, to.x, to.y);
    gradient.addColorStop(0, `rgba(${rgb},${0.12 * strength})`);
    gradient.addColorStop(1, `rgba(${rgb},${0.85 * strength})`);
    ctx.strokeStyle = gradient;
    ctx.beginPath();
    ctx.moveTo(from.x + dx, from.y + dy);
    ctx.lineTo(to.x, to.y);
    ctx.stroke();
  }
}

export type DeathMark = { tick: number; victimSteamId: string; radarX: number; radarY: number; round: number };

/** Crosses where players died. Answers where they are, for the pointer. */
export function drawDeathMarks(context: LayerContext): DeathMark[] {
  const { ctx, kills, ser, samples, cal, data, tick, tickrate, tint, palette, dotR, markerScale, levelAlpha } = context;
  const marks: DeathMark[] = [];
  for (const { tick: killTick, victimSteamId, victimPos } of kills) {
    // A victim whose sample is still alive gets no cross, so a cross and a living dot never show
    // together for one player.
    if (killTick > tick || !victimPos || samples.get(victimSteamId)?.alive) continue;
    if (!showsPlayer(context, victimSteamId)) continue;
    const victim = ser.find(({ steamId }) => steamId === victimSteamId);
    const side = victim ? sideInRound(context, victim.teamNum) : 'T';
    // The cross grows from half to full size in a quarter of a second: 8 ticks at 64 a second give
    // growth 0.5, or three quarters of the size. Dividing by the root of two makes each arm, not
    // its x and y share, that long.
    const growth = Math.min(1, (tick - killTick) / tickrate / markGrowSeconds);
    const half = (dotR * 0.85 * (0.5 + 0.5 * growth)) / Math.SQRT2;
    const { x, y } = worldToRadar(cal, victimPos.x, victimPos.y);
    ctx.globalAlpha = (tint?.alpha ?? 0.85) * levelAlpha(victimPos.z);
    ctx.strokeStyle = tint?.hex ?? (side === 'CT' ? palette.ct : palette.t);
    ctx.lineWidth = 3 * markerScale;
    ctx.lineCap = 'round';
    ctx.beginPath();
    ctx.moveTo(x - half, y - half);
    ctx.lineTo(x + half, y + half);
    ctx.moveTo(x + half, y - half);
    ctx.lineTo(x - half, y + half);
    ctx.stroke();
    marks.push({ tick: killTick, victimSteamId, radarX: x, radarY: y, round: data.round.round });
  }
  ctx.lineCap = 'butt';
  ctx.globalAlpha = 1;
  return marks;
}

/** What each hit took, rising from its victim. */
export function drawDamageNumbers(context: LayerContext) {
  const { ctx, bursts, ser, cal, tick, tickrate, palette, rpx, dotR, nameFont, labelScale, markerScale, scale } =
    context;
  const dots = playerDotsFor(context);
  for (const { tick: hitTick, victimSteamId, dmg } of bursts) {
    const share = (tick - hitTick) / tickrate / damageSeconds;
    if (share < 0 || share > 1 || !showsPlayer(context, victimSteamId)) continue;
    const victim = ser.find(({ steamId }) => steamId === victimSteamId);
    // Sampled at the tick of the hit, so the number stays where the hit landed while the victim
    // walks on.
    const sample = victim && samplePlayerAt(victim, hitTick);
    if (!sample) continue;
    const { dx, dy } = displacementOf(dots, victimSteamId);
    const at = worldToRadar(cal, sample.x, sample.y);
    const size = Math.max((rpx(11) * labelScale) / markerScale, 0.95 * nameFont);
    ctx.globalAlpha = context.levelAlpha(sample.z) * (1 - share);
    inDevicePixels(context, ({ x, y }) => {
      const text = textSprite(`-${dmg}`, {
        font: `700 ${Math.round(size * scale)}px ${palette.fontSans}`,
        color: palette.bad,
        halo: palette.nameHalo,
        haloWidth: Math.max(3 * labelScale, 0.24 * size) * scale,
      });
      const left = x(at.x + dx + 1.6 * dotR) - (text.inkRight - text.inkLeft) / 2;
      // Climbs from 4 to 16 screen pixels over its one second, on top of a gap of 1.3 `dotR` that
      // clears the dot.
      stampText(ctx, text, left, y(at.y + dy - 1.3 * dotR - rpx(4 + 12 * share)));
    });
  }
  ctx.globalAlpha = 1;
}
