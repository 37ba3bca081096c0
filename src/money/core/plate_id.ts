/**
 * If a plate has to be printed again, its id changes, so that earlier prints don't count for it. The first 14
 * characters stay the same. If two computers both want it printed again, they get the same new id, and it's printed
 * once.
 */
const ROOT = 14;

export const rootOf = (id: string): string => id.slice(0, ROOT);

const times = (id: string): number => parseInt(id.slice(ROOT) || '0', 16);

export const reprintId = (id: string): string =>
  `${rootOf(id)}${(times(id) + 1).toString(16).padStart(2, '0')}`;

/** Whether the first id stands for a later print of the same plate than the second. */
export const isReprintOf = (id: string, other: string): boolean =>
  rootOf(id) === rootOf(other) && times(id) > times(other);
