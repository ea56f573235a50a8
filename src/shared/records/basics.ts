export type Side = 'CT' | 'T';

export type GameMode = 'competitive' | 'wingman';

/** World units, or degrees where the field holds angles: x pitch, y yaw, z roll. */
export type Vector = { x: number; y: number; z: number };

export type TickSpan = { startTick: number; endTick: number };
