import { stopAiWork } from '../../ai/back/api.js';
import type { Log } from '../../base/back/context.js';

export interface PageWork {
  /** Adds what a feature stops when its page is gone; it runs at the very first load too. */
  onReset: (stop: (crashed?: boolean) => void) => void;
  stop: (crashed?: boolean) => void;
}

/** Work that belongs to one load of the page: nobody waits for it once that page is gone, and it costs money. */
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
