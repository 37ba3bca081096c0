import { isMac } from '../../../base/back/platform.js';
import type { DesktopHost } from '../../../desktop/back/api.js';
import type { PrefsFile } from '../prefs.js';

const LINE = { type: 'separator' };
const roles = (...names: string[]) => names.map((role) => ({ role }));

/** The Mac's menu bar, made of the system's own items; an installed build has no reload and no developer tools. */
export function macMenuTemplate(quit: () => unknown, packaged = true): object[] {
  return [
    {
      label: 'Pelmora',
      submenu: [
        ...roles('about'),
        LINE,
        ...roles('hide', 'hideOthers', 'unhide'),
        LINE,
        // The system's own Quit item would end running work without asking.
        { label: 'Quit Pelmora', accelerator: 'Command+Q', click: quit },
      ],
    },
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        ...(packaged ? [] : [...roles('reload', 'toggleDevTools'), LINE]),
        ...roles('resetZoom', 'zoomIn', 'zoomOut'),
        LINE,
        ...roles('togglefullscreen'),
      ],
    },
    // The standard Window menu, and Command+W, which other applications have in their File menu.
    { role: 'windowMenu', submenu: [...roles('close', 'minimize', 'zoom'), LINE, ...roles('front')] },
  ];
}

/**
 * Offers to move Pelmora to the Applications folder, because a copy started from the disk image or from Downloads can't
 * update itself. Returns true if it was moved. It then starts again from its new place, and this start has to end.
 */
export async function offerMoveToApplications(
  host: Pick<DesktopHost, 'packaged' | 'ask' | 'moveToApplications'>,
  file: PrefsFile,
  inApplications = process.execPath.includes('/Applications/'),
  platform?: string,
): Promise<boolean> {
  if (!isMac(platform) || !host.packaged || inApplications) return false;
  try {
    if (file.prefs().moveAsked) return false;
    const answer = await host.ask({
      type: 'question',
      message: 'Move Pelmora to your Applications folder?',
      detail:
        'Pelmora is running from your Downloads or from the disk image. In the Applications folder it can update itself and starts faster. Your office and your keys stay as they are.',
      buttons: ['Move to Applications', 'Not now'],
      defaultId: 0,
      cancelId: 1,
    });
    if (answer === 0) return host.moveToApplications() === true;
    file.change({ moveAsked: true });
  } catch {
    // The next start asks again.
  }
  return false;
}
