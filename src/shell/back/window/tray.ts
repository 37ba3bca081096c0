import { sysText } from '../../../base/core/system_words.js';
import { join } from 'node:path';
import { isMac } from '../../../base/back/platform.js';
import type { DesktopHost, Tray } from '../../../desktop/back/api.js';
import { BUILT } from '../folders.js';

const STILL = 'Pelmora is still running';
const WORKING = 'Your agents keep working and scheduled jobs still run.';

interface TrayIcon {
  create: () => void;
  /** Tells the owner, once per run, that closing the window didn't end the work. */
  hint: () => void;
}

export function trayIcon(
  host: Pick<DesktopHost, 'tray' | 'notify'>,
  show: () => void,
  quit: () => unknown,
  platform?: string,
): TrayIcon {
  let tray: Tray | null = null;
  let hinted = false;
  return {
    create() {
      tray = host.tray({
        icon: trayPicture(platform),
        tooltip: 'Pelmora',
        menu: [{ label: 'Open Pelmora', click: show }, null, { label: 'Quit', click: () => void quit() }],
        click: show,
      });
    },
    hint() {
      if (hinted || !tray) return;
      hinted = true;
      try {
        if (isMac(platform))
          host.notify({
            title: STILL,
            body: `${WORKING} Click the Pelmora icon in the menu bar to open it or quit.`,
            silent: true,
          });
        else tray.balloon(STILL, sysText`${WORKING} Right-click the tray icon to quit.`);
      } catch {
        // Pelmora works without the hint.
      }
    },
  };
}

/**
 * On a Mac, the name has to end in "Template": the system then recolors the black picture for light and dark menu bars.
 */
function trayPicture(platform?: string): string {
  return join(BUILT, '..', 'build', isMac(platform) ? 'trayTemplate.png' : 'tray.png');
}
