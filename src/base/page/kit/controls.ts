import { h, type Child } from '../dom.js';
import { busyWhile } from './busy.js';
import { nameField } from './name_field.js';

/**
 * A button that never sends the form it stands in. Its look is any of the kit's: 'primary', 'quiet small'. When its
 * work is a promise, the button is busy until that ends: `button('Back up', () => backUp())`.
 */
export function button(
  label: Child,
  onclick: (button: HTMLButtonElement) => unknown,
  look = '',
): HTMLButtonElement {
  const it = h(
    'button.btn',
    { type: 'button', class: look, onclick: () => busyWhile(it, () => onclick(it)) },
    label,
  );
  return it;
}

/** A labelled field, with an optional line on what it is for. */
export function field(label: Child, control: HTMLElement, about?: Child): HTMLLabelElement {
  const it = h('label.field', h('span', label), control, about != null && h('small', about));
  if (about != null) nameField(it);
  return it;
}

/** A check box, switch or radio button with its words. */
export function tick(input: HTMLInputElement, label: Child, about?: Child, look = 'check'): HTMLLabelElement {
  return h('label', { class: look }, input, h('span', label, about != null && h('small', about)));
}

/**
 * Writes into a `.message` line; nothing empties it. Words that end in "…" tell of something that goes on, and turn
 * their sign. An answer to a click beside the line is scrolled to.
 */
export function say(line: HTMLElement, text = '', look: '' | 'bad' | 'good' = ''): void {
  line.textContent = text;
  line.classList.toggle('bad', look === 'bad');
  line.classList.toggle('good', look === 'good');
  line.classList.toggle('spinner', text.endsWith('…'));
  if (text && line.parentElement?.contains(document.activeElement)) line.scrollIntoView({ block: 'nearest' });
}
