import type { VNode } from 'preact';
import type { Drawn } from '../../base/page/draw.js';
import { busyWhile } from '../../base/page/kit/busy.js';
import { press } from '../../base/page/kit/drawn.js';

/** For a drawn form: its main button and Enter in a field do the same work, once at a time. */
export function sends(work: () => unknown): {
  novalidate: true;
  onsubmit: (event: SubmitEvent) => void;
} {
  return {
    novalidate: true,
    onsubmit(event: SubmitEvent) {
      event.preventDefault();
      busyWhile(event.submitter ?? (event.currentTarget as HTMLElement), work);
    },
  };
}

export function sendButton(label: Drawn, look = '', more: Record<string, unknown> = {}): VNode {
  return press(label, () => {}, look, { type: 'submit', ...more });
}

/** What was saved is the book's from now on; what was typed since then is still to be saved. */
export function dropSaved(typed: object, sent: object): void {
  for (const [key, value] of Object.entries(sent))
    if (Reflect.get(typed, key) === value) Reflect.deleteProperty(typed, key);
}
