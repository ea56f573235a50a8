const playlist = /(?:^|[\\/])pov_([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})\.m3u8$/i;

/** The id of a teammate's recording that is stored as a playlist. */
export const segmentedPovId = (path: string): string | null => playlist.exec(path)?.[1]?.toLowerCase() ?? null;

/** The address under which the window plays it. */
export const segmentedPovUrl = (id: string) => `team-stream://${id.toLowerCase()}/pov.mp4`;
