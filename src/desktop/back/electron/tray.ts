import { Menu, Tray } from 'electron';
import type { DesktopHost } from '../host.js';

/** Keeps a reference to each tray icon. Without one, the icon would be garbage-collected and disappear. */
const kept: Tray[] = [];

export const showTray: DesktopHost['tray'] = (o) => {
  const shown = new Tray(o.icon);
  kept.push(shown);
  shown.setToolTip(o.tooltip);
  shown.setContextMenu(Menu.buildFromTemplate(o.menu.map((item) => item ?? { type: 'separator' })));
  // On a Mac a click opens the menu.
  if (process.platform !== 'darwin') shown.on('click', () => o.click());
  return {
    balloon(title, text) {
      if (process.platform === 'win32') shown.displayBalloon({ title, content: text });
    },
  };
};
