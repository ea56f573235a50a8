import { videoPathOfMediaAddress } from '../../../../shared/media-paths.ts';
import type { MediaHandler } from '../../../shell/desktop-shell.ts';
import { notFound, serveFile } from './serve-file.ts';

/** Lets the window play and show the app's own media, by their `file-stream:` addresses. */
export function serveMediaFiles(folders: () => readonly string[]): MediaHandler {
  return async (request) => {
    const path = videoPathOfMediaAddress(request.url);
    return path === undefined ? notFound() : serveFile(request, path, folders());
  };
}
