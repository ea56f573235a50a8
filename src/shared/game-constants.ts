const defaultTickrate = 64;

export const roundSeconds = 115;
export const bombSeconds = 40;
export const plantSeconds = 3.2;
export const defuseSeconds = 10;
export const defuseWithKitSeconds = 5;
export const fireSeconds = 7;

/** A death counts as traded when its killer dies within this time. */
export const tradeWindowSeconds = 5;

/** Units per second squared. */
export const gravity = 800;

export const overtimeHalfRounds = 3;

/** Rounds in a regular half; wingman halves are shorter. */
export const halfRounds = (playerCount: number) => (playerCount >= 1 && playerCount <= 4 ? 8 : 12);

/** Demos may lack a tickrate, or carry 0. */
export const tickrateOf = ({ tickrate }: { tickrate?: number }) =>
  tickrate && tickrate > 0 ? tickrate : defaultTickrate;
