import { defineConfig } from 'vitest/config';

/** Only against hanging: a busy computer takes many times as long as a quiet one. */
const patience = {
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 120_000 } },
};

export default defineConfig({
  test: {
    globalSetup: 'build/test_folder.ts',
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/{core,back}/**/*.test.ts', 'build/**/*.test.ts'],
          environment: 'node',
          // Blender now and then dies by itself. The application begins such work anew, once.
          retry: { count: 1, condition: /The 3D engine closed unexpectedly/ },
          ...patience,
        },
      },
      {
        test: {
          name: 'page',
          include: ['src/**/page/**/*.test.ts'],
          environment: 'happy-dom',
          ...patience,
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['e2e/**/*.test.ts'],
          environment: 'node',
          globalSetup: 'e2e/build_first.ts',
          setupFiles: 'e2e/polls.ts',
          ...patience,
          // Engine work may take a busy computer minutes; a test gets more than one step of it.
          testTimeout: 600_000,
          // Each starts a browser: a few at a time, after the quick tests.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
