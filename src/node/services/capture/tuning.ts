/** Values of saving, finding and recovering recordings. */

const second = 1000;
const minute = 60 * second;
const hour = 60 * minute;

/** Length of a recorded chunk when the chunks themselves don't tell. */
export const usualChunkMs = 3 * second;

/** The recorder finishes the chunk with the end of a match a moment after it. */
export const lastChunkWaitMs = 7 * second;
export const lastChunkPauseMs = second;

/** The game reports the end of a match a little late: a chunk that begins only in this time shows nothing of it. */
export const endDelayMs = 500;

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

/** While Steam is set not to record, its settings are read again so often. */
export const settingAgainMs = minute;

/** Held matches wait so long for saves to finish, and so long for the next look at the library. */
export const sweepWaitMs = minute;
export const sweepAgainMs = minute / 2;

/** When missed matches are looked for: after the app's start, after the system's, and again while something is in the way. */
export const catchupAfterStartMs = 3 * second;
export const catchupAfterSystemStartMs = 2 * minute;
export const catchupRetryMs = minute;

/** New footage goes on with an earlier match that ended so shortly before it; chunks of both may overlap. */
export const continuationGapMs = 15 * minute;
export const continuationOverlapMs = minute;

/** Listening to the game, and telling its matches. */

/** The port of a fresh game config. */
export const usualGamePort = 59_889;
export const mostPostBytes = 2 * 1024 * 1024;
export const bindTries = 5;
export const bindPauseMs = 2 * second;
/** The window waits no longer than this for a port that another program holds. */
export const heldPortWaitMs = second;

/** Longer than the game is ever silent: a connection closed between two posts would cost the second. */
export const keepAliveMs = minute;

/** By so much a PC sets its clock when it has asked the network; less isn't worth a thought. */
export const leastClockStepMs = 100;
export const mostClockStepMs = minute;

/** Matches give out no more money than this; practice servers do. */
export const mostMatchMoney = 16_000;

/** Played before a match begins anew: a knife round, or the first rounds of a false start. */
export const mostTrialPoints = 3;

/** What was live for less was no match. After a lost connection little of one may be left. */
export const shortestMatchMs = 15 * second;

/** Steam finishes its last chunk after the game has closed. */
export const closedGameWaitMs = 5 * second;

/** An app that was gone for no longer than this goes on with the match that it followed. */
export const resumeWithinMs = 10 * minute;
/** After that, only as many more as its new rounds can have taken. */
export const longestRoundMs = 3 * minute;

/** A match goes on for a while after the last event that the app has seen. */
export const unseenEndMs = 15 * second;

/** Live events that no save has come for are kept so long. */
export const keptSnapshotMs = 7 * 24 * hour;

/** Looking for the game among all processes: without a sign of it, after a post, and while it runs, for its id may have gone to another program. */
export const idleScanMs = 30 * second;
export const expeditedScanMs = second;
export const pidRecheckMs = minute;
export const monitorTickMs = second;

export const watchdogMs = 30 * second;
/** The game posts at least every 10 s. */
export const silenceMs = minute;

/** Steam's notes on a match agree with the live ones this closely. */
export const sameEventMs = 3 * second;
export const timelineMarginMs = 30 * second;
/** A match of Steam's timeline that hardly overlaps may still begin and end this close to the live one. */
export const sameMatchMs = 30 * second;
