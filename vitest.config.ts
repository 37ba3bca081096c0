import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    globalSetup: 'build/test_folder.ts',
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/{core,back}/**/*.test.ts', 'build/**/*.test.ts'],
          environment: 'node',
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: 'page',
          include: ['src/**/page/**/*.test.ts'],
          environment: 'happy-dom',
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          environment: 'node',
          globalSetup: 'e2e/build_first.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          // Each starts a browser: a few at a time, after the quick tests.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
