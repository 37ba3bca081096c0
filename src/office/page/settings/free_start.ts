import { namesOf, PAID } from '../../../ai/core/providers.js';
import { h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { keyBox, openKeyPage, pickTab } from './providers.js';

/** Instructions for owners who have no AI key yet. */
export const freeStart = h(
  'div.notice.set-free',
  { hidden: true },
  h('h3', 'New to AI keys? Start free with Google Gemini.'),
  h(
    'ol',
    h('li', 'Click the button below and sign in with any Google account.'),
    h('li', 'Click Create API key, then Copy.'),
    h('li', 'Come back here and paste it in the key box.'),
  ),
  button('Get my free Gemini key', start, 'primary'),
  h('p.hint', `Already have a ${namesOf(PAID)} key? Pick it below.`),
);

keyBox.addEventListener('input', () => markStarted(keyBox.value !== ''));

export function markStarted(started: boolean): void {
  freeStart.classList.toggle('under-way', started);
}

function start(): void {
  pickTab('gemini');
  openKeyPage();
  markStarted(true);
  keyBox.focus();
}
