/** What tells one order from another, whatever the book it stands in calls it. */
export interface Numbered {
  id: string;
  source: string;
  ref: string;
  history: readonly unknown[];
}

/** The marketplace and its order number, however that was typed: "#8001" is 8001. Empty: nobody but this book knows it. */
export function numberOf({ source, ref }: Pick<Numbered, 'source' | 'ref'>): string {
  const number = ref.trim().replace(/^#\s*/, '');
  return number && source !== 'manual' ? `${source}:${number}` : '';
}

/** One order that two books took in, each under an id of its own: as the book that led it further knows it. */
export function joined<O extends Numbered>(a: O, b: O): O {
  const [first, second] = a.id < b.id ? [a, b] : [b, a];
  const further = second.history.length > first.history.length ? second : first;
  const other = further === first ? second : first;
  const blank = (value: unknown) => value === undefined || value === null || value === '';
  const filled = Object.entries(other).filter(([field]) => blank(further[field as keyof O]));
  return { ...further, ...Object.fromEntries(filled), id: first.id };
}
