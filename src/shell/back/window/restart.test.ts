/*
 * Runs the restart logic against a fake host that records quits and relaunches in order. The tests
 * raise will-quit by hand, so they decide when the window counts as gone.
 */
import { expect, test } from 'vitest';
import { openRestart } from './restart.js';

function open() {
  const events: string[] = [];
  const happens = { beforeQuit() {}, willQuit() {} };
  const restart = openRestart({
    quit: () => (events.push('quit'), happens.beforeQuit()),
    relaunch: () => events.push('relaunch'),
    onBeforeQuit: (f) => void (happens.beforeQuit = f),
    onWillQuit: (f) => void (happens.willQuit = () => f(() => {})),
  });
  return { events, happens, restart };
}

test('Pelmora starts again once after a delayed quit, but not after one that the owner canceled', () => {
  const { events, happens, restart } = open();
  restart.quit(undefined, () => events.push('kept'));
  restart.stay();
  // `stay` has already taken the plan and run `kept`, so this finds nothing to start.
  happens.willQuit();
  expect(events.splice(0)).toEqual(['quit', 'kept']);

  restart.quit();
  // Sync delays the first quit to send its last changes.
  happens.willQuit();
  // The first will-quit cleared the plan before running it, so this one adds no second relaunch.
  happens.willQuit();
  expect(events).toEqual(['quit', 'relaunch']);
});

test('if the owner starts Pelmora while it is quitting, it starts again once', () => {
  const { events, happens, restart } = open();
  expect(restart.again()).toBe(false);
  happens.beforeQuit();
  expect(restart.again()).toBe(true);
  // The owner kept the page open, so there is nothing to start.
  restart.stay();
  happens.willQuit();
  expect(events).toEqual([]);

  happens.beforeQuit();
  happens.willQuit();
  // The window is already gone, so the first call relaunches at once. It also sets `willStart`,
  // which keeps the second call from planning another start.
  expect([restart.again(), restart.again()]).toEqual([true, true]);
  happens.willQuit();
  expect(events).toEqual(['relaunch']);
});
