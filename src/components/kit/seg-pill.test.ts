/*
 * Checks `trackSegPill` without a browser: a fake ResizeObserver and plain objects stand in for
 * the DOM, and the test itself decides when a resize happens.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { trackSegPill } from './seg-pill.ts';

afterEach(() => vi.unstubAllGlobals());

test('the highlight of a segmented control follows its segment, and slides only once it is in place', () => {
  // Will hold the callback given to the observer, so that calling it plays a resize.
  let resized = () => {};
  const disconnect = vi.fn();
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(place: () => void) {
        resized = place;
      }
      observe() {}
      disconnect = disconnect;
    },
  );
  const style = new Map<string, string>();
  const ready = new Set<string>();
  // `getBoundingClientRect` carries an assertion: the layout has to be forced before
  // `data-seg-ready` is set.
  const control = {
    style: { setProperty: (name: string, value: string) => style.set(name, value) },
    hasAttribute: (name: string) => ready.has(name),
    setAttribute: (name: string) => ready.add(name),
    getBoundingClientRect: () => expect(ready.size).toBe(0),
  };
  const segment = { offsetLeft: 4, offsetTop: 2, offsetWidth: 0, offsetHeight: 20, closest: () => control };
  const stop = trackSegPill(segment as unknown as HTMLElement);
  // Still hidden: it has no place yet.
  expect([style.size, ready.size]).toEqual([0, 0]);
  segment.offsetWidth = 60;
  resized();
  expect(Object.fromEntries(style)).toEqual({
    '--seg-x': '4px',
    '--seg-y': '2px',
    '--seg-w': '60px',
    '--seg-h': '20px',
  });
  expect([...ready]).toEqual(['data-seg-ready']);
  // Hidden again, the segment reports zeros; the last position must survive, so `--seg-x` stays at
  // 4px rather than becoming 0px.
  segment.offsetWidth = 0;
  segment.offsetLeft = 0;
  resized();
  expect(style.get('--seg-x')).toBe('4px');
  stop?.();
  expect(disconnect).toHaveBeenCalledOnce();
  expect(trackSegPill(null)).toBeUndefined();
});
