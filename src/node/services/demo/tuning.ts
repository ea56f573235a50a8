/** Values of finding, fetching and linking demos. */

const second = 1000;
const minute = 60 * second;
const hour = 60 * minute;

/** The queue leaves the start of the app alone. */
export const startupDelayMs = 10 * second;
export const scanEveryMs = 10 * minute;
/** How soon a match that has just ended is looked for again: twice as late each time. */
export const freshRescanMs = { base: minute, cap: 10 * minute };
/** How soon jobs that wait for the game are looked at again. */
export const deferRecheckMs = 30 * second;

/** After so many failed tries a job is given up until the user asks for it. */
export const mostRetries = 8;
export const retryDelayMs = { base: minute, cap: hour };

/** A demo whose match time is known belongs only to a recording that ended this close to it. */
export const linkWindowMs = 6 * hour;
