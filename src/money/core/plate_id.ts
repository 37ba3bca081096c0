/**
 * A plate that is to be printed anew gets another id, so that no earlier print speaks for it. Its beginning stays: two
 * computers that both want it printed anew mean one more print.
 */
const ROOT = 14;

export const rootOf = (id: string): string => id.slice(0, ROOT);

const times = (id: string): number => parseInt(id.slice(ROOT) || '0', 16);

export const anew = (id: string): string => `${rootOf(id)}${(times(id) + 1).toString(16).padStart(2, '0')}`;

/** Whether the first one is the second, to be printed anew. */
export const isAgain = (id: string, other: string): boolean =>
  rootOf(id) === rootOf(other) && times(id) > times(other);
