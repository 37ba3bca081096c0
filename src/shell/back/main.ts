import { host } from './first.js';

// Before anything reads or moves a file: another copy may be using this data folder.
if (!host.lock(() => void pelmora.then(({ openAgain }) => openAgain()))) process.exit(0);

// Only now, as the browser starts meanwhile. Awaited: Electron is ready only after this module has been loaded to its end.
const pelmora = import('./pelmora.js');
await pelmora.catch(async (error: unknown) => {
  const { failedStart } = await import('./failed_start.js');
  void failedStart(error);
});
