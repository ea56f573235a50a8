/*
 * Drives ReplayViewModel through its public switches and compares both the view it ends in and
 * what it told its host. Every host call is written as one string into a single list, so the order
 * between usage events and live messages is checked too. The table covers setReplayView, and the
 * two tests after it follow the overlay and the keys through several steps.
 */
import { expect, test } from 'vitest';
import { type ReplayView, type ReplayViewState, ReplayViewModel, type ViewMethod, viewOf } from './replay-view.ts';

/**
 * `host` is spread last, so a case can add locks or replace a recorder; `initial` is laid over the
 * model's defaults.
 */
function setUp(host: Record<string, unknown> = {}, initial?: Partial<ReplayViewState>) {
  const told: string[] = [];
  const tell = (what: string) => (value?: unknown) => void told.push(`${what} ${String(value)}`);
  const model = new ReplayViewModel(
    {
      onExit: tell('exit'),
      sendLiveView: tell('live'),
      // Joined with spaces, an event reads like 'REPLAY_TOGGLED true rail'.
      capture: (event, { enabled, method }) => told.push([event, enabled, method].join(' ')),
      ...host,
    },
    initial,
  );
  return { model, told, view: () => viewOf(model.get()) };
}

type Case = {
  name: string;
  initial?: Partial<ReplayViewState>;
  host?: Record<string, unknown>;
  view: ReplayView;
  method?: ViewMethod;
  /**
   * Needed only where the view asked for isn't the one reached, as when it is locked; otherwise
   * `view` is expected.
   */
  shows?: ReplayView;
  told: string[];
};

/**
 * Mode and board keep their defaults, 'overlay' and '2d'.
 */
const off = { shown: false };
const full = { mode: 'full', board: '3d' } as const;

test.each<Case>([
  { name: 'from off to the board', initial: off, view: '2d', told: ['REPLAY_TOGGLED true rail', 'live 2d'] },
  { name: 'between boards', initial: full, view: '2d', told: ['live 2d'] },
  { name: 'back to the recording', initial: full, view: 'pov', told: ['REPLAY_TOGGLED false rail', 'live pov'] },
  { name: 'asked by a live session', initial: off, view: '3d', method: 'live', told: [] },
  { name: 'locked', initial: off, host: { viewLocked: true }, view: '2d', shows: 'pov', told: [] },
  { name: 'locked to a live session', host: { viewLocked: true }, view: '2d', method: 'live', told: [] },
  {
    name: 'leaving the full board alone',
    host: { lockFull2d: true },
    initial: full,
    view: 'pov',
    told: ['exit undefined'],
  },
])('switching the view: $name', ({ initial, host, view, method, shows = view, told }) => {
  const page = setUp(host, initial);
  // An undefined method falls back to 'rail', which is why that word appears in the expected
  // events.
  page.model.setReplayView(view, method);
  expect(page.view()).toBe(shows);
  expect(page.told).toEqual(told);
});

test('the map comes back over the recording after the full board', () => {
  const { model, told } = setUp({}, full);
  model.setReplayView('pov');
  // Forgets what the first switch told, so that only the overlay's own messages are compared.
  told.length = 0;
  model.toggleOverlay();
  expect(model.get()).toMatchObject({ shown: true, mode: 'overlay' });
  expect(told).toEqual(['REPLAY_TOGGLED true rail', 'live pov']);
});

test('the map key turns the board on without changing its size, then changes the size', () => {
  const { model, told, view } = setUp({}, off);
  model.toggleMapMode();
  expect(model.get()).toEqual({ shown: true, mode: 'overlay', board: '2d' });
  model.toggleMapMode();
  expect(view()).toBe('2d');
  model.toggleReplay();
  expect(view()).toBe('pov');
  // The small board still counts as 'pov', so the first key press reports the toggle and 'live
  // pov'. The second only changes the size, hence 'live 2d' with no toggle event; the third turns
  // the board off.
  expect(told).toEqual([
    'REPLAY_TOGGLED true keyboard',
    'live pov',
    'live 2d',
    'REPLAY_TOGGLED false keyboard',
    'live pov',
  ]);
});
