import { contextBridge, ipcRenderer } from 'electron';
import type { BridgePort } from '../../../base/core/port.js';

// Runs in Electron's sandboxed preload script, before the bridge script. It isn't part of the back end's process.

const UI_PLATFORM = /^--plm-ui-platform=(darwin|win32|linux)$/;

/** Errors are sent as values, because Electron would add words of its own to their message. */
export type Answer = { value: unknown } | { error: string };

export const port: BridgePort = {
  platform: process.platform,
  uiPlatform: process.argv.map((a) => UI_PLATFORM.exec(a)?.[1]).find((p) => p !== undefined),
  async invoke(channel, ...args) {
    const answer = (await ipcRenderer.invoke(channel, ...args)) as Answer;
    if ('error' in answer) throw new Error(answer.error);
    return answer.value;
  },
  sync: (channel, ...args) => ipcRenderer.sendSync(channel, ...args) as unknown,
  send: (channel, ...args) => ipcRenderer.send(channel, ...args),
  on: (channel, f) => void ipcRenderer.on(channel, (_event, data) => f(data)),
  expose: (name, api) => contextBridge.exposeInMainWorld(name, api),
};
