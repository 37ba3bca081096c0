export interface Added {
  text: string;
  /** The file was longer than the room left for it. */
  cut: boolean;
}

/** A file's text under its name, after what is there already, as far as it fits. */
export function addFile(present: string, name: string, text: string, most: number): Added {
  const gap = present.trim() ? '\n\n' : '';
  const added = `${gap}From ${name}:\n${text.trim()}`;
  const room = Math.max(0, most - present.length);
  return { text: present + added.slice(0, room), cut: added.length > room };
}
