const wordsOf = (text: string): string[] => text.split(/[^\p{L}]+/u).filter(Boolean);

/** Whether a text names a buyer: by the full name in any letters, or by one part of it with a capital letter. */
export function buyersIn(text: string, orders: readonly { buyer: string }[]): boolean {
  const words = wordsOf(text);
  const told = ` ${words.join(' ').toLowerCase()} `;
  const capitals = new Set(words.filter((word) => /^\p{Lu}/u.test(word)).map((word) => word.toLowerCase()));
  return orders.some(({ buyer }) => {
    const name = wordsOf(buyer.toLowerCase());
    return (
      (name.length > 1 && told.includes(` ${name.join(' ')} `)) ||
      name.some((part) => part.length >= 3 && capitals.has(part))
    );
  });
}
