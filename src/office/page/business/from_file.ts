export interface Added {
  text: string;
  /** The file was too long, so only its beginning was added. */
  cut: boolean;
}

/** Adds a file's name and text below the present text. The result has at most `most` characters. */
export function addFile(present: string, name: string, text: string, most: number): Added {
  const gap = present.trim() ? '\n\n' : '';
  const added = `${gap}From ${name}:\n${text.trim()}`;
  const room = Math.max(0, most - present.length);
  return { text: present + added.slice(0, room), cut: added.length > room };
}
