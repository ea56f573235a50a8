type Options = {
  /** Start there, in seconds. */
  time?: number;
  play?: true;
  note?: string;
  /** Join this live session. */
  live?: string;
  recap?: 'session';
  replay?: 'full';
};

/** A match on the review page. An id may be a whole path, with blanks, slashes, `#`, `?` and `%` in it. */
export function reviewAddress(videoId: string, options: Options = {}): string {
  const query = new URLSearchParams(Object.entries(options).map(([name, value]) => [name, String(value)]));
  return `/review/${encodeURIComponent(videoId)}${query.size > 0 ? `?${query}` : ''}`;
}

/** What a clicked notification opens. */
export function notifiedAddress(videoId: string, timeSeconds: number | undefined, recap: boolean): string {
  if (recap) return reviewAddress(videoId, { recap: 'session' });
  return reviewAddress(videoId, timeSeconds && timeSeconds > 0 ? { time: Math.floor(timeSeconds) } : {});
}

/** The id at the end of an address, as it was put there: the router's own parameters confuse `%2F` with a slash. */
export function idInAddress(pathname: string): string | undefined {
  const [, , id] = pathname.split('/');
  try {
    return id ? decodeURIComponent(id) : undefined;
  } catch {
    return undefined;
  }
}
