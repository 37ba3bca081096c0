import { app } from 'electron';
import type { DesktopHost } from '../host.js';

export const setLoginItem: DesktopHost['loginItem'] = (open, args, chosen) => {
  // On a Mac, a login item that the owner removed looks like one that never existed. So it is only changed when the
  // owner chooses.
  if (!chosen && process.platform === 'darwin') return;
  // Windows remembers separately what the owner turned off under "Startup apps". Only a new choice in Pelmora turns it
  // on again.
  const off = !chosen && (app.getLoginItemSettings({ args }).launchItems ?? []).some((item) => !item.enabled);
  app.setLoginItemSettings({ openAtLogin: open, args, enabled: !off });
};
