/**
 * Stores small things that should survive a reload of the page. It may be reloaded at any moment: by sync, a restored
 * backup, a quit or a crash. The browser writes to the disk only seconds later, so a power cut may lose the newest
 * values.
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
    // The storage is small, and the disk may be full. The page works without it.
  }
}
