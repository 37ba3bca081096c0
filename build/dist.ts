import { spawnSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SITE } from '../src/base/core/maker.js';
import { buildApp, DIST, ROOT } from './build_app.js';
import { packageConfig } from './package/config.js';
import { packagePictures } from './package/pictures.js';
import { storeIdentity } from './package/settings.js';

/** Fetched when it is needed: nobody else has to install it. */
const PACKAGER = 'electron-builder@26.18.1';

// Any arguments go to the packager: `npm run dist -- --dir` leaves out the installer.
if (DIST !== join(ROOT, 'dist')) throw new Error('Packages are made of dist/: unset PELMORA_DIST.');
const work = join(ROOT, '.cache', 'package');
const store = storeIdentity(process.env);
if (process.platform === 'win32' && !store)
  console.log('No Microsoft Store package: PELMORA_STORE_NAME, _PUBLISHER and _PUBLISHER_NAME are not set.');

await buildApp();
const resources = join(work, 'resources');
await packagePictures(join(ROOT, 'src', 'office', 'page', 'assets', 'icon.png'), resources);
const config = join(work, 'config.json');
mkdirSync(work, { recursive: true });
writeFileSync(
  config,
  JSON.stringify(packageConfig({ site: SITE, store, resources, out: 'release' }), null, 2),
);

const { status } = spawnSync(
  'npx',
  ['--yes', PACKAGER, '--config', config, '--publish', 'never', ...process.argv.slice(2)],
  {
    cwd: ROOT,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  },
);
process.exit(status ?? 1);
