import { mediaAddressOf, videoPathOf } from '../../../shared/media-paths.ts';
import { segmentedPovId, segmentedPovUrl } from './segmented-pov.ts';

/** The address that a video element plays, from a library file's `videoSrc` or another address. */
export function playableAddress(source: string): string {
  const povId = segmentedPovId(source);
  if (povId) return segmentedPovUrl(povId);
  return source.startsWith('file://') ? mediaAddressOf(videoPathOf(source)) : source.replaceAll('\\', '/');
}
