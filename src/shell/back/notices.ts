import { text } from '../../base/core/read.js';
import type { DesktopHost } from '../../desktop/back/api.js';
import { APP } from '../core/channels.js';
import type { MainWindow } from './window/window.js';

/** Notifies the owner that an agent has finished, unless they are looking at the office. */
export function notifyOwner(
  host: Pick<DesktopHost, 'notify'>,
  window: MainWindow,
  title: unknown,
  body: unknown,
): boolean {
  if (window.inFront()) return false;
  return host.notify({
    title: (text(title) || 'Pelmora').slice(0, 120),
    body: text(body).slice(0, 240),
    onClick() {
      window.show();
      window.toWin(APP.onOpenInbox);
    },
  });
}
