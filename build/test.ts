import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { apt, hasApt, SYSTEM_PYTHON } from './apt.js';
import { buildApp, ROOT } from './build_app.js';
import { runChecks, tool } from './checks.js';
import { fetchEngine } from './fetch_engine.js';
import { installChromium } from './install_chromium.js';

// All arguments go to Vitest: `npm test -- money` runs only tests with "money" in their path.
const only = process.argv.slice(2);
const report = join(ROOT, '.cache', 'tests.json');
mkdirSync(join(ROOT, '.cache'), { recursive: true });
rmSync(report, { force: true });

await installChromium();
// Some tests use Python and its ezdxf module to check that other programs can read Pelmora's DXF files.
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
  // A test file that could not be loaded contains no tests, so it counts as one failure.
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
