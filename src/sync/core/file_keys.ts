/** Files of the two synced folders, by the first part of their records' keys. */
type Root = 'docs' | 'photos';

const PHOTO = /^([0-9a-f]{64}|[0-9a-f]{24})\.(png|jpg)$/;
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i;
const PASSING = /^(\.|~|thumbs\.db$|desktop\.ini$)|\.(tmp|part|crdownload)$/i;

/** Files that belong to one computer or one moment. */
export function staysHere(name: string): boolean {
  return PASSING.test(name);
}

/**
 * Reads a file record's key. The names come from another computer: only a plain path below the folder that this
 * system can store as it stands is accepted.
 */
export function readFileKey(key: string, platform: string): { root: Root; parts: string[] } | null {
  const [root, ...parts] = key.split('/');
  if (root === 'photos') return parts.length === 1 && PHOTO.test(parts[0]!) ? { root, parts } : null;
  if (root !== 'docs' || parts.length === 0 || key.length > 1000) return null;
  return parts.every((part) => plainName(part, platform) && !staysHere(part)) ? { root, parts } : null;
}

function plainName(name: string, platform: string): boolean {
  if (!name || name === '.' || name === '..' || name.length > 250 || /[\x00-\x1f/\\]/.test(name))
    return false;
  return platform !== 'win32' || !(/[<>:"|?*]|[. ]$/.test(name) || RESERVED.test(name));
}
