import { h } from '../../base/page/dom.js';
import { button } from '../../base/page/kit/controls.js';
import type { OfficeState } from '../../office/core/state.js';

const TOAST_MS = 7000;

/** The small card in the office that offers the guide, and the guide's own short messages. */
export function makeOffer(S: OfficeState, save: () => void, start: () => unknown) {
  const saveState = (state: string) => {
    S.settings.guide = { state, at: Date.now() };
    save();
  };
  const hide = () => (card.hidden = true);
  const later = () => {
    hide();
    saveState('skipped');
    toast('No problem. Settings > 3D Workshop has the first-print guide whenever you want it.');
  };
  const card = h(
    'section#obOffer.ob-bubble',
    { hidden: true, 'aria-labelledby': 'obOfferT' },
    h('img', { src: 'assets/doduz.png', alt: '' }),
    h(
      'div.stack.tight',
      h('h2#obOfferT', 'Make your first 3D print'),
      h(
        'p#obOfferD',
        "We'll show you each click: pick your printer, pick a design, make it yours, and get it ready to print. About 5 minutes.",
      ),
      h(
        'div.row',
        button('Show me how', () => start()),
        button('Not now', later, 'quiet'),
      ),
      h('p.hint', 'You can start it any time from Settings.'),
    ),
  );
  const line = h('p#obToast', { role: 'status' });
  document.querySelector('#office')!.append(card, line);

  let timer = 0;
  function toast(text: string): void {
    line.textContent = text;
    clearTimeout(timer);
    timer = window.setTimeout(() => (line.textContent = ''), TOAST_MS);
  }
  return {
    toast,
    hide,
    /**
     * Called when the owner has started a print or opened a slicer. They don't need the guide anymore, so the offer
     * is hidden.
     */
    hideAfterPrint() {
      if (card.hidden) return;
      hide();
      saveState('done');
    },
    show() {
      if (S.settings.guide?.state !== 'offered') saveState('offered');
      card.hidden = false;
    },
  };
}
