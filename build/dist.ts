import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SITE } from '../src/base/core/maker.js';
import { buildApp, DIST, ROOT } from './build_app.js';
import { packageConfig } from './package/config.js';
import { packagePictures } from './package/pictures.js';
import { missingForRelease } from './package/release.js';
import { storeIdentity } from './package/settings.js';
import { stageApp } from './package/stage.js';

/** Not in package.json: npx downloads it here, so that people who only develop don't have to install it. */
const PACKAGER = 'electron-builder@26.18.1';
/**
 * Relative to the project's folder: on Windows, an absolute path with a space would reach the packager as two
 * arguments.
 */
const CONFIG = '.cache/package/config.json';

// `npm run dist -- --test` makes packages to try out. Other arguments go to the packager.
const args = process.argv.slice(2).filter((arg) => arg !== '--test');
const test = process.argv.includes('--test');
const missing = test ? [] : missingForRelease();
if (missing.length) {
  console.error(`A release needs\n${missing.map((what) => `- ${what}`).join('\n')}`);
  console.error('To try the packages out: npm run dist -- --test');
  process.exit(1);
}
if (DIST !== join(ROOT, 'dist')) throw new Error('Packages are made of dist/: unset PELMORA_DIST.');
const store = storeIdentity(process.env);
if (process.platform === 'win32' && !store)
  console.log('No Microsoft Store package: PELMORA_STORE_NAME, _PUBLISHER and _PUBLISHER_NAME are not set.');

await buildApp();
const work = join(ROOT, '.cache', 'package');
const resources = join(work, 'resources');
mkdirSync(work, { recursive: true });
await packagePictures(join(ROOT, 'src', 'office', 'page', 'assets', 'icon.png'), resources);
const electron = (
  JSON.parse(readFileSync(join(ROOT, 'node_modules/electron/package.json'), 'utf8')) as { version: string }
).version;

for (const cpu of process.platform === 'darwin' ? ['arm64', 'x64'] : ['x64']) {
  const app = join(work, `app-${cpu}`);
  stageApp(app, { os: process.platform, cpu });
  const config = packageConfig({
    site: SITE,
    store,
    app,
    resources,
    out: join(ROOT, 'release'),
    electron,
    test,
  });
  writeFileSync(join(ROOT, CONFIG), JSON.stringify(config, null, 2));
  const { status } = spawnSync(
    'npx',
    ['--yes', PACKAGER, '--config', CONFIG, `--${cpu}`, '--publish', 'never', ...args],
    { cwd: ROOT, stdio: 'inherit', shell: process.platform === 'win32' },
  );
  if (status !== 0) process.exit(status ?? 1);
}
