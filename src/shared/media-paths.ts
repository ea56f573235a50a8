/** A library file by its absolute path, as notes and players name it. */
export const videoSrcOf = (videoPath: string) => `file://${videoPath}`;

export const videoPathOf = (videoSrc: string) =>
  videoSrc.startsWith('file://') ? videoSrc.slice('file://'.length) : videoSrc;

/** The address under which the window plays a library file. */
export function mediaAddressOf(videoPath: string): string {
  const path = videoPath.replaceAll('\\', '/').replace(/[%#?]/g, encodeURIComponent);
  return `file-stream://file://${path}`;
}

/** The path behind a media address; undefined when it isn't one. */
export function videoPathOfMediaAddress(address: string): string | undefined {
  // Browsers take the inner `file:` for a host with an empty port, and drop its colon.
  const [, escaped] = /^file-stream:\/\/file:?\/\/(.+)$/s.exec(address) ?? [];
  if (!escaped) return undefined;
  let path: string;
  try {
    path = decodeURIComponent(escaped);
  } catch {
    return undefined;
  }
  const isWindowsPath = /^([a-z]:\/|\/\/)/i.test(path);
  return isWindowsPath ? path.replaceAll('/', '\\') : path;
}

/** What the video of a match may end with; the second has sound alone. */
export const matchEndings = ['.mkv', '.mka'];

const withoutExtension = (path: string) => path.replace(/\.[^.\\/]*$/, '');

/** The match's records lie beside its video, and so does its demo turned into data. */
export const sidecarPathOf = (videoPath: string) => `${withoutExtension(videoPath)}.json`;
export const artifactPathOf = (videoPath: string) => `${withoutExtension(videoPath)}.demo.json.gz`;
