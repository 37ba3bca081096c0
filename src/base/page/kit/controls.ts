import { h, type Child } from '../dom.js';
import { busyWhile } from './busy.js';
import { nameField } from './name_field.js';

/**
 * A button that never submits the form around it. `look` takes the kit's classes, such as 'primary' or 'quiet small'.
 * If `onclick` returns a promise, the button is busy until the promise ends: `button('Back up', () => backUp())`.
 */
export function button(
  label: Child,
  onclick: (button: HTMLButtonElement) => unknown,
  look = '',
): HTMLButtonElement {
  const element = h(
    'button.btn',
    { type: 'button', class: look, onclick: () => busyWhile(element, () => onclick(element)) },
    label,
  );
  return element;
}

/** A field with a label and, optionally, a line that explains it. */
export function field(label: Child, control: HTMLElement, about?: Child): HTMLLabelElement {
  const element = h('label.field', h('span', label), control, about != null && h('small', about));
  if (about != null) nameField(element);
  return element;
}

/** A check box, switch or radio button with its label. */
export function tick(input: HTMLInputElement, label: Child, about?: Child, look = 'check'): HTMLLabelElement {
  return h('label', { class: look }, input, h('span', label, about != null && h('small', about)));
}

/**
 * Shows a text in a `.message` line, where it stays until the next call. If the text ends in "…", the line shows a
 * spinner. If the focus is beside the line, as after a click on a button there, the line is scrolled into view.
 */
export function say(line: HTMLElement, text = '', look: '' | 'bad' | 'good' = ''): void {
  line.textContent = text;
  line.classList.toggle('bad', look === 'bad');
  line.classList.toggle('good', look === 'good');
  line.classList.toggle('spinner', text.endsWith('…'));
  if (text && line.parentElement?.contains(document.activeElement)) line.scrollIntoView({ block: 'nearest' });
}
