/*
 * Moves clips to a new folder on paper only, with settings in memory and a made-up list of paths,
 * and checks that names and YouTube ids follow.
 */
import { expect, test } from 'vitest';
import type { Settings } from '../../../../shared/records/settings.ts';
import { followMovedClips } from './name-clip.ts';

test('clips of a library that was moved keep their names', async () => {
  let settings: Settings = {
    clipNames: { '/old/Clips/ace.mp4': 'The ace', '/old/Clips/away.mp4': 'Away', '/new/Clips/here.mp4': 'Here' },
    clipYoutubeIds: { '/old/Clips/ace.mp4': 'yt' },
  };
  const store = {
    getSettings: () => settings,
    setSettings: async (changes: Settings) => {
      settings = { ...settings, ...changes };
      return { success: true as const };
    },
  };
  const listed = ['/new/Clips/ace.mp4', '/new/Clips/here.mp4', '/new/Clips/other.mp4'];
  // Only ace.mp4 is found elsewhere: away.mp4 is listed nowhere, and here.mp4 is already in place.
  await followMovedClips(store, listed);
  expect(settings).toEqual({
    clipNames: { '/new/Clips/ace.mp4': 'The ace', '/old/Clips/away.mp4': 'Away', '/new/Clips/here.mp4': 'Here' },
    clipYoutubeIds: { '/new/Clips/ace.mp4': 'yt' },
  });
  const followed = settings;
  await followMovedClips(store, listed);
  // The very same object: a second run stores nothing.
  expect(settings).toBe(followed);
});
