/** Values of finding, fetching and linking demos. */

const second = 1000;
const minute = 60 * second;
const hour = 60 * minute;

/** The queue leaves the start of the app alone. */
export const startupDelayMs = 10 * second;
export const scanEveryMs = 10 * minute;
/** How soon a match that has just ended is looked for again: twice as late each time, until it is no longer fresh. */
export const freshRescanMs = { base: minute, cap: 10 * minute };
export const freshForMs = hour;
/** How soon jobs that wait for the game are looked at again. */
export const deferRecheckMs = 30 * second;

/** After so many failed tries a job is given up until the user asks for it. */
export const mostRetries = 8;
export const retryDelayMs = { base: minute, cap: hour };

/** Unpacked. Whatever claims to be larger was made to fill the drive that Steam records to. */
export const largestDemoBytes = 4 * 2 ** 30;

/** A demo whose match time is known belongs only to a recording that ended this close to it. */
export const linkWindowMs = 6 * hour;

/** Intervals between rounds agree with the demo's within this, and are beyond doubt within that. */
export const coherentIntervalMs = 1500;
export const tightIntervalMs = 400;
export const leastCoherentShare = 0.7;
export const mostMedianIntervalMs = 600;

/** What the player did, seen live and in the demo: at least so many, and such a share of all. */
export const leastPairedEvents = 4;
export const leastEventCoverage = 0.5;
/** Events fall so far outside of what was seen live. */
export const eventSlackMs = 5 * second;

/** Once so many rounds are compared, such a share must have the same winner. */
export const leastComparedWinners = 3;
export const leastWinnerShare = 0.8;
/** A few rounds alone are enough when the times agree this closely. */
export const closeTimeMs = 10 * minute;
