import { sysText } from '../../../base/core/system_words.js';
import './bring_over.css';
import { listed } from '../../../base/core/listed.js';
import { fill, h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import type { ImportOffer } from '../../../ms_store/core/channels.js';
import { office, provide } from '../actions.js';
import { foundLines, importedText, progressText } from './words.js';

type Offered = Extract<ImportOffer, { offer: true }>;

const list = h('ul');
const line = h('p.message', { role: 'status' });
const no = button('Start fresh', () => refuse());
const yes = button('Bring over my office', () => accept(), 'primary');

const box = dialog({
  id: 'siBox',
  title: 'Bring over your office?',
  body: h(
    'div.stack',
    h(
      'p',
      sysText`You've used Pelmora from our website on this PC before. This Microsoft Store version can copy that ` +
        'office, so you carry on where you left off:',
    ),
    list,
    h(
      'p.hint',
      'Nothing in the downloaded version is changed or deleted. Your 3D models in Documents › Pelmora are already ' +
        'shared by both versions. The 3D engine downloads once more the first time you use 3D (about 400 MB). Pelmora ' +
        'restarts by itself after copying.',
    ),
    line,
  ),
  foot: [no, yes],
});

let replaces = false;
let lost: string[] = [];
let resolveOffer: (comesOver: boolean) => void = () => {};

/**
 * Offers to copy the downloaded version's office. Resolves to true if it was copied and the app is about to
 * restart.
 */
export function offerOffice(offer: Offered): Promise<boolean> {
  ({ replaces, lost } = offer);
  fill(
    list,
    foundLines(offer.found).map((found) => h('li', found)),
  );
  if (offer.running)
    say(
      line,
      'The downloaded Pelmora is still open. Close it first: right-click its icon next to the clock, then Quit.',
      'bad',
    );
  else say(line);
  no.textContent = replaces ? 'Cancel' : 'Start fresh';
  no.disabled = yes.disabled = false;
  box.hidden = false;
  setTimeout(() => yes.focus(), 30);
  return new Promise((resolve) => (resolveOffer = resolve));
}

async function refuse(): Promise<void> {
  if (!replaces) await plm.store.importDecline().catch(() => {});
  box.hidden = true;
  resolveOffer(false);
}

async function accept(): Promise<void> {
  const sure =
    !replaces ||
    (await office.confirm({
      title: 'Replace this office?',
      text:
        `What is here now${lost.length > 0 ? `: ${listed(lost)}` : ''}, with the settings and saved keys, is replaced ` +
        "with the office from the downloaded version. A copy of this office is kept in the app's data folder.",
      yes: 'Replace my office',
    }));
  if (!sure) return;
  say(line, 'Copying your office…');
  no.disabled = yes.disabled = true;
  const answer = await plm.store.importRun().catch(() => null);
  no.disabled = false;
  if (answer?.ok) {
    say(line, 'Done. Pelmora restarts in a moment with your office.');
    resolveOffer(true);
    return;
  }
  yes.disabled = false;
  say(line, answer?.error || "Your office couldn't be copied. Try again.", 'bad');
}

plm.store.onImportProgress((progress) => {
  const { done = 0, total = 0, bytes = 0, totalBytes = 0 } = progress;
  if (!box.hidden && total > 0) say(line, progressText({ done, total, bytes, totalBytes }));
});

async function storeFirstRun(): Promise<boolean> {
  const offer = await plm.store.importCheck().catch(() => null);
  if (offer?.imported) {
    const sync = await plm.sync.status().catch(() => null);
    // The owner has to type the sync code again: it was stored with the keys, which were replaced.
    const code =
      sync?.state === 'code'
        ? ' Sync stands still until you type its code again: open Settings › Sync across computers.'
        : '';
    office.note(importedText(offer.imported) + code);
  }
  return offer?.offer ? offerOffice(offer) : false;
}

provide({ storeFirstRun });
