// All npm scripts start here. On a fresh machine no packages are installed yet, so this file is plain JavaScript. It
// installs the packages of the lock file if needed, then runs the TypeScript task.
import { spawnSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const [task, ...args] = process.argv.slice(2);

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 12)) {
  console.error(
    `Pelmora needs Node.js 20.12 or newer; this is ${process.version}. Get it from https://nodejs.org.`,
  );
  process.exit(1);
}

// The npm package that downloads Electron can't be installed with an older Node.js.
const electron = process.platform === 'win32' || process.platform === 'darwin';
if (electron && (major < 22 || (major === 22 && minor < 12))) {
  console.error(
    `On Windows and Macs Pelmora needs Node.js 22.12 or newer; this is ${process.version}. Get it from https://nodejs.org.`,
  );
  process.exit(1);
}

const stamp = join(root, 'node_modules', '.pelmora-lock');
const lock = createHash('sha256')
  .update(readFileSync(join(root, 'package-lock.json')))
  .digest('hex');
if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== lock) {
  console.log('Installing packages…');
  // If node_modules exists, `npm ci` would delete it first, and another running program may need it.
  const how = existsSync(join(root, 'node_modules')) ? ['install', '--no-save'] : ['ci'];
  const npm = spawnSync('npm', how, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' });
  if (npm.status !== 0) {
    // A likely cause on Windows: files of a running program can't be replaced.
    console.error(
      'The packages could not be installed. Quit Pelmora if it is still open, check the internet connection and try again.',
    );
    process.exit(1);
  }
  writeFileSync(stamp, lock);
}

const tsx = pathToFileURL(join(root, 'node_modules', 'tsx', 'dist', 'loader.mjs')).href;
const child = spawn(process.execPath, ['--import', tsx, join(root, 'build', `${task}.ts`), ...args], {
  cwd: root,
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
child.on('exit', (code, signal) => process.exit(signal ? 1 : code));
