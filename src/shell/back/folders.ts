import { join, resolve } from 'node:path';
import type { DesktopHost } from '../../desktop/back/api.js';

/** The built application: the page, the bridge and the back end side by side. */
export const BUILT = resolve(import.meta.dirname, '../..');
export const PAGE_FILE = join(BUILT, 'page', 'index.html');
export const ICON = join(BUILT, 'page', 'assets', 'icon.png');

export interface Folders {
  /** Documents/Pelmora, where the owner finds everything that Pelmora makes. */
  PELMORA: () => string;
  MODELS_DIR: () => string;
  PICS_DIR: () => string;
  ARCHIVE_DIR: () => string;
  LIB_PHOTOS: () => string;
}

/**
 * Returns the owner's folders. Each path is computed at every call, because the system may move Documents. No folder is
 * created here.
 */
export function openFolders(host: Pick<DesktopHost, 'path'>): Folders {
  const PELMORA = () => join(host.path('documents'), 'Pelmora');
  return {
    PELMORA,
    MODELS_DIR: () => join(PELMORA(), 'Models'),
    PICS_DIR: () => join(PELMORA(), 'Pictures'),
    ARCHIVE_DIR: () => join(PELMORA(), 'Inbox archive'),
    LIB_PHOTOS: () => join(host.path('userData'), 'Library photos'),
  };
}
