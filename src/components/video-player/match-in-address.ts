import { useLocation } from 'react-router';
import type { LibraryVideo } from '../../shared/records/library.ts';
import { idInAddress } from '../app/addresses.ts';
import { useLibraryVideos } from '../app/library-lists.ts';

/** The match that the address names; null when the library has none like it, undefined while that isn't known. */
export function useMatchInAddress(): { id: string | undefined; match: LibraryVideo | null | undefined } {
  const id = idInAddress(useLocation().pathname);
  const videos = useLibraryVideos();
  if (!id || !videos) return { id, match: undefined };
  return { id, match: videos.find((video) => video.id === id || video.path === id) ?? null };
}
