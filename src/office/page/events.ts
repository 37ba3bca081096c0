/** What changed in the office. A screen redraws itself when its topic changes; nobody calls a screen to redraw. */
export type Topic =
  'inbox' | 'active' | 'meter' | 'team' | 'agents' | 'schedules' | 'brand' | 'files' | 'keys';

const listeners = new Map<Topic, Set<() => void>>();

export function whenChanged(topic: Topic, redraw: () => void): void {
  const set = listeners.get(topic) ?? new Set();
  listeners.set(topic, set.add(redraw));
}

export function changed(...topics: Topic[]): void {
  for (const topic of topics) for (const redraw of listeners.get(topic) ?? []) redraw();
}
