import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/**
 * Slow tests start first, so that the run doesn't end with a long wait for a single one: first tests that use the 3D
 * engine, then those that use a browser.
 */
const ORDER = [/^\/(build|src\/(editor|engine|motion|threed)\/back)\//, /^\/e2e\//, /./];

class SlowFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const root = this.ctx.config.root.length;
    const rank = ({ moduleId }: TestSpecification) =>
      ORDER.findIndex((path) => path.test(moduleId.slice(root)));
    return (await super.sort(files)).sort((a, b) => rank(a) - rank(b));
  }
}

/**
 * These timeouts only end tests that hang. They are long because a busy computer can take many times as long as an
 * idle one.
 */
const patience = {
  testTimeout: 600_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 120_000 } },
};

/** Newer versions of Node have their own localStorage, which would hide the one of happy-dom. */
const execArgv = process.allowedNodeEnvironmentFlags.has('--webstorage') ? ['--no-webstorage'] : [];

export default defineConfig({
  test: {
    globalSetup: 'build/test_folder.ts',
    sequence: { sequencer: SlowFirst },
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/{core,back}/**/*.test.ts', 'build/**/*.test.ts'],
          environment: 'node',
          // Blender occasionally crashes by itself. Pelmora retries such work once, so the tests do too.
          retry: { count: 1, condition: /The 3D engine closed unexpectedly/ },
          ...patience,
        },
      },
      {
        test: {
          name: 'page',
          include: ['src/**/page/**/*.test.ts'],
          environment: 'happy-dom',
          execArgv,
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
        },
      },
    ],
  },
});
