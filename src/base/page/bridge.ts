import type { Plm } from '../../shell/core/plm.js';
import type { Calls, Remote } from '../core/channels.js';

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
