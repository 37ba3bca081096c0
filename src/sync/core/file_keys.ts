/**
 * The two synced folders: `docs` is Documents/Pelmora, and `photos` the Library photos. A file's key begins with one,
 * as in "docs/Models/lamp/model.stl".
 */
type Root = 'docs' | 'photos';

const PHOTO = /^([0-9a-f]{64}|[0-9a-f]{24})\.(png|jpg)$/;
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i;
const NEVER_SYNCED = /^(\.|~|thumbs\.db$|desktop\.ini$)|\.(tmp|part|crdownload)$/i;

/** Whether a file never syncs: hidden and temporary files, and those that Windows adds to folders. */
export function neverSyncs(name: string): boolean {
  return NEVER_SYNCED.test(name);
}

/**
 * Splits a file's key into its folder and path. Null if this system can't store such a file, or if the path leads out
 * of the folder: keys come from other computers and can't be trusted.
 */
export function readFileKey(key: string, platform: string): { root: Root; parts: string[] } | null {
  const [root, ...parts] = key.split('/');
  if (root === 'photos') return parts.length === 1 && PHOTO.test(parts[0]!) ? { root, parts } : null;
  if (root !== 'docs' || parts.length === 0 || key.length > 1000) return null;
  return parts.every((part) => isPlainName(part, platform) && !neverSyncs(part)) ? { root, parts } : null;
}

function isPlainName(name: string, platform: string): boolean {
  if (!name || name === '.' || name === '..' || name.length > 250 || /[\x00-\x1f/\\]/.test(name))
    return false;
  return platform !== 'win32' || !(/[<>:"|?*]|[. ]$/.test(name) || RESERVED.test(name));
}
