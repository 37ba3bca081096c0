const CONTROL = 'input, select, textarea';
let last = 0;
const idOf = (element: Element) => (element.id ||= `kit${++last}`);

/**
 * Tells screen readers which text in a label is the field's name, and that the explanation and the error describe the
 * field. Without this, the whole text in the label would be its name.
 */
export function nameField(field: HTMLElement, wrong?: boolean): void {
  const control = field.querySelector(CONTROL);
  const name = field.firstElementChild;
  if (!control || !name || control.hasAttribute('aria-label')) return;
  control.setAttribute('aria-labelledby', idOf(name));
  const more = [...field.children].filter((part) => part.localName === 'small' && part.textContent);
  if (more.length > 0) control.setAttribute('aria-describedby', more.map(idOf).join(' '));
  else control.removeAttribute('aria-describedby');
  if (wrong === undefined) return;
  if (wrong) control.setAttribute('aria-invalid', 'true');
  else control.removeAttribute('aria-invalid');
}

/** Focuses the first field with an error, if there is one. Call it after a form was refused. */
export function focusWrong(form: Element): void {
  const wrong = form.querySelector<HTMLElement>('[aria-invalid="true"]');
  wrong?.focus();
  wrong?.scrollIntoView({ block: 'nearest' });
}
