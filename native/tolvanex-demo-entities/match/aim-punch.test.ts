import { expect, test } from 'vitest';
import { AimPunch } from './aim-punch.ts';

/**
 * From a real recording: the kick of one shot, and where it had got to when the next one fell. Ticks,
 * then pitch, yaw and their velocities.
 */
test.each([
  { ticks: 5.76, kick: [0, 0, -11.8516, 10.9474], next: [-0.0607, 0.0561] },
  { ticks: 8.08, kick: [-0.1173, 0.0235, -28.408, 11.611], next: [-0.3497, 0.1429] },
  { ticks: 6.4, kick: [-2.3046, -0.0965, -60.762, 6.061], next: [-3.0992, 0.2425] },
  { ticks: 6.4, kick: [-4.3417, 0.8039, -74.41, 2.857], next: [-4.744, 0.3567] },
  { ticks: 26.8, kick: [-4.744, 0.3567, -68.962, -18.956], next: [-0.2929, -0.08] },
])('after $ticks ticks a kick of $kick has settled to $next', ({ ticks, kick, next }) => {
  const [pitch, yaw, pitchVelocity, yawVelocity] = kick as [number, number, number, number];
  const punch = new AimPunch();
  punch.set(1000, pitch, yaw, pitchVelocity, yawVelocity);
  // Asking on the way changes nothing.
  for (let tick = 1000; tick < 1000 + ticks; tick++) punch.at(tick, 64);
  const settled = punch.at(1000 + ticks, 64);
  expect(settled.pitch).toBeCloseTo(next[0]!, 3);
  expect(settled.yaw).toBeCloseTo(next[1]!, 3);
});

test('nothing is left of an old kick', () => {
  const punch = new AimPunch();
  punch.set(1000, -5, 2, -70, 10);
  expect(punch.at(1000 + 4 * 64, 64)).toEqual({ pitch: 0, yaw: 0 });
});
