import { fields, text } from '../../core/read.js';
import { h } from '../dom.js';

/**
 * Runs the work that a click on a button started. If it returns a promise, the button shows a spinner and ignores
 * clicks until the promise ends. If the result is `{ ok: false, error }`, the error is shown beside the button. So work
 * that shows its errors elsewhere must not return them.
 */
export function busyWhile(button: HTMLElement, work: () => unknown): void {
  if (button.ariaBusy === 'true') return;
  shown?.remove();
  const running = work();
  if (!(running instanceof Promise)) return;
  button.ariaBusy = 'true';
  void running
    .then((answer: unknown) => {
      const { ok, error } = fields(answer);
      if (ok === false && text(error)) refuse(button, text(error));
    })
    .catch((error: unknown) => reportError(error))
    .finally(() => (button.ariaBusy = null));
}

let shown: HTMLElement | undefined;

/** Shows an error above every dialog, until the next click. */
function refuse(button: HTMLElement, error: string): void {
  const { left, bottom } = button.getBoundingClientRect();
  const place = `left: ${Math.max(8, Math.min(left, innerWidth - 340))}px; top: ${Math.min(bottom + 6, innerHeight - 90)}px`;
  shown = h('p.refusal.message.bad', { role: 'alert', popover: 'auto', style: place }, error);
  // Placed inside the button's own dialog, because nothing outside an open dialog can be reached.
  (button.closest('.modal, .ws') ?? document.body).append(shown);
  shown.showPopover?.();
}
