import { sysText } from '../../../base/core/system_words.js';
import { h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { offerOffice } from '../bring_over/bring_over.js';
import { checkButton } from '../frame/update.js';
import { backupLine } from './backup.js';
import { leaveSettings } from './leave.js';

const line = h('p.message', { role: 'status' });

/** Parts of Settings → App that only the Microsoft Store version shows. */
export const storeStartUp = h(
  'div.stack',
  { hidden: true },
  h(
    'p.hint',
    sysText`To start Pelmora in the tray when you sign in to Windows, turn it on in Windows Settings › Apps › Startup.`,
  ),
  h(
    'div.row',
    button('Open Windows startup settings', () => openStartup()),
    line,
  ),
);
export const storeUpdates = h('span.hint', { hidden: true }, 'Updates come from the Microsoft Store.');

export const bringOver = h(
  'div.row',
  { hidden: true },
  button('Bring over my office from the downloaded version', () => bring()),
);

export function applyStoreUi(loginRow: HTMLElement): void {
  loginRow.hidden = true;
  checkButton.hidden = true;
  storeStartUp.hidden = false;
  storeUpdates.hidden = false;
  bringOver.hidden = false;
}

async function bring(): Promise<void> {
  say(backupLine);
  const offer = await plm.store.importCheck(true).catch(() => null);
  if (!offer?.offer)
    return say(backupLine, sysText`There's no office from the downloaded Pelmora on this PC.`);
  if (await leaveSettings()) await offerOffice(offer);
}

async function openStartup(): Promise<void> {
  const { ok } = await plm.store.startupSettings().catch(() => ({ ok: false }));
  say(
    line,
    ok
      ? 'Windows Settings opened. Turn on Pelmora there.'
      : 'Open Windows Settings › Apps › Startup and turn on Pelmora.',
  );
}
