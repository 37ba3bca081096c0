import { expect, test } from 'vitest';
import { openRestart } from './restart.js';

test('Pelmora starts again once, after a quit that was held, and not after one that the owner took back', () => {
  const did: string[] = [];
  let willQuit = () => {};
  const restart = openRestart({
    quit: () => did.push('quit'),
    relaunch: () => did.push('relaunch'),
    onWillQuit: (f) => void (willQuit = () => f(() => {})),
  });
  restart.quit(undefined, () => did.push('kept'));
  restart.stay();
  willQuit();
  expect(did.splice(0)).toEqual(['quit', 'kept']);

  restart.quit();
  // Sync holds the first one for its last changes.
  willQuit();
  willQuit();
  expect(did).toEqual(['quit', 'relaunch']);
});
