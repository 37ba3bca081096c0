import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** What takes minutes begins first, or it is waited for alone: the 3D engine's work, then the browsers'. */
const ORDER = [/^\/(build|src\/(editor|engine|motion|threed)\/back)\//, /^\/e2e\//, /./];

class SlowFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const root = this.ctx.config.root.length;
    const rank = ({ moduleId }: TestSpecification) =>
      ORDER.findIndex((path) => path.test(moduleId.slice(root)));
    return (await super.sort(files)).sort((a, b) => rank(a) - rank(b));
  }
}

/** Only against hanging: a busy computer takes many times as long as a quiet one. */
const patience = {
  testTimeout: 600_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 120_000 } },
};

/** Newer versions of Node have a localStorage of their own, which would hide the page's. */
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
