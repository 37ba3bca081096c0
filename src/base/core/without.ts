/**
 * Leaves out everything from each start to the next end; a start without an end stays. One expression for both would run
 * out of memory on millions of letters.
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
