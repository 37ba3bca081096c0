const LONGEST = 60;

/** What a result is called; its task also says that the 3D Studio made it. */
export const nameOf = ({ task }: { task: string }): string => task.replace(/^3D Studio · /, '');

/** No sentence ends in "2.5 inch", "no. 7", "J. R. Lee" or "Dr. Lee". */
const END = /(?<!(?<!\p{L})(?:\p{L}|dr|mrs?|ms|st|jr|sr|nr|no(?=\. ?\d)))\.(?=\s|$)|[!?\r\n]/iu;

/** A task in a few words: up to its first sentence's end, whole words only. */
export function shortTitle(task: string): string {
  return shortened(nameOf({ task }).split(END, 1)[0]!);
}

export function shortened(words: string): string {
  const title = words.trim();
  if (title.length <= LONGEST) return title;
  const cut = title.slice(0, LONGEST);
  return `${/\s/.test(title[LONGEST]!) ? cut.trimEnd() : cut.replace(/\s+\S*$/, '')}…`;
}
