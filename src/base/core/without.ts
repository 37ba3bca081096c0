/**
 * Removes everything from each match of `start` to the next match of `end`. A start without an end stays. One regular
 * expression for both would run out of memory on texts with millions of characters.
 */
export function without(text: string, start: RegExp, end: RegExp, instead = ' '): string {
  const kept: string[] = [];
  let at = 0;
  for (;;) {
    start.lastIndex = at;
    const from = start.exec(text);
    if (!from) break;
    end.lastIndex = from.index + 1;
    const to = end.exec(text);
    if (!to) break;
    kept.push(text.slice(at, from.index), instead);
    at = end.lastIndex;
  }
  return kept.join('') + text.slice(at);
}
