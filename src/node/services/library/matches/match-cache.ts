/*
 * Keeps the list of matches between runs in one file, so that unchanged matches needn't be read
 * again at the next start. `load` fills `saved`, and `save` measures later lists against it to
 * decide whether writing is worth it. A file that can't be used only means that the matches are
 * read anew.
 */
import { readFile, stat } from 'node:fs/promises';
import { type KeptVideo, keptVideo, type VideoParts } from '../../../../shared/library/kept-video.ts';
import type { AppLog } from '../../logging/app-log.ts';
import { isMissingError } from '../../storage/files/is-there.ts';
import { writeFileSafely } from '../../storage/files/write-file.ts';
import type { KnownEntries } from '../lists/watched-list.ts';

type Needs = { path: string; log: AppLog };
type Header = {
  build: string;
  matches: { key: string; version: string; facts: VideoParts['facts']; length: number }[];
};

/** So many may be read again at the next start: to write the file for each would take longer. */
const changesKept = 30;

/** What the list told of each match when the app last looked: a header line, then the matches' texts. */
export class MatchCache {
  /**
   * What the file is taken to hold. It stays as it is when `save` skips writing, so small changes
   * add up until they are worth a write.
   */
  private saved: KnownEntries<KeptVideo> = new Map();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  async load(): Promise<KnownEntries<KeptVideo>> {
    const { path, log } = this.needs;
    try {
      const content = await readFile(path);
      // JSON text escapes line breaks inside strings, so the first one ends the header.
      const headerEnd = content.indexOf('\n');
      const { build, matches } = JSON.parse(content.toString('utf8', 0, headerEnd)) as Header;
      if (build !== (await thisBuild())) return new Map();
      let at = headerEnd + 1;
      for (const { key, version, facts, length } of matches) {
        // Lengths are in bytes and the texts follow one another without a gap. With the texts
        // starting at 100 and lengths of 40 and 60, the parts are 100 to 140 and 140 to 200.
        this.saved.set(key, { version, entry: keptVideo({ facts, markers: content.subarray(at, (at += length)) }) });
      }
      // `subarray` stops quietly at the end of the content, so a shortened file shows only here.
      if (at !== content.length) throw new Error('it is cut off');
    } catch (error) {
      // Drops what was read before the failure, so that no half-filled list is used.
      this.saved = new Map();
      if (!isMissingError(error)) log.warn(`The matches are read anew, ${path} can't be used:`, error);
    }
    return this.saved;
  }

  save(known: KnownEntries<KeptVideo>) {
    const { path, log } = this.needs;
    const isSaved = (key: string) => this.saved.get(key)?.version === known.get(key)?.version;
    // Keys from both sides, so that matches that are gone count too. A changed match is in both
    // and counts twice.
    const changes = [...known.keys(), ...this.saved.keys()].filter((key) => !isSaved(key));
    if (changes.length <= changesKept) return;
    this.saved = known;
    // Files without an entry aren't written, and are looked at again at the next start.
    const entries = [...known].flatMap(([key, { version, entry }]) => (entry ? { key, version, entry } : []));
    void thisBuild()
      .then((build) => {
        const matches = entries.map(({ key, version, entry }) => ({
          key,
          version,
          facts: entry.parts.facts,
          length: entry.parts.markers.length,
        }));
        const header = Buffer.from(`${JSON.stringify({ build, matches } satisfies Header)}\n`);
        // The texts must follow in the order of the header's matches, since `load` finds them by
        // adding up lengths.
        return writeFileSafely(path, Buffer.concat([header, ...entries.map(({ entry }) => entry.parts.markers)]));
      })
      .catch((error) => log.warn('Could not keep the list of matches for the next start:', error));
  }
}

/** Another build may see matches differently. */
async function thisBuild() {
  const { mtimeMs, size } = await stat(import.meta.filename);
  return `${mtimeMs} ${size}`;
}
