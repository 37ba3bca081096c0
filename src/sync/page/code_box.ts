import { h } from '../../base/page/dom.js';

/** A box for a sync code. It stands inside other forms, so Enter must not send those. */
export function codeBox(label: string, onenter: () => void, placeholder = label): HTMLInputElement {
  return h('input.input.sync-box', {
    maxlength: 40,
    placeholder,
    'aria-label': label,
    autocomplete: 'off',
    spellcheck: 'false',
    onkeydown(event) {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      onenter();
    },
  });
}
