import type { Topic } from '../core/context.js';

const listeners = new Map<Topic, Set<() => void>>();

/** Screens subscribe here and redraw themselves. No other code calls a screen to redraw it. */
export function whenChanged(topic: Topic, redraw: () => void): void {
  const set = listeners.get(topic) ?? new Set();
  listeners.set(topic, set.add(redraw));
}

/**
 * Redraws the subscribed screens. An error in one of them is reported, not thrown: the caller is in the middle
 * of real work, such as delivering a result.
 */
export function changed(...topics: Topic[]): void {
  for (const topic of topics)
    for (const redraw of listeners.get(topic) ?? [])
      try {
        redraw();
      } catch (error) {
        reportError(error);
      }
}
