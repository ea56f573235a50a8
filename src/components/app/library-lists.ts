import {
  applyUpdate,
  latestMatchFirst,
  type ListRules,
  type ListUpdate,
  newestFirst,
} from '../../shared/library/list-updates.ts';
import type { LibraryClip, LibraryNotes, LibraryVideo } from '../../shared/records/library.ts';
import { client } from './rpc/procedures.ts';
import { sharedSubscription } from './shared-subscription.ts';

/** Takes the updates of a list and passes on the whole list. Entries that haven't changed stay the same objects. */
function wholeList<Entry>(rules: ListRules<Entry>, onData: (list: readonly Entry[]) => void) {
  let list: readonly Entry[] = [];
  return (update: ListUpdate<Entry>) => onData((list = applyUpdate(list, update, rules)));
}

/** Every match of the library, newest first; null until the list is there. */
export const useLibraryVideos = sharedSubscription<readonly LibraryVideo[]>('video.list', ({ onData, onError }) =>
  client.video.list.subscribe(undefined, { onData: wholeList(newestFirst, onData), onError }),
);

export const matchWithId = (videos: readonly LibraryVideo[], id: string) =>
  videos.find((video) => video.id === id || video.path === id);

/** Every clip, newest first. */
export const useLibraryClips = sharedSubscription<readonly LibraryClip[]>('video.clips', ({ onData, onError }) =>
  client.video.clips.subscribe(undefined, { onData: wholeList(newestFirst, onData), onError }),
);

/** The notes of every match that has any, the latest match first. */
export const useLibraryNotes = sharedSubscription<readonly LibraryNotes[]>('notes.list', ({ onData, onError }) =>
  client.notes.list.subscribe(undefined, { onData: wholeList(latestMatchFirst, onData), onError }),
);
