const CONTROL = 'input, select, textarea';
let last = 0;
const idOf = (element: Element) => (element.id ||= `kit${++last}`);

/**
 * A field is called by its name alone; what it is for and what is wrong with it are told after that. Without this, all
 * the words inside the label would be its name.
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

/** After a form was refused: to its first field with an error, if there is one. */
export function focusWrong(form: Element): void {
  const wrong = form.querySelector<HTMLElement>('[aria-invalid="true"]');
  wrong?.focus();
  wrong?.scrollIntoView({ block: 'nearest' });
}
