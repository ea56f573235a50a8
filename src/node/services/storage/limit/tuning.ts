const second = 1000;
const minute = 60 * second;

/** Kept free on the drive: the video of a long match. */
export const videoRoomGB = 5;
/** What a match takes without its picture, at most. */
export const matchRoomGB = 0.25;

export const checkEveryMs = 10 * minute;
/** After a changed setting: a slider that was let go too early can still be put right. */
export const settingsPauseMs = 5 * second;
/** After files came or went, which they rarely do alone. */
export const filesPauseMs = 3 * second;

/** A video that was written or watched so lately is in use. */
export const writtenWithinMs = 2 * minute;
export const watchedWithinMs = 10 * minute;
/** Before a match that couldn't be cleared is tried again. */
export const tryAgainMs = 30 * minute;
