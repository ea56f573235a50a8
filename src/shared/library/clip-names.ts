const spoken = (seconds: number) => {
  const minutes = Math.floor(seconds / 60);
  return minutes > 0 ? `${minutes}m${String(seconds % 60).padStart(2, '0')}s` : `${seconds}s`;
};

type Cut = { videoName: string; startSec: number; endSec: number };

/** Tells where a clip comes from. `stamp` keeps clips of the same seconds apart. */
export function clipFileName({ videoName, startSec, endSec }: Cut, stamp: number): string {
  const start = Math.floor(startSec);
  const end = start + Math.max(1, Math.round(endSec - startSec));
  return `${videoName}_clip_${spoken(start)}-${spoken(end)}_${stamp}.mp4`;
}

/** Reads it again. Other files are clips too, without times. */
export function readClipName(fileName: string): Cut {
  const [, videoName] = /^(.+)_clip_\d+m?\d*s-\d+m?\d*s_\d+\.mp4$/.exec(fileName) ?? [];
  const times = /_clip_(?:(\d+)m)?(\d+)s-(?:(\d+)m)?(\d+)s_/.exec(fileName)?.slice(1) ?? [];
  const [startMinutes = 0, startSeconds = 0, endMinutes = 0, endSeconds = 0] = times.map((text) => Number(text ?? 0));
  return {
    videoName: videoName ?? fileName,
    startSec: startMinutes * 60 + startSeconds,
    endSec: endMinutes * 60 + endSeconds,
  };
}
