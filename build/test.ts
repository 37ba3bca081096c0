import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { apt, hasApt, SYSTEM_PYTHON } from './apt.js';
import { buildApp, ROOT } from './build_app.js';
import { runChecks, tool } from './checks.js';
import { fetchEngine } from './fetch_engine.js';
import { installChromium } from './install_chromium.js';

// Any arguments go to the test runner: `npm test -- money` runs only the tests whose path holds "money".
const only = process.argv.slice(2);
const report = join(ROOT, '.cache', 'tests.json');
mkdirSync(join(ROOT, '.cache'), { recursive: true });
rmSync(report, { force: true });

await installChromium();
// Other programs must be able to read the files that Pelmora packs and draws.
if (hasApt() && spawnSync(SYSTEM_PYTHON, ['-c', 'import ezdxf']).status !== 0) {
  console.log('Installing Python and its DXF reader…');
  apt('update', '-qq');
  apt('install', '-y', '-qq', '--no-install-recommends', 'python3', 'python3-ezdxf');
}
const [checked] = await Promise.all([runChecks(), buildApp(), fetchEngine()]);
const code = await tool('vitest', [
  'run',
  '--reporter=default',
  '--reporter=json',
  `--outputFile.json=${report}`,
  ...only,
]);

let passed = 0;
let failed = 0;
try {
  const r = JSON.parse(readFileSync(report, 'utf8')) as {
    numPassedTests: number;
    numFailedTests: number;
    testResults: { status: string; assertionResults: unknown[] }[];
  };
  passed = r.numPassedTests;
  // A file that could not even be loaded has no tests of its own to count.
  failed =
    r.numFailedTests +
    r.testResults.filter((f) => f.status === 'failed' && f.assertionResults.length === 0).length;
} catch {
  failed = 1;
}
if (code !== 0 && failed === 0) failed = 1;
if (!checked) {
  console.log('The type check, lint or format check found something: see above.');
  failed++;
}
console.log(`${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
