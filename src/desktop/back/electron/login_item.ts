import { app } from 'electron';
import type { DesktopHost } from '../host.js';

export const setLoginItem: DesktopHost['loginItem'] = (open, args, chosen) => {
  // One that the owner removed in the Mac's settings can't be told from one that was never there.
  if (!chosen && process.platform === 'darwin') return;
  // Windows keeps what the owner switched off under "Startup apps" apart; only the owner's own choice here undoes it.
  const off = !chosen && (app.getLoginItemSettings({ args }).launchItems ?? []).some((item) => !item.enabled);
  app.setLoginItemSettings({ openAtLogin: open, args, enabled: !off });
};
