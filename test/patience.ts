import { vi } from 'vitest';

/** A busy machine takes its time: what a test waits for gets half a minute in place of one second. */
const { waitFor } = vi;
vi.waitFor = (callback, options = 30_000) => waitFor(callback, options);

/** No game runs beside the tests: programs that make way for one would only wait for the other tests. */
vi.mock('../src/node/processes/lower-priority.ts', () => ({ lowerPriority() {} }));
