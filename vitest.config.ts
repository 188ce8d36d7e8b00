import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'tests/*.test.ts'],
          environment: 'node',
          // For tests that hang. The longest take seconds, and many times that while all cores are busy.
          testTimeout: 120_000,
          hookTimeout: 120_000,
          expect: { poll: { timeout: 20_000 } },
        },
      },
      {
        test: {
          name: 'page',
          include: ['tests/page/**/*.test.ts'],
          environment: 'node',
          testTimeout: 300_000,
          hookTimeout: 300_000,
          maxWorkers: 3,
          // The first picture of a model may take seconds there.
          expect: { poll: { timeout: 20_000 } },
          // Graphics in software on a busy machine may be late once; a fault fails twice.
          retry: 1,
        },
      },
    ],
  },
})
