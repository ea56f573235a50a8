/** Values of saving, finding and recovering recordings. */

const second = 1000;
const minute = 60 * second;
const hour = 60 * minute;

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

/** A newest recording this much older than a match has nothing to do with it. */
export const staleAfterMs = 6 * hour;

/** How far around a moment Steam's recorder log is searched: for other apps, and for why a recording stopped. */
export const otherAppMarginMs = 2 * minute;
export const stopWindowMs = 2 * minute;
export const linesNearStop = 12;

/** When a match has run so long, there has to be a recording of it; a first miss is looked at once more. */
export const probeAfterMs = minute;
export const probeRetryMs = 2 * minute;
export const probeLookBackMs = minute;

/** Held matches wait so long for saves to finish, and so long for the next look at the library. */
export const sweepWaitMs = minute;
export const sweepAgainMs = 5 * minute;

/** When missed matches are looked for: after the app's start, after the system's, and again while something is in the way. */
export const catchupAfterStartMs = 3 * second;
export const catchupAfterSystemStartMs = 2 * minute;
export const catchupRetryMs = minute;
