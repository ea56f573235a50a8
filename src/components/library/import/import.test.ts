/*
 * Checks the words for import results and received items from tables, and the queue of the runner
 * with a real notice store and a fake import. The fake lets the test decide when the first import
 * ends.
 */
import { expect, test } from 'vitest';
import { NoticeStore } from '../../notices/notice-store.ts';
import { importOutcome, type ImportResult } from './import-outcome.ts';
import { ImportRunner } from './import-runner.ts';
import { receivedLabel } from './received-label.ts';

/**
 * A result in which nothing happened; each case sets just what it is about.
 */
const result = (more: Partial<ImportResult> = {}): ImportResult => ({
  started: 0,
  discovered: 0,
  skipped: 0,
  archiveCount: 0,
  archiveDemoCount: 0,
  archiveErrors: [],
  packageCount: 0,
  packageErrors: [],
  videoPaths: [],
  ...more,
});
const broken = { archiveName: 'old.zip', message: 'It is damaged.' };

// In the second case 1 + 2 - 1 = 2 files are missed, which makes it a warning although a demo
// began.
test.each<{ name: string; facts: Partial<ImportResult>; says: string | undefined }>([
  { name: 'all begun', facts: { started: 2, discovered: 2 }, says: 'info: Importing 2 demos' },
  {
    name: 'some unreadable',
    facts: { started: 1, discovered: 2, archiveErrors: [broken] },
    says: 'warning: Importing 1 demo',
  },
  { name: 'a damaged archive', facts: { archiveErrors: [broken] }, says: "error: Couldn't import old.zip" },
  { name: 'no demo inside', facts: { archiveCount: 1 }, says: 'info: Nothing to import' },
  { name: 'packages alone', facts: { packageCount: 1 }, says: undefined },
])('an import with $name', ({ facts, says }) => {
  const told = importOutcome(result(facts));
  // Without a notice `told` is undefined and is compared as it is.
  expect(told && `${told.tone}: ${told.title}`).toBe(says);
});

test('imports run one after the other, and a failed one is told in plain words', async () => {
  const notices = new NoticeStore();
  const told = () => notices.list().map(({ title, detail }) => `${title} (${detail})`);
  // Held open so that the second import arrives while the first is running.
  const first = Promise.withResolvers<ImportResult>();
  const calls: string[][] = [];
  const runner = new ImportRunner({
    notices,
    importFiles(paths) {
      calls.push(paths);
      return calls.length === 1 ? first.promise : Promise.reject(new Error('ENOENT'));
    },
  });
  const files = (...paths: string[]) => paths.map((path) => Promise.resolve(path));
  void runner.import(files('/a.dem'));
  // Lets the first import begin. Without this turn it would have no notice yet that the second
  // could update.
  await Promise.resolve();
  const last = runner.import(files('/b.dem', '/c.dem'));
  expect(told()).toEqual(['Preparing 1 file (2 files wait for their turn.)']);
  first.resolve(result({ started: 1, discovered: 1, videoPaths: ['/a.mkv'] }));
  await last;
  expect(calls).toEqual([['/a.dem'], ['/b.dem', '/c.dem']]);
  // The later notice comes first. The raw error is kept apart from the plain title, and the single
  // video path is passed on.
  expect(notices.list()).toMatchObject([
    { title: "Couldn't import demos", rawError: 'ENOENT' },
    { title: 'Importing 1 demo', videoPath: '/a.mkv' },
  ]);
});

const contents = { demoOnly: false, audioOnly: false, hasReplay: true };
test.each([
  { item: { outcome: 'merged', addedNotes: 0, senderName: 'Marek' }, says: 'Already here, no new notes' },
  { item: { outcome: 'merged', addedNotes: 2, senderName: 'Marek' }, says: '2 new notes from Marek' },
  { item: { outcome: 'new', addedNotes: 1, contents }, says: 'POV and 2D ready' },
  {
    item: { outcome: 'new', addedNotes: 0, senderName: 'Marek', contents: { ...contents, audioOnly: true } },
    says: '2D replay ready, from Marek',
  },
] as const)('$says', ({ item, says }) => expect(receivedLabel(item)).toBe(says));
