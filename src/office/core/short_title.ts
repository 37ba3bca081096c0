import { cutTo } from '../../research/core/clean.js';

const LONGEST = 60;

/** What a result is called; its task also says that the 3D Studio made it. */
export const nameOf = ({ task }: { task: string }): string => task.replace(/^3D Studio · /, '');

/** No sentence ends in "2.5 inch", "no. 7", "J. R. Lee" or "Dr. Lee". */
const END = /(?<!(?<!\p{L})(?:\p{L}|dr|mrs?|ms|st|jr|sr|nr|no(?=\. ?\d)))\.(?=\s|$)|[!?\r\n]/iu;

/** A task in a few words: its first sentence, whole words only. "1." and "!!!" are none. */
export function shortTitle(task: string): string {
  const name = nameOf({ task });
  return shortened(name.split(END).find((part) => /\p{L}/u.test(part)) ?? name);
}

export function shortened(words: string): string {
  const title = words.trim();
  if (title.length <= LONGEST) return title;
  const cut = cutTo(title, LONGEST);
  // Chinese, Japanese and Thai have no spaces between words: what is longer than any word is cut anywhere.
  return `${/\s/.test(title[LONGEST]!) ? cut.trimEnd() : cut.replace(/\s+\S{0,29}$/, '')}…`;
}
