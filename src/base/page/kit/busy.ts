import { fields, text } from '../../core/read.js';
import { h } from '../dom.js';

/**
 * Keeps a button busy until the work that its click began has ended: it turns its sign and takes no second click. Work
 * that ends in a refusal, `{ ok: false, error }`, and says it nowhere else has its sentence shown beside the button.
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

/** Above every dialog, until the next click. */
function refuse(button: HTMLElement, error: string): void {
  const { left, bottom } = button.getBoundingClientRect();
  const place = `left: ${Math.max(8, Math.min(left, innerWidth - 340))}px; top: ${Math.min(bottom + 6, innerHeight - 90)}px`;
  shown = h('p.refusal.message.bad', { role: 'alert', popover: 'auto', style: place }, error);
  // In the button's own layer: what lies outside an open dialog can't be reached.
  (button.closest('.modal, .ws') ?? document.body).append(shown);
  shown.showPopover?.();
}
