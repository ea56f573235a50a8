export type FfmpegProgress = {
  /** Seconds of output written. */
  doneSec: number;
  /** The same as hours:minutes:seconds. */
  timemark: string;
  /** 0 to 100; missing when the run doesn't know its length. */
  percent?: number;
  writtenBytes: number;
  frames: number;
  currentFps: number;
  currentKbps: number;
  /** Times real time. */
  speed: number;
};

/** Reads the blocks of `name=value` lines that `-progress` writes. Values may be `N/A`. */
export function createProgressReader(totalSec: number | undefined) {
  let values: Record<string, string | undefined> = {};
  const numberOf = (name: string) => Number.parseFloat(values[name] ?? '') || 0;

  /** Gives a report at the end of each block. */
  return function readLine(line: string): FfmpegProgress | undefined {
    const [name = '', value = ''] = line.split('=', 2);
    if (name !== 'progress') {
      values[name] = value.trim();
      return undefined;
    }
    const doneSec = Math.max(0, numberOf('out_time_us') / 1e6);
    const progress: FfmpegProgress = {
      doneSec,
      timemark: timemark(doneSec),
      percent: totalSec ? Math.min(100, (doneSec / totalSec) * 100) : undefined,
      writtenBytes: numberOf('total_size'),
      frames: numberOf('frame'),
      currentFps: numberOf('fps'),
      currentKbps: numberOf('bitrate'),
      speed: numberOf('speed'),
    };
    values = {};
    return progress;
  };
}

function timemark(seconds: number) {
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0');
  return `${two(seconds / 3600)}:${two((seconds / 60) % 60)}:${(seconds % 60).toFixed(2).padStart(5, '0')}`;
}
