import { stopAiWork } from '../../ai/back/api.js';
import type { Log } from '../../base/back/context.js';

export interface PageWork {
  /** Registers a function that stops a feature's work when the page is gone. It also runs at the very first load. */
  onReset: (stop: (crashed?: boolean) => void) => void;
  stop: (crashed?: boolean) => void;
}

/**
 * Stops the work that was started for a page once that page is gone. Nobody waits for the result anymore, and the work
 * costs money.
 */
export function openPageWork(log: Log): PageWork {
  const stops = new Set<(crashed?: boolean) => void>([stopAiWork]);
  return {
    onReset(stop) {
      if (typeof stop === 'function') stops.add(stop);
    },
    stop(crashed = false) {
      for (const stop of stops) {
        try {
          stop(crashed);
        } catch (error) {
          log('page reset', error);
        }
      }
    },
  };
}
