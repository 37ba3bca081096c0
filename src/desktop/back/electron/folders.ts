import { sysText } from '../../../base/core/system_words.js';
import { app } from 'electron';
import { isMac } from '../../../base/back/platform.js';
import { PlainError } from '../../../base/core/plain_error.js';
import type { DesktopHost } from '../host.js';

const NAMES: Partial<Record<string, string>> = {
  documents: 'Documents',
  desktop: 'Desktop',
  downloads: 'Downloads',
};

/**
 * Makes Electron ask Windows again for the folders. Electron otherwise remembers the first answer until any path is
 * set. But Windows may move Documents to OneDrive at any time, and files that Pelmora still saved in the old place
 * would be missing after its next start.
 */
function forgetFolders(): void {
  if (process.platform !== 'win32') return;
  try {
    app.setPath('temp', app.getPath('temp'));
  } catch {
    // The folder that Electron remembers has to do.
  }
}

/**
 * Returns the path of a folder. If OneDrive, a move or a missing drive has left the folder invalid, the system doesn't
 * know it, and this throws a message for the owner.
 */
export const folder: DesktopHost['path'] = (name) => {
  if (name in NAMES) forgetFolders();
  try {
    return app.getPath(name);
  } catch (cause) {
    const shown = NAMES[name];
    if (!shown) throw cause;
    throw new PlainError(
      isMac()
        ? `Your Mac can't find your ${shown} folder. Check it in Finder, then try again.`
        : sysText`Windows can't find your ${shown} folder: it may be on a drive that isn't connected, or OneDrive has left it. Connect the drive, or right-click ${shown} in File Explorer, choose Properties > Location > Restore Default, then try again.`,
      { cause },
    );
  }
};
