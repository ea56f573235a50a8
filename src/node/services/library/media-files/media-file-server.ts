import { videoPathOfMediaAddress } from '../../../../shared/media-paths.ts';
import { notFound, serveFile } from './serve-file.ts';

/** Lets the window play and show the app's own media, by their `file-stream:` addresses. */
export function serveMediaFiles(folders: () => readonly string[]) {
  return async (request: Request): Promise<Response> => {
    const path = videoPathOfMediaAddress(request.url);
    return path === undefined ? notFound() : serveFile(request, path, folders());
  };
}
