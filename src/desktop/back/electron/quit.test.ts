import { expect, test, vi } from 'vitest';
import { quits, watchQuits } from './quit.js';

const { app, powerMonitor, autoUpdater } = await vi.hoisted(async () => {
  const { EventEmitter } = await import('node:events');
  const app = Object.assign(new EventEmitter(), { whenReady: async () => {} });
  return { app, powerMonitor: new EventEmitter(), autoUpdater: new EventEmitter() };
});
vi.mock('electron', () => ({ app, powerMonitor, autoUpdater }));

test('no question stops a Mac from shutting down, but if it stays on after all, the next quit asks again', async () => {
  vi.useFakeTimers();
  watchQuits();
  quits.onSystemQuit(() => false);
  await app.whenReady();
  const event = { preventDefault: vi.fn() };
  powerMonitor.emit('shutdown');
  app.emit('before-quit', event);
  expect(event.preventDefault).not.toHaveBeenCalled();

  vi.advanceTimersByTime(120_000);
  vi.useRealTimers();
  app.emit('before-quit', event);
  expect(event.preventDefault).toHaveBeenCalledOnce();
});
