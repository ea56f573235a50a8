import { defineConfig } from 'vitest/config';

const road = 'test/journeys/road.test.ts';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'units',
          setupFiles: 'test/patience.ts',
          // Some encode a video, and the machine may be busy.
          testTimeout: 120_000,
          hookTimeout: 120_000,
          include: ['src/**/*.test.{ts,tsx}', 'native/**/*.test.ts', 'test/pretend/**/*.test.ts'],
        },
      },
      {
        // Whole journeys share the machine's browser and their timings: one file after the other.
        test: {
          name: 'journeys',
          setupFiles: 'test/patience.ts',
          expect: { poll: { timeout: 30_000 } },
          include: ['test/journeys/**/*.test.ts'],
          exclude: [road],
          globalSetup: 'scripts/build.ts',
          fileParallelism: false,
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        // A whole match in real time: the others go on beside it.
        test: {
          name: 'road',
          setupFiles: 'test/patience.ts',
          expect: { poll: { timeout: 30_000 } },
          include: [road],
          globalSetup: 'scripts/build.ts',
        },
      },
    ],
  },
});
