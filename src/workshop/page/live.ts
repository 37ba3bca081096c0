import type { Edit } from '../../editor/core/contract.js';
import { redraw, say, workshop } from './state.js';

/** Settings that change the model while the owner types or drags a slider. */

type Value = string | number | boolean;

/** Values that the engine is still applying. Fields show these instead of the part's own. */
const pending = new Map<string, Value>();
/**
 * Typed values that can't be made, such as an empty text. The field keeps showing its value until the model changes in
 * another way.
 */
const invalid = new Map<string, { value: Value; at?: unknown }>();
let gesture = 0;

/** Later values belong to a new undo step. */
export function endGesture(): void {
  gesture++;
}

export function holdInvalid(name: string, value: Value): void {
  invalid.set(name, { value });
  redraw();
}

export function valueOf<T extends Value>(name: string, known: T): T {
  const typed = invalid.get(name);
  const { now, following } = workshop.editing!;
  if (typed && !following) typed.at ??= now;
  if (typed && (following || typed.at === now)) return typed.value as T;
  invalid.delete(name);
  return (pending.get(name) as T | undefined) ?? known;
}

export function adjust(name: string, value: Value, op: Edit, text: string): void {
  const { editing } = workshop;
  if (!editing || editing.locked || (pending.get(name) === value && !invalid.has(name))) return;
  invalid.delete(name);
  pending.set(name, value);
  redraw();
  void editing.adjust(`${name} ${gesture}`, op, text).then((answer) => {
    // This value was only added to work that an earlier call has started. That call runs the lines below once
    // everything is done.
    if (editing.following) return;
    pending.clear();
    if (!answer.ok && answer.error && workshop.editing === editing) say(answer.error, true);
    redraw();
  });
}
