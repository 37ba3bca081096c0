import { host } from './first.js';

// Before anything reads or moves a file, because another copy of Pelmora may be using this data folder.
if (!host.lock(() => void pelmora.then(({ openAgain }) => openAgain()))) process.exit(0);

// Imported only now, so that the browser starts at the same time. The import is awaited, because Electron becomes ready
// only after this module has been loaded completely.
const pelmora = import('./pelmora.js');
await pelmora.catch(async (error: unknown) => {
  const { failedStart } = await import('./failed_start.js');
  void failedStart(error);
});
