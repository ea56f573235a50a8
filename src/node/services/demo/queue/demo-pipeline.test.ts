/*
 * Runs a real `DemoPipeline` against fakes: settings held in memory, a clock that moves when a
 * test sets `now`, and stages whose outcome `act` decides. A job goes through `runStage`, which
 * calls `act`, notes the stage in `done` and hands back the job at its next stage. The fakes live
 * in module variables that are reset before each test. `finders` and `work` are handed over in
 * `start()`, so a test sets its finders first; `act`, `now`, `stored` and `inLiveMatch` are read
 * at each call and can change while the pipeline runs.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { DemoJob, DemoJobState } from '../../../../shared/records/demo-job.ts';
import type { LibraryVideo } from '../../../../shared/records/library.ts';
import type { Settings } from '../../../../shared/records/settings.ts';
import { mostRetries } from '../tuning.ts';
import type { DemoFinder } from './demo-finder.ts';
import { DemoJobError } from './demo-job-error.ts';
import { DemoPipeline, type JobWork, type StageContext } from './demo-pipeline.ts';

const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() };
/**
 * The order counts: `runStage` takes the entry after the current one, and behind `enrich` there is
 * none, which gives null and ends the job.
 */
const stages = ['resolve', 'download', 'parse', 'enrich'] as const;

let now: number;
let inLiveMatch: boolean;
let stored: Settings;
let finders: DemoFinder[];
let pipeline: DemoPipeline;
/** What a stage does before the job goes on to the next one. */
let act: (job: DemoJob, context: StageContext) => unknown;
let work: JobWork;
/**
 * Written after `act` has succeeded, so a stage that failed or was aborted leaves no entry.
 */
let done: string[];

/**
 * Starts at `download` with an address at hand, so `resolve` is skipped unless a test asks for it.
 */
const job = (name: string, more: Partial<DemoJob> = {}): DemoJob => ({
  jobId: name,
  videoPath: `/library/${name}.mkv`,
  source: 'valve',
  sourceMatchId: name,
  demoUrl: `https://demos/${name}.dem`,
  stage: 'download',
  enqueuedAt: 0,
  ...more,
});

/**
 * May be called twice in one test to play a restart: `stored` outlives the first pipeline and is
 * what the second one finds.
 */
const start = () => {
  pipeline = new DemoPipeline({
    settings: {
      getSettings: () => stored,
      async setSettings(changes) {
        // The clone cuts the tie to the pipeline's own objects: a job it changes without saving
        // stays unchanged here, as it would on disk. The merge is shallow, so `demoJobs` is
        // replaced as a whole.
        stored = { ...stored, ...structuredClone(changes) };
        return { success: true };
      },
    },
    work,
    finders,
    // The one recording that `scan` and `requestConversion` can come upon without a job having
    // been queued for it.
    videosWithoutDemo: async () => [{ path: '/library/new.mkv', metadata: { timestamp: 5 } } as LibraryVideo],
    isInLiveMatch: () => inLiveMatch,
    onStatus() {},
    now: () => now,
    log,
  });
  pipeline.start();
};
const stateOf = (name: string): Partial<DemoJobState> | undefined =>
  pipeline.getStatus().jobs.find(({ videoPath }) => videoPath === `/library/${name}.mkv`);
/**
 * Also satisfied when nothing has begun yet, so it shows only that no job is active at that
 * moment.
 */
const settled = () =>
  vi.waitFor(() => expect(pipeline.getStatus().jobs.some(({ state }) => state === 'active')).toBe(false));

beforeEach(() => {
  vi.clearAllMocks();
  now = 1_000_000;
  inLiveMatch = false;
  stored = {};
  finders = [];
  done = [];
  act = () => {};
  work = {
    async runStage(current, context) {
      await act(current, context);
      done.push(`${current.stage} ${current.sourceMatchId}`);
      const next = stages[stages.indexOf(current.stage) + 1];
      return next ? { ...current, stage: next } : null;
    },
    findDemo: async () => undefined,
    cleanUp: vi.fn<JobWork['cleanUp']>(async () => {}),
  };
});
// Reaches the pipeline started last; a test that starts two has to shut the first one down itself.
afterEach(() => pipeline.shutdown());

test('jobs run one after another, and each stage is kept before it begins', async () => {
  act = ({ videoPath, stage }) => {
    // Checked from inside the stage, where a save that came too late would be caught. A failed
    // expectation rejects the stage, and its entry is then missing from `done`.
    expect(stored.demoJobs!.find((kept) => kept.videoPath === videoPath)).toMatchObject({ stage });
  };
  start();
  await pipeline.enqueue([job('a'), job('b', { stage: 'enrich' })]);
  await vi.waitFor(() => expect(done).toEqual(['download a', 'parse a', 'enrich a', 'enrich b']));
  await vi.waitFor(() => expect(stored.demoJobs).toEqual([]));
  expect(log.error).not.toHaveBeenCalled();
});

test('a restart goes on at the stage that was reached', async () => {
  // `parse` hangs until its signal aborts, which holds the job there for the shutdown. Other
  // stages get `false` back and go on at once.
  act = ({ stage }, { signal }) =>
    stage === 'parse' &&
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(new Error('closing'))));
  start();
  await pipeline.enqueue([job('a')]);
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'active', stage: 'parse' }));
  await pipeline.shutdown();

  act = () => {};
  start();
  // Read right after `start()`, with nothing awaited in between, so the stage can only come from
  // `stored`.
  expect(stateOf('a')).toMatchObject({ state: 'queued', stage: 'parse' });
  pipeline.resumeDeferred();
  await vi.waitFor(() => expect(stored.demoJobs).toEqual([]));
  // A restart from the beginning would show as a second `download a`.
  expect(done).toEqual(['download a', 'parse a', 'enrich a']);
});

// The clock stands at 1,000,000: a pending demo is due 60,000 ms later, at 1,060,000, while
// `retryAfterMs` of 5000 gives 1,005,000. A plain `Error` is shown with a general sentence, not
// its own message. `kept` counts the jobs left in the settings: a permanent failure leaves none,
// though the list still shows it.
test.each<{ error: Error; expected: Partial<DemoJobState>; kept: number }>([
  {
    error: new DemoJobError('pending', 'Not yet'),
    expected: { state: 'waiting-retry', waitKind: 'pending', pendingDemo: true, error: 'Not yet', retryAt: 1_060_000 },
    kept: 1,
  },
  {
    error: new DemoJobError('retryable', 'No line', { retryAfterMs: 5000 }),
    expected: { state: 'waiting-retry', waitKind: 'retryable', retryAt: 1_005_000 },
    kept: 1,
  },
  { error: new Error('a bug'), expected: { state: 'waiting-retry', error: "That didn't work." }, kept: 1 },
  {
    error: new DemoJobError('deferred', 'Busy', { code: 'busy' }),
    expected: { state: 'waiting-retry', waitKind: 'deferred' },
    kept: 1,
  },
  {
    error: new DemoJobError('intervention', 'Sign in', { intervention: 'steam-login' }),
    expected: { state: 'intervention', intervention: 'steam-login' },
    kept: 1,
  },
  {
    error: new DemoJobError('permanent', 'Gone'),
    expected: { state: 'failed', error: 'Gone', canRetry: true },
    kept: 0,
  },
])('$error.kind: $error.message', async ({ error, expected, kept }) => {
  act = () => Promise.reject(error);
  start();
  await pipeline.enqueue([job('a')]);
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject(expected));
  expect(stored.demoJobs).toHaveLength(kept);

  // Asked for again, it goes on from there.
  act = () => {};
  // `now` hasn't moved, so a job that was waiting goes on before its `retryAt` when the user asks.
  expect(await pipeline.requestConversion('/library/a.mkv')).toEqual({ outcome: 'queued', waitingForCs2Exit: false });
  await vi.waitFor(() => expect(done).toEqual(['download a', 'parse a', 'enrich a']));
});

test('a job that keeps failing is given up, but stays in the list', async () => {
  act = () => Promise.reject(new DemoJobError('retryable', 'No line'));
  start();
  await pipeline.enqueue([job('a')]);
  // The job waits `mostRetries` times; the failure after the last wait is the one that gives it
  // up.
  for (let i = 0; i < mostRetries; i++) {
    await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'waiting-retry' }));
    // Setting the variable wakes nothing by itself. Queueing `b` gives the pipeline a reason to
    // look at its jobs again, now that `a` is due.
    now = stateOf('a')!.retryAt!;
    await pipeline.enqueue([job('b', { stage: 'enrich' })]);
    await settled();
  }
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'failed', canRetry: true }));
  // Unlike after a permanent failure, the job given up stays in the settings. `b`, queued again in
  // each round, is there once.
  expect(stored.demoJobs).toMatchObject([{ sourceMatchId: 'a' }, { sourceMatchId: 'b' }]);
});

test('nothing runs beside a live match, and what runs makes way for one', async () => {
  act = (_, { signal }) =>
    new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(new Error('x'))));
  start();
  await pipeline.enqueue([job('a')]);
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'active' }));
  inLiveMatch = true;
  pipeline.gameChanged();
  // The stage rejects with a plain `Error`, yet the job is deferred: that the match stopped it
  // counts for more than what was thrown.
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ waitKind: 'deferred', waitingForCs2Exit: true }));
  await pipeline.enqueue([job('b')]);
  // `b` never began, so it is still queued and merely marked as blocked, while `a` was stopped and
  // waits.
  expect(stateOf('b')).toMatchObject({ state: 'queued', blockedInGame: true });

  act = () => {};
  inLiveMatch = false;
  pipeline.gameChanged();
  // Both jobs have to finish for the list to become empty.
  await vi.waitFor(() => expect(stored.demoJobs).toEqual([]));
});

test('a cancelled job stops, is cleaned up and stays away', async () => {
  // The match has no address yet, so its job begins at `resolve`.
  finders = [{ source: 'valve', recognise: async () => ({ sourceMatchId: 'new' }), findDemoUrl: async () => '' }];
  act = (_, { signal }) =>
    new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(new Error('x'))));
  start();
  await pipeline.scan();
  await vi.waitFor(() => expect(stateOf('new')).toMatchObject({ state: 'active', stage: 'resolve' }));
  expect(await pipeline.cancelVideo('/library/new.mkv', { byUser: true })).toBe(true);
  await vi.waitFor(() => expect(work.cleanUp).toHaveBeenCalledTimes(1));
  // The finder would still recognise the recording; that the list stays empty shows the
  // cancellation is remembered. The second cancel finds nothing and says false.
  await pipeline.scan();
  expect(pipeline.getStatus().jobs).toEqual([]);
  expect(await pipeline.cancelVideo('/library/new.mkv', { byUser: true })).toBe(false);

  act = () => {};
  // Being cancelled holds off scans, not the user's own request.
  expect(await pipeline.requestConversion('/library/new.mkv')).toMatchObject({ outcome: 'queued' });
});

test('a link that is being written can’t be cancelled', async () => {
  // Replaced once the stage runs, by the function that lets it finish.
  let write = () => {};
  act = (_, { onCommit }) => {
    // From here on the job can't be cancelled: `cancelVideo` answers false, the stage runs to its
    // end and nothing is cleaned up.
    onCommit();
    return new Promise<void>((resolve) => (write = resolve));
  };
  start();
  await pipeline.enqueue([job('a', { stage: 'enrich', standalone: true })]);
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'active' }));
  expect(await pipeline.cancelVideo('/library/a.mkv', { byUser: true })).toBe(false);
  write();
  await vi.waitFor(() => expect(stored.demoJobs).toEqual([]));
  expect(pipeline.getStatus().settledStandalone).toEqual(['/library/a.mkv']);
  expect(work.cleanUp).not.toHaveBeenCalled();
});

test('the demo of a fresh match is looked for again and again, until it is there', async () => {
  vi.useFakeTimers();
  // Runs after a failed test too, so the fake clock doesn't leak into the next one.
  onTestFinished(() => void vi.useRealTimers());
  let isPublished = false;
  const recognise = vi.fn(async () => (isPublished ? { sourceMatchId: 'new' } : null));
  finders = [{ source: 'valve', recognise, findDemoUrl: async () => '' }];
  start();
  // At the start, a minute later, then after two and four more.
  await vi.advanceTimersByTimeAsync(8 * 60_000);
  // The looks fall at minutes 0, 1, 3 and 7. `now` stands still all the while, so it is the timers
  // that bring them about.
  expect(recognise).toHaveBeenCalledTimes(4);
  isPublished = true;
  // This leads to minute 18; if the waits go on doubling, the next look falls at minute 15.
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(done).toEqual(['resolve new', 'download new', 'parse new', 'enrich new']);
});

test('a dropped demo takes the place of a download', async () => {
  act = ({ stage }, { signal }) =>
    stage === 'download' && new Promise((_, reject) => signal.addEventListener('abort', () => reject(new Error('x'))));
  start();
  await pipeline.enqueue([job('a')]);
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'active' }));
  // The same recording under another job id. `local` as its match tells its entries in `done` from
  // those of the download it replaces.
  const dropped = job('a', { jobId: 'dropped', source: 'manual', sourceMatchId: 'local', stage: 'parse' });
  await pipeline.enqueue([dropped]);
  await vi.waitFor(() => expect(done).toEqual(['parse local', 'enrich local']));
  // The aborted download isn't logged as an error.
  expect(log.error).not.toHaveBeenCalled();
});

test('a match that got its demo another way waits for no other one', async () => {
  act = ({ sourceMatchId }) =>
    Promise.reject(new DemoJobError(sourceMatchId === 'a' ? 'pending' : 'permanent', 'No demo'));
  start();
  // `a` ends up waiting and `b` failed, so both kinds are cleared below. `c` fails as well but
  // isn't cleared, and has to remain.
  await pipeline.enqueue([job('a'), job('b'), job('c')]);
  await vi.waitFor(() =>
    expect(pipeline.getStatus().jobs.map(({ state }) => state)).toEqual(['waiting-retry', 'failed', 'failed']),
  );
  for (const name of ['a', 'b']) await pipeline.clearSupersededTarget(`/library/${name}.mkv`);
  expect(pipeline.getStatus().jobs).toMatchObject([{ videoPath: '/library/c.mkv' }]);
});

test.each([
  { name: 'no source knows it', found: null, expected: { outcome: 'unclassified' } },
  {
    name: 'its demo has expired',
    found: { unavailable: 'Expired' },
    expected: { outcome: 'unavailable', reason: 'Expired' },
  },
  { name: 'it has one', found: { sourceMatchId: 'm' }, expected: { outcome: 'queued', waitingForCs2Exit: false } },
])('a match is asked for: $name', async ({ found, expected }) => {
  // What the finder answers decides the outcome: null, a sentence or a match.
  finders = [{ source: 'valve', recognise: async () => found, findDemoUrl: async () => '' }];
  start();
  expect(await pipeline.requestConversion('/library/new.mkv')).toEqual(expected);
});

// `former` is the job that fails, `demo` what is found on disk afterwards, and `expected` the job
// its first new stage receives. Null means that it can't be revived.
test.each<{ name: string; former: DemoJob; demo?: string; expected: Partial<DemoJob> | null }>([
  { name: 'a Valve demo is downloaded again', former: job('a'), expected: { stage: 'download' } },
  {
    name: 'a FACEIT address has expired',
    former: job('a', { source: 'faceit' }),
    expected: { stage: 'resolve', demoUrl: undefined },
  },
  {
    name: 'a demo on disk is read again',
    former: job('a'),
    demo: '/a.dem',
    expected: { stage: 'parse', demoFilePath: '/a.dem' },
  },
  { name: "the user's file is gone", former: job('a', { source: 'manual', localDemo: true }), expected: null },
])('retrying: $name', async ({ former, demo, expected }) => {
  act = () => Promise.reject(new DemoJobError('permanent', 'Broken'));
  start();
  await pipeline.enqueue([former]);
  await vi.waitFor(() => expect(stateOf('a')).toMatchObject({ state: 'failed', canRetry: true }));
  const seen: DemoJob[] = [];
  act = (current) => seen.push(current);
  // Set after the failure, on the object the pipeline already holds, so it is there when `requeue`
  // looks for the demo.
  work.findDemo = async () => demo;
  expect(await pipeline.requeue('/library/a.mkv')).toBe(expected ? 'revived' : 'gone');
  if (expected) await vi.waitFor(() => expect(seen[0]).toMatchObject(expected));
  else expect(stateOf('a')).toMatchObject({ state: 'failed', canRetry: false });
});
