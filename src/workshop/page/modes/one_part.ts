import { Vector3 } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { redraw, say, workshop } from '../state.js';
import { looks, partsList } from '../side/parts_list.js';
import { stage } from '../view/view.js';
import { lightLevel, showWhole } from './levels.js';

/** Edit, Sculpt and Paint work on one part's own faces. */

const isFinal = ({ record }: Part): boolean => !record.mods?.length;

/** Undone to before it was made final or shown whole, it has faces here, but others in the engine. */
const isReady = (part: Part): boolean =>
  isFinal(part) && (lightLevel(part) === null || !['edit', 'paint'].includes(workshop.mode));

/** The part at work, once its faces are there. */
export function atWork(): Part | undefined {
  const [part, ...others] = workshop.editing?.selected ?? [];
  return others.length || !part?.surface.faces || !isReady(part) ? undefined : part;
}

/** Takes a part to work on; without one the chosen one, or the largest. */
export async function workOn(id?: string, sculpting = workshop.mode === 'sculpt'): Promise<boolean> {
  const editing = workshop.editing!;
  const size = ({ record: { low, high } }: Part) => Math.hypot(...low.map((v, i) => high[i] - v));
  const chosen = editing.selected.length === 1 ? editing.selected[0] : undefined;
  const part =
    editing.parts.find((one) => one.id === id) ??
    chosen ??
    [...editing.parts].sort((a, b) => size(b) - size(a))[0];
  if (!part) {
    say('Put something on the plate first.', true);
    return false;
  }
  editing.choose([part.id]);
  // Only sculpting knows what to do with a lighter level.
  if (!sculpting && !(await showWhole(part))) return false;
  // Points and faces are those of the finished shape.
  if (!isFinal(part) && !(await step('Making its changes final…', { op: 'tomesh', ids: [part.id] })))
    return false;
  if (editing.parts.find((one) => one.id === part.id)?.surface.faces) return true;
  const answer = await editing.editable(part.id);
  if (!answer.ok && answer.error) say(answer.error, true);
  return answer.ok;
}

/** After a step that gave the part other faces: says so once a brush can use them. */
export async function sayReady(id: string, done: Promise<boolean>, text: string): Promise<void> {
  if (!(await done)) return;
  // The window has asked for them by now.
  while (workshop.editing?.locked) if (!(await workshop.editing.idle())) return;
  if (workshop.editing && (await workOn(id))) say(text);
}

let tried: Part | undefined;

/** After an undo or an engine step the part may have no faces yet. */
export function keepReady(): void {
  const { editing } = workshop;
  const [part, ...others] = editing?.selected ?? [];
  if (!part || others.length || editing!.busy || part.surface.faces || tried === part) return;
  tried = part;
  void workOn(part.id);
}

/** A press on another part takes that one instead. Answers whether it did. */
export function tookOther(hit: { id: string } | null): boolean {
  if (!hit || (hit.id === atWork()?.id && workshop.editing?.chosen.length === 1)) return false;
  void workOn(hit.id);
  return true;
}

let open = false;

/** The list folded to one line, so that colors or brushes have the room. */
export function folded(): Drawn {
  const { editing } = workshop;
  const [part] = editing?.selected ?? [];
  return el(
    'div.folded',
    { key: 'folded' },
    el(
      'button',
      {
        type: 'button',
        'aria-expanded': String(open),
        onclick: () => {
          open = !open;
          redraw();
        },
      },
      el('b', 'Parts '),
      el('span.hint.num', editing?.parts.length),
      part &&
        el(
          'span.push.clip',
          el('i.swatch', { style: `background: ${looks(part.record.colors)}` }),
          part.record.name,
        ),
    ),
    open && partsList(),
    part && part.record.faces > MANY && heavy(part),
  );
}

/** With more faces than this a brush lags behind the pointer. */
const MANY = 600_000;

function heavy({ id, record: { faces } }: Part): Drawn {
  return el(
    'section.stack.tight',
    { key: 'heavy' },
    el('p', `${faces.toLocaleString('en-US')} faces make this slow. With fewer it looks the same.`),
    press(
      'Make it lighter',
      () => step('Making it lighter…', { op: 'simplify', ids: [id], keep: (0.5 * MANY) / faces }),
      'small',
    ),
  );
}

/** How many millimetres a length of the part's own space is. */
export function scaleOf(part: Part): number {
  return Math.cbrt(Math.abs(stage().body(part.id)!.matrix.determinant())) || 1;
}

export const longest = ({ record: { low, high } }: Part) => Math.max(...low.map((v, i) => high[i] - v));

/** The sides of a triangle, in millimetres. */
export function sidesOf(part: Part, triangle: number): number[] {
  const { places, tris } = part.surface;
  const { matrix } = stage().body(part.id)!;
  const [a, b, c] = [0, 1, 2].map((i) =>
    new Vector3().fromArray(places, 3 * tris[3 * triangle + i]).applyMatrix4(matrix),
  );
  return [a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)];
}
