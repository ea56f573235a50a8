/** Values of saving, finding and recovering recordings. */

const second = 1000;
const minute = 60 * second;

/** Length of a recorded chunk when the chunks themselves don't tell. */
export const usualChunkMs = 3 * second;
