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
 * Electron asks the system once, and again only after some path was set. But Windows moves Documents to OneDrive at any
 * time, and what was then still made in the old place would be missing from the next start on.
 */
function askAnew(): void {
  if (process.platform !== 'win32') return;
  try {
    app.setPath('temp', app.getPath('temp'));
  } catch {
    // The folder that it knows has to do.
  }
}

/** The system has no answer for a folder that OneDrive, a move or a missing drive has left dead. */
export const folder: DesktopHost['path'] = (name) => {
  if (name in NAMES) askAnew();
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
