import type { Edit } from '../../editor/core/contract.js';
import { redraw, say, workshop } from './state.js';

/** Settings that change the model while they are typed or pulled. */

type Value = string | number | boolean;

/** What fields show until the engine has it. */
const ahead = new Map<string, Value>();
/** What was typed but can't be made, so the model stays as it is; until its next step, as then the fields tell of that. */
const held = new Map<string, { value: Value; at?: unknown }>();
let gesture = 0;

/** From here on it is another step for Undo. */
export function gestureEnds(): void {
  gesture++;
}

export function hold(name: string, value: Value): void {
  held.set(name, { value });
  redraw();
}

export function valueOf<T extends Value>(name: string, known: T): T {
  const typed = held.get(name);
  const { now, following } = workshop.editing!;
  if (typed && !following) typed.at ??= now;
  if (typed && (following || typed.at === now)) return typed.value as T;
  held.delete(name);
  return (ahead.get(name) as T | undefined) ?? known;
}

export function adjust(name: string, value: Value, op: Edit, text: string): void {
  const { editing } = workshop;
  if (!editing || editing.locked || (ahead.get(name) === value && !held.has(name))) return;
  held.delete(name);
  ahead.set(name, value);
  redraw();
  void editing.adjust(`${name} ${gesture}`, op, text).then((answer) => {
    // Others may have come meanwhile; the one that started the work ends it.
    if (editing.following) return;
    ahead.clear();
    if (!answer.ok && answer.error && workshop.editing === editing) say(answer.error, true);
    redraw();
  });
}
