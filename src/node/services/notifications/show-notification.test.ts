/*
 * Checks `createShowNotification` against a fake system, and the escaping in toasts. `setUp`
 * collects usage events and log lines in arrays. A test plays the system's part by calling the
 * callbacks of the notice it was handed, then compares both arrays.
 */
import { expect, test, vi } from 'vitest';
import { createShowNotification, type NotificationRequest } from './show-notification.ts';
import { toastXml } from './toast-xml.ts';

type Notice = Parameters<Parameters<typeof createShowNotification>[0]['notify']>[0];

type Options = { hidden?: boolean; notify?(notice: Notice): boolean };

function setUp({ hidden = false, notify = () => true }: Options = {}) {
  const events: [string, Record<string, unknown>][] = [];
  const lines: string[] = [];
  // All four log levels land in one list, and only the message is kept: a logged error object
  // doesn't show up in `lines`.
  const write = (line: string) => void lines.push(line);
  const show = createShowNotification({
    notify,
    hidden,
    capture: (event, properties) => events.push([event, properties]),
    log: { debug: write, info: write, warn: write, error: write },
  });
  return { show, events, lines };
}

const request: NotificationRequest = { kind: 'match_ready', title: 'Nuke 13-9', body: 'Watch', props: { matches: 1 } };

test('a notice is shown, and its click told and handled', async () => {
  let notice: Notice | undefined;
  // The comma expression keeps the notice for later and still answers true, which counts as shown.
  const { show, events, lines } = setUp({ notify: (given) => ((notice = given), true) });
  const onClick = vi.fn().mockRejectedValue(new Error('gone'));
  expect(show({ ...request, onClick })).toBe(true);
  notice!.onClick();
  notice!.onFailed('off in Focus');
  // The rejected click is logged only after an await, so its line comes later than the refusal's.
  // Comparing sorted lines keeps the test free of that order.
  await vi.waitFor(() => expect(lines).toHaveLength(3));
  expect(events).toEqual([
    ['NOTIFICATION_SHOWN', { kind: 'match_ready', matches: 1 }],
    ['NOTIFICATION_CLICKED', { kind: 'match_ready', matches: 1, seconds_to_click: 0 }],
    ['NOTIFICATION_FAILED', { kind: 'match_ready', matches: 1, error: 'off in Focus' }],
  ]);
  expect(lines.toSorted()).toEqual([
    '[notify] Windows refused the match_ready notification: off in Focus',
    '[notify] match_ready click handler failed:',
    '[notify] match_ready: Nuke 13-9',
  ]);
});

const fail = () => {
  throw new Error('no service');
};

// The hidden case gets a `notify` that throws: had it been called, the line would be the one about
// a failure. A plain false from the system is not logged at all.
test.each<{ name: string; options: Options; line?: string }>([
  { name: 'a hidden instance', options: { hidden: true, notify: fail }, line: 'not shown, the window is hidden: Nuke' },
  { name: 'a system without notifications', options: { notify: () => false } },
  { name: 'a failing system', options: { notify: fail }, line: 'could not show the match_ready notification:' },
])('$name shows none', ({ options, line }) => {
  const { show, events, lines } = setUp(options);
  expect(show(request)).toBe(false);
  expect(events).toEqual([]);
  expect(lines).toEqual(line ? [expect.stringContaining(line)] : []);
});

test('text from outside stays text in a toast', () => {
  expect(toastXml({ title: '<b>&"\u0001\ud800', lines: ["it's"], imagePath: '/a b/<1>.jpg' })).toBe(
    '<toast><visual><binding template="ToastGeneric"><text>&lt;b&gt;&amp;&quot;\ufffd</text><text>it&apos;s</text>' +
      '<image placement="hero" src="file:///a%20b/%3C1%3E.jpg"/></binding></visual></toast>',
  );
});
