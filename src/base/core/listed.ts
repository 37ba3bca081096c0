const AND = new Intl.ListFormat('en-US');

/** "orders, spools, and parts", as it stands in a sentence. */
export const listed = (things: readonly string[]): string => AND.format(things);
