/** How an agent is told to keep its notes to the owner out of what the owner sends on. */
export const FOR_YOU_RULE =
  'Whatever only the owner should read (assumptions, gaps to fill, things to check, advice) stands together at the very end, after a line that says just "For you:". Everything above that line is sent out as it stands.';

const LINE = /^[ \t>#*_-]*for you[ \t]*:?[ \t*_]*:?[ \t*_]*$/gim;

/** Models also put the first note beside the words, in a last paragraph; a letter would go on to its greeting. */
const PARAGRAPH = /\n[ \t]*\n[ \t>#*_]*for you[ \t*_]*:[ \t*_]*(?=\S)/gi;
const LIST = /^\s*(?:[-*•]|\d+[.)])\s/;

/** An answer in two: what goes out under the owner's name, and what is said to the owner alone. */
export function forYou(text: string): { work: string; notes: string } {
  const line = [...text.matchAll(LINE)].at(-1) ?? lastParagraph(text);
  const work = line ? text.slice(0, line.index).replace(/\s*(?:\n[ \t]*[-*_]{3,})?\s*$/, '') : '';
  // An answer that is all for the owner has nothing to leave out.
  if (!line || !work) return { work: text, notes: '' };
  return { work, notes: text.slice(line.index + line[0].length).trim() };
}

function lastParagraph(text: string): RegExpExecArray | undefined {
  const found = [...text.matchAll(PARAGRAPH)].at(-1);
  const after = found
    ? text
        .slice(found.index + found[0].length)
        .trim()
        .split(/\n[ \t]*\n/)
        .slice(1)
    : [];
  return after.every((part) => LIST.test(part)) ? found : undefined;
}
