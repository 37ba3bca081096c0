import { ipcMain, type IpcMainEvent, type IpcMainInvokeEvent } from 'electron';
import type { Caller, DesktopHost } from '../host.js';
import type { Answer } from './port.js';

function caller({ senderFrame, sender }: IpcMainEvent | IpcMainInvokeEvent): Caller {
  return {
    // The frame is null once it shows another page. The call then has no valid address.
    url: senderFrame?.url ?? '',
    main: senderFrame !== null && senderFrame === sender.mainFrame,
    reply(channel, data) {
      if (senderFrame && !senderFrame.isDestroyed()) senderFrame.send(channel, data);
    },
  };
}

export const calls: Pick<DesktopHost, 'handle' | 'handleSync' | 'on'> = {
  handle(channel, f) {
    ipcMain.handle(channel, async (event, ...args: unknown[]): Promise<Answer> => {
      try {
        return { value: await f(caller(event), ...args) };
      } catch (e) {
        return { error: e instanceof Error ? e.message : String(e) };
      }
    });
  },
  handleSync(channel, f) {
    ipcMain.on(channel, (event, ...args: unknown[]) => {
      try {
        event.returnValue = f(caller(event), ...args);
      } catch {
        // Without a value, the page would wait forever.
        event.returnValue = null;
      }
    });
  },
  on(channel, f) {
    ipcMain.on(channel, (event, ...args: unknown[]) => f(caller(event), ...args));
  },
};
