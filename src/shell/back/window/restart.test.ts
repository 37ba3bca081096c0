import { expect, test } from 'vitest';
import { openRestart } from './restart.js';

function open() {
  const did: string[] = [];
  const happens = { beforeQuit() {}, willQuit() {} };
  const restart = openRestart({
    quit: () => (did.push('quit'), happens.beforeQuit()),
    relaunch: () => did.push('relaunch'),
    onBeforeQuit: (f) => void (happens.beforeQuit = f),
    onWillQuit: (f) => void (happens.willQuit = () => f(() => {})),
  });
  return { did, happens, restart };
}

test('Pelmora starts again once, after a quit that was held, and not after one that the owner took back', () => {
  const { did, happens, restart } = open();
  restart.quit(undefined, () => did.push('kept'));
  restart.stay();
  happens.willQuit();
  expect(did.splice(0)).toEqual(['quit', 'kept']);

  restart.quit();
  // Sync holds the first one for its last changes.
  happens.willQuit();
  happens.willQuit();
  expect(did).toEqual(['quit', 'relaunch']);
});

test('started by its owner while it still quits, Pelmora starts again once', () => {
  const { did, happens, restart } = open();
  expect(restart.again()).toBe(false);
  happens.beforeQuit();
  expect(restart.again()).toBe(true);
  // The page stays open: there is nothing to start.
  restart.stay();
  happens.willQuit();
  expect(did).toEqual([]);

  happens.beforeQuit();
  happens.willQuit();
  expect([restart.again(), restart.again()]).toEqual([true, true]);
  happens.willQuit();
  expect(did).toEqual(['relaunch']);
});
