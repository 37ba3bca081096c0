import { Buffer } from 'node:buffer';
import { join } from 'node:path';
import type { Caller, DesktopHost, HostWindow } from '../../desktop/back/api.js';
import { PAGE_FILE } from './folders.js';

type Answer = (from: Caller, ...args: unknown[]) => unknown;

/** A desktop without a screen, for unit tests. `more` replaces whatever a test is about. */
export function fakeHost(dir: string, more: Partial<DesktopHost> = {}) {
  const answers = new Map<string, Answer>();
  const listeners = new Map<string, (...args: never[]) => unknown>();
  const listen = (name: string) => (f: (...args: never[]) => unknown) => void listeners.set(name, f);
  const shown: string[] = [];
  const size = { x: 10, y: 20, width: 1000, height: 700 };
  const state = { bounds: size, visible: false, focused: false, minimized: false, maximized: false };

  const window: HostWindow = {
    send: (channel) => shown.push(`send ${channel}`),
    show: () => shown.push('show'),
    hide: () => shown.push('hide'),
    maximize: () => shown.push('maximize'),
    reload() {},
    destroy() {},
    destroyed: false,
    state: () => state,
    onLoading: listen('loading'),
    onGone: listen('gone'),
    onMoved: listen('moved'),
    onReady: listen('ready'),
    onClose: listen('close'),
  };
  const host = {
    version: '1.2.3',
    packaged: false,
    path: (name: string) => join(dir, name),
    handle: (channel: string, f: Answer) => void answers.set(channel, f),
    handleSync: (channel: string, f: Answer) => void answers.set(channel, f),
    onBeforeQuit: listen('before-quit'),
    openedAtLogin: () => false,
    workAreas: () => [{ x: 0, y: 0, width: 1920, height: 1040 }],
    openWindow: () => window,
    // Sealed on this account: other bytes are refused, as the system does.
    seal: {
      available: () => true,
      seal: (text: string) => Buffer.from(`mine${Buffer.from(text).toString('hex')}`),
      unseal(bytes: Uint8Array) {
        const text = Buffer.from(bytes).toString();
        if (!text.startsWith('mine')) throw new Error('sealed elsewhere');
        return Buffer.from(text.slice(4), 'hex').toString();
      },
    },
    ...more,
  } as DesktopHost;

  return {
    host,
    state,
    /** What the window was told, in order. */
    shown,
    /** The system or the owner does something: 'close', 'moved', 'ready'. */
    happens: (name: string) => listeners.get(name)!(),
    /** Calls a channel as the application's page, or as the page given. */
    call: async (channel: string, ...args: unknown[]): Promise<unknown> => ask(PAGE_FILE, channel, ...args),
    callFrom: async (page: string, channel: string): Promise<unknown> => ask(page, channel),
  };

  function ask(page: string, channel: string, ...args: unknown[]): unknown {
    const url = page.includes(':') ? page : `file://${page}`;
    return answers.get(channel)!({ url, main: true, reply() {} }, ...args);
  }
}
