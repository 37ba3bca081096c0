import type { Topic } from '../core/context.js';

const listeners = new Map<Topic, Set<() => void>>();

/** A screen redraws itself when its topic changes; nobody calls a screen to redraw. */
export function whenChanged(topic: Topic, redraw: () => void): void {
  const set = listeners.get(topic) ?? new Set();
  listeners.set(topic, set.add(redraw));
}

/** A screen that fails to redraw must not keep the work that changed something from going on. */
export function changed(...topics: Topic[]): void {
  for (const topic of topics)
    for (const redraw of listeners.get(topic) ?? [])
      try {
        redraw();
      } catch (error) {
        reportError(error);
      }
}
