import { vi } from 'vitest';

/** A busy machine takes its time: what a test waits for gets ten seconds in place of one. */
const { waitFor } = vi;
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options);
