import type { Edit } from '../../editor/core/contract.js';
import { redraw, say, shop } from './shop.js';

/** Settings that change the model while they are typed or pulled. */

type Value = string | number | boolean;

/** What fields show until the engine has it. */
const ahead = new Map<string, Value>();
let gesture = 0;

/** From here on it is another step for Undo. */
export function gestureEnds(): void {
  gesture++;
}

export function valueOf<T extends Value>(name: string, known: T): T {
  return (ahead.get(name) as T | undefined) ?? known;
}

export function adjust(name: string, value: Value, op: Edit, text: string): void {
  const { editing } = shop;
  if (!editing || editing.locked || ahead.get(name) === value) return;
  ahead.set(name, value);
  redraw();
  void editing.adjust(`${name} ${gesture}`, op, text).then((answer) => {
    // Others may have come meanwhile; the one that started the work ends it.
    if (editing.following) return;
    ahead.clear();
    if (!answer.ok && answer.error && shop.editing === editing) say(answer.error, true);
    redraw();
  });
}
