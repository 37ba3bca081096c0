// Starts a packaged folder as Electron would: node start.mjs APP PAGE [arguments]
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const [, , folder, page, ...args] = process.argv;
const { STAND_IN_DATA, STAND_IN_PLATFORM } = process.env;
const { main, version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
const program = join(folder, main);
const load = (file) => import(pathToFileURL(file).href);
const play = (await load(join(import.meta.dirname, 'pages.mjs')))[page];

// sharp contains machine code for the real system, so it is loaded before process.platform is changed.
await load(join(folder, 'node_modules/sharp/dist/sharp.mjs'));
Object.defineProperty(process, 'platform', { value: STAND_IN_PLATFORM });
Object.defineProperty(process, 'versions', { value: { ...process.versions, electron: '45.0.0' } });
process.argv = [process.execPath, ...args];

globalThis.standIn = {
  version,
  dataDir: STAND_IN_DATA,
  async onPage({ plm }, window) {
    try {
      process.send({ answer: await play(plm, { window, app, autoUpdater }) });
    } catch (error) {
      process.send({ error: String(error?.stack ?? error) });
    }
    app.quit();
  },
};
const { app, autoUpdater, did } = await load(createRequire(program).resolve('electron'));
process.on('exit', () => process.send({ did }));
await load(program);
// As in Electron, the application is ready only after its main module has finished loading.
app.isReady();
