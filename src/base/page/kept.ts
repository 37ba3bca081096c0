/**
 * Small things that the page finds again when it is loaded anew. It may end at any moment: by sync, a restored
 * backup, a quit or a crash. The browser writes them only seconds later, so a power cut may take the newest.
 */
export function kept(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

export function keep(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value));
  } catch {
    // There is little room, and a disk can be full; the page itself goes on.
  }
}
