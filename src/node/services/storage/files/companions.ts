/** Of the last ending: whatever follows it belongs to a copy or a move that is under way. */
const nameOf = (file: string) => /^(.+)\.(?:mkv|mka|mp4)/.exec(file)?.[1];

/** The files and folders named after a video, unless another video's longer name fits them better. */
export function companionsOf(video: string, files: readonly string[]): string[] {
  const own = `${nameOf(video)}.`;
  const others = files.flatMap((file) => {
    const name = file.startsWith(video) ? undefined : nameOf(file);
    return name && name.length >= own.length ? `${name}.` : [];
  });
  return files.filter(
    (file) => file.startsWith(own) && !file.startsWith(video) && !others.some((name) => file.startsWith(name)),
  );
}
