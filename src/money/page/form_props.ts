import type { VNode } from 'preact';
import type { Drawn } from '../../base/page/draw.js';
import { busyWhile } from '../../base/page/kit/busy.js';
import { press } from '../../base/page/kit/drawn.js';

/** Returns the props for a form whose submit button and Enter key both run `work`. While it runs, they do nothing. */
export function formProps(work: () => unknown): {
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

export function submitButton(label: Drawn, look = '', more: Record<string, unknown> = {}): VNode {
  return press(label, () => {}, look, { type: 'submit', ...more });
}

/**
 * Removes the saved values from a form's unsaved changes. Values that the owner has typed while saving was in
 * progress stay.
 */
export function dropSaved(typed: object, sent: object): void {
  for (const [key, value] of Object.entries(sent))
    if (Reflect.get(typed, key) === value) Reflect.deleteProperty(typed, key);
}
