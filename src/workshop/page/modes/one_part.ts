import { Vector3 } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { redraw, say, workshop } from '../state.js';
import { swatchOf, partsList } from '../side/parts_list.js';
import { stage } from '../view/view.js';
import { coarserLevel, showFinestLevel } from './levels.js';

/** Edit, Sculpt and Paint work on the faces of a single part. This file selects that part and loads its faces. */

const isFinal = ({ record }: Part): boolean => !record.mods?.length;

/**
 * Whether the faces on the page are those in the engine. They aren't after an undo to before the part's modifiers were
 * made final, or before its finest level was shown.
 */
const isReady = (part: Part): boolean =>
  isFinal(part) && (coarserLevel(part) === null || !['edit', 'paint'].includes(workshop.mode));

/** The part that is being edited, once its faces are loaded. */
export function currentPart(): Part | undefined {
  const [part, ...others] = workshop.editing?.selected ?? [];
  return others.length || !part?.surface.faces || !isReady(part) ? undefined : part;
}

/** Selects a part and loads its faces. Without `id`, it takes the selected part, or else the largest one. */
export async function workOn(id?: string, sculpting = workshop.mode === 'sculpt'): Promise<boolean> {
  const editing = workshop.editing!;
  const size = ({ record: { low, high } }: Part) => Math.hypot(...low.map((v, i) => high[i] - v));
  const chosen = editing.selected.length === 1 ? editing.selected[0] : undefined;
  const part =
    editing.parts.find((other) => other.id === id) ??
    chosen ??
    [...editing.parts].sort((a, b) => size(b) - size(a))[0];
  if (!part) {
    say('Put something on the plate first.', true);
    return false;
  }
  editing.choose([part.id]);
  // Only Sculpt mode can work on a coarser level.
  if (!sculpting && !(await showFinestLevel(part))) return false;
  // Points and faces are those of the finished shape, so the part's modifiers are made final first.
  if (!isFinal(part) && !(await step('Making its changes final…', { op: 'tomesh', ids: [part.id] })))
    return false;
  if (editing.parts.find((other) => other.id === part.id)?.surface.faces) return true;
  const answer = await editing.editable(part.id);
  if (!answer.ok && answer.error) say(answer.error, true);
  return answer.ok;
}

/** Tells the owner that the brush can be used, once a step has given the part other faces and they are loaded. */
export async function sayReady(id: string, done: Promise<boolean>, text: string): Promise<void> {
  if (!(await done)) return;
  // The step's redraw has already started to load the new faces.
  while (workshop.editing?.locked) if (!(await workshop.editing.idle())) return;
  if (workshop.editing && (await workOn(id))) say(text);
}

let loadingFor: Part | undefined;

/** Loads the part's faces if it has none, as after an undo or a step of the engine. */
export function keepFacesLoaded(): void {
  const { editing } = workshop;
  const [part, ...others] = editing?.selected ?? [];
  if (!part || others.length || editing!.busy || part.surface.faces || loadingFor === part) return;
  loadingFor = part;
  void workOn(part.id);
}

/** Switches to another part if the owner has pressed one. Returns whether it did. */
export function switchedPart(hit: { id: string } | null): boolean {
  if (!hit || (hit.id === currentPart()?.id && workshop.editing?.chosen.length === 1)) return false;
  void workOn(hit.id);
  return true;
}

let open = false;

/** The list of parts, folded to a single line so that there is room for colors or brushes. */
export function foldedPartsList(): Drawn {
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
          el('i.swatch', { style: `background: ${swatchOf(part.record.colors)}` }),
          part.record.name,
        ),
    ),
    open && partsList(),
    part && part.record.faces > MOST_SMOOTH && offerFewerFaces(part),
  );
}

/** With more faces than this a brush lags behind the pointer. */
const MOST_SMOOTH = 600_000;

function offerFewerFaces({ id, record: { faces } }: Part): Drawn {
  return el(
    'section.stack.tight',
    { key: 'heavy' },
    el('p', `${faces.toLocaleString('en-US')} faces make this slow. With fewer it looks the same.`),
    press(
      'Make it lighter',
      () => step('Making it lighter…', { op: 'simplify', ids: [id], keep: (0.5 * MOST_SMOOTH) / faces }),
      'small',
    ),
  );
}

/** How many millimeters a unit in the part's own coordinates is. */
export function scaleOf(part: Part): number {
  return Math.cbrt(Math.abs(stage().body(part.id)!.matrix.determinant())) || 1;
}

export const longest = ({ record: { low, high } }: Part) => Math.max(...low.map((v, i) => high[i] - v));

/** The sides of a triangle, in millimeters. */
export function sidesOf(part: Part, triangle: number): number[] {
  const { places, tris } = part.surface;
  const { matrix } = stage().body(part.id)!;
  const [a, b, c] = [0, 1, 2].map((i) =>
    new Vector3().fromArray(places, 3 * tris[3 * triangle + i]).applyMatrix4(matrix),
  );
  return [a.distanceTo(b), b.distanceTo(c), c.distanceTo(a)];
}
