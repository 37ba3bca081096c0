import { cutTo } from '../../research/core/clean.js';

const LONGEST = 60;

/** A result's name. It is the task without the prefix that marks results of the 3D Studio. */
export const nameOf = ({ task }: { task: string }): string => task.replace(/^3D Studio · /, '');

/** The end of a sentence. The dots in "2.5 inch", "no. 7", "J. R. Lee" and "Dr. Lee" don't end one. */
const END = /(?<!(?<!\p{L})(?:\p{L}|dr|mrs?|ms|st|jr|sr|nr|no(?=\. ?\d)))\.(?=\s|$)|[!?\r\n]/iu;

/** A short title for a task: its first sentence, cut after a whole word. "1." and "!!!" don't count as sentences. */
export function shortTitle(task: string): string {
  const name = nameOf({ task });
  return shortened(name.split(END).find((part) => /\p{L}/u.test(part)) ?? name);
}

export function shortened(words: string): string {
  const title = words.trim();
  if (title.length <= LONGEST) return title;
  const cut = cutTo(title, LONGEST);
  // Chinese, Japanese and Thai have no spaces between words. So text without a space for 30 characters is cut
  // anywhere.
  return `${/\s/.test(title[LONGEST]!) ? cut.trimEnd() : cut.replace(/\s+\S{0,29}$/, '')}…`;
}
