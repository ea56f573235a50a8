/** Times real time at which the video tool reads while CS2 runs. */
export const pacedReadRate = 8;

/** Times real time that copying streams reaches on a plain disk; decides whether starting over pays. */
export const fullSpeedRate = 40;

/** Characters of the video tool's error output kept for messages. */
export const errorTextLength = 4000;

/** Videos whose frame times stay in memory, and on disk. */
export const frameTimesInMemory = 8;
export const frameTimesOnDisk = 200;
