/** Values of saving, finding and recovering recordings. */

const second = 1000;

/** Length of a recorded chunk when the chunks themselves don't tell. */
export const usualChunkMs = 3 * second;

/** The recorder finishes the chunk with the end of a match a moment after it. */
export const lastChunkWaitMs = 7 * second;

/** Bytes a second of plain copies while CS2 runs. */
export const pacedBytesPerSecond = 32 * 1024 * 1024;
export const copyBlockBytes = 4 * 1024 * 1024;

/** Programs can't hold more files open than this on every Windows, and the video tool opens all chunks at once. */
export const mostOpenFiles = 1900;

/** What has to stay free on the drive beside the video itself. */
export const spareBytes = 16 * 1024 * 1024;

/** After so many failed tries, or launches that didn't live to its end, a save is given up and its chunks are freed. */
export const mostFailures = 3;
export const mostAttempts = 6;
