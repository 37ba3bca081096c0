import { fileURLToPath } from 'node:url';
import type { CallHandler, Log } from '../../base/back/context.js';
import { plain } from '../../base/back/plain_errors.js';
import type { DesktopHost } from '../../desktop/back/api.js';

/**
 * Returns a function that recognizes the application's own page by its address, because a frame may show another page.
 */
export function appPage(pageFile: string): (address: string) => boolean {
  return (address) => {
    try {
      return fileURLToPath(address.replace(/[?#].*$/s, '')).toLowerCase() === pageFile.toLowerCase();
    } catch {
      return false;
    }
  };
}

export interface Channels {
  handle: (channel: string, handler: CallHandler) => void;
  /** `refused` is the result for any other page, and also the result if the handler fails. */
  handleSync: (channel: string, refused: null | false, handler: (...args: unknown[]) => unknown) => void;
  has: (channel: string) => boolean;
}

/** Registers every channel of the back end, so that only the application's own page can use it. */
export function openChannels(
  host: Pick<DesktopHost, 'handle' | 'handleSync'>,
  isAppPage: (address: string) => boolean,
  log: Log,
): Channels {
  const taken = new Set<string>();
  return {
    handle(channel, handler) {
      taken.add(channel);
      host.handle(channel, async (from, ...args) => {
        if (!isAppPage(from.url)) throw new Error('Not allowed.');
        try {
          return await handler(from, ...args);
        } catch (error) {
          log('call', channel, error);
          throw new Error(plain(error));
        }
      });
    },
    handleSync(channel, refused, handler) {
      taken.add(channel);
      host.handleSync(channel, (from, ...args) => {
        if (!isAppPage(from.url)) return refused;
        try {
          return handler(...args);
        } catch (error) {
          log('call', channel, error);
          return refused;
        }
      });
    },
    has: (channel) => taken.has(channel),
  };
}
