import type { Plm } from '../../shell/core/plm.js';
import type { Calls, EventMember, Remote } from '../core/channels.js';

declare global {
  /** The page's only way to the back end. */
  const plm: Plm;
}

/** A feature module's calls, typed: `calls<MoneyCalls>('money').summary()`. */
export function calls<T extends Calls<T>>(module: string): Remote<T> {
  return new Proxy({} as Remote<T>, {
    get: (_target, name) =>
      typeof name === 'string'
        ? (...args: unknown[]) => plm.z48.call(`z48:${module}:${name}`, ...args)
        : undefined,
  });
}

/** A feature module's event: `on(MONEY_EVENT, (event) => ...)`. */
export function on<D>(event: EventMember<D>, callback: (data: D) => void): void {
  plm.z48.on(event.channel, callback as (data: unknown) => void);
}
