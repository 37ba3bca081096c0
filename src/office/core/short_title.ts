const LONGEST = 60;

/** A task in a few words: up to its first sentence's end, whole words only. */
export function shortTitle(task: string): string {
  return shortened(task.replace(/^3D Studio · /, '').split(/[.!?\r\n]/, 1)[0]!);
}

export function shortened(words: string): string {
  const title = words.trim();
  if (title.length <= LONGEST) return title;
  const cut = title.slice(0, LONGEST);
  return `${/\s/.test(title[LONGEST]!) ? cut.trimEnd() : cut.replace(/\s+\S*$/, '')}…`;
}
