const MOST_PARTS = 100_000;

/**
 * Whether a drawing is one that can be shown. Parts that repeat parts that repeat others make billions of a few
 * kilobytes, and the page stands still while they are drawn.
 */
export function isDrawable(svg: string): boolean {
  if (!/<(?:[\w-]+:)?(?:use|marker)\b/.test(svg)) return true;
  const drawing = new DOMParser().parseFromString(svg, 'image/svg+xml');
  // Which elements a style sheet gives markers to isn't worth finding out.
  if ([...drawing.querySelectorAll('style')].some(({ textContent }) => textContent.includes('marker:')))
    return false;
  const byId = new Map([...drawing.querySelectorAll('[id]')].map((one) => [one.id, one]));
  const counts = new Map<Element, number>();

  function count(element: Element): number {
    const known = counts.get(element);
    if (known !== undefined) return known;
    // What repeats itself has no end.
    counts.set(element, Infinity);
    let sum = 1;
    for (const child of element.children) sum += count(child);
    for (const { value } of element.attributes)
      for (const [, id] of value.includes('#') ? value.matchAll(/#([^\s"')]+)/g) : []) {
        const repeated = byId.get(id!);
        if (repeated) sum += count(repeated);
      }
    counts.set(element, sum);
    return sum;
  }
  try {
    return count(drawing.documentElement) <= MOST_PARTS;
  } catch {
    // Nested deeper than any drawing.
    return false;
  }
}
