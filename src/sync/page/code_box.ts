import { h } from '../../base/page/dom.js';

/** An input for a sync code. It lies inside other forms, and Enter must not submit those. */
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
