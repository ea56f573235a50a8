import { basename } from 'node:path/win32';

const longestName = 120;
const deviceNames = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;

/** Turns names from outside into file names without an extension, each given only once. */
export class SafeNames {
  private readonly taken = new Set<string>();
  private count = 0;

  /** `name` may be a path of any system; only its last part counts. */
  next(name: string): string {
    this.count++;
    const base =
      basename(name)
        .replace(/\.[^.]*$/, '')
        .replace(/[^\p{L}\p{N}_.-]+/gu, '_')
        .replace(/^[. ]+|[. ]+$/g, '')
        .slice(0, longestName) || `demo_${this.count}`;
    const safe = deviceNames.test(base) ? `_${base}` : base;
    let unique = safe;
    for (let copy = 2; this.taken.has(unique.toLowerCase()); copy++) unique = `${safe}_${copy}`;
    this.taken.add(unique.toLowerCase());
    return unique;
  }
}
