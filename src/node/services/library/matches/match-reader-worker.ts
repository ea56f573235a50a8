/*
 * Reads one batch of matches in its own process and answers once.
 */
import { type MatchFile, readMatchesAhead } from './read-match.ts';

process.once('message', (files: MatchFile[]) => process.send?.(readMatchesAhead(files)));
