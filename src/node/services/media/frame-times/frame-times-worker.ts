/*
 * Answers one message, a video's path, with its frame times.
 */
import { readFrameTimes } from './matroska-frame-times.ts';

process.once('message', (videoPath: string) => process.send?.(readFrameTimes(videoPath)));
