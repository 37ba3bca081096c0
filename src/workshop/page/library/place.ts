import { inside } from '../../../base/core/listed.js';
import { calls } from '../../../base/page/bridge.js';
import { fieldInUse } from '../../../base/page/typed.js';
import type { DesignsCalls } from '../../../parts/core/channels.js';
import type { LibraryPart } from '../../../parts/core/catalogue.js';
import type { Ware } from '../../../parts/core/shelves.js';
import { viewOf } from '../../core/geometry.js';
import { step } from '../actions.js';
import { newEmpty, newFrom } from '../new_models.js';
import { closePanel, redraw, redrawNow, workshop } from '../state.js';
import { stage } from '../view/view.js';
import { visit } from './browse.js';
import { noteUsed } from './stock.js';

/** A part for a figure, such as a hat, that was picked before the model has a figure. */
let waiting: Ware | null = null;
export const waitingFor = () => waiting;
export function forgetWaiting(): void {
  waiting = null;
}

export const hasFigure = () =>
  workshop.editing?.parts.some(({ record }) => record.kind === 'figure') ?? false;

/** Puts a design on the plate, or starts a new model with it. */
export async function pickWare(ware: Ware): Promise<void> {
  if (workshop.waiting || workshop.editing?.locked) return;
  const { part } = ware;
  noteUsed(ware.id);
  if (!part) return startWith(ware);
  if (part.kind !== 'design' && !hasFigure()) {
    waiting = ware;
    visit('s:bodies');
    return;
  }
  if (!workshop.editing && !(await newEmpty(part.name))) return;
  if (workshop.editing) await placePart(part);
}

async function startWith({ id, name }: Ware): Promise<void> {
  const next = waiting;
  waiting = null;
  if (!(await newFrom(id, name))) {
    // The Library is still open, so the part goes onto the next figure that is picked.
    if (workshop.panel) waiting = next;
    redraw();
  } else if (next?.part && hasFigure()) await placePart(next.part);
}

async function placePart(part: LibraryPart): Promise<void> {
  if (workshop.panel) closePanel();
  const editing = workshop.editing!;
  const first = editing.parts.length === 0;
  const [chosen] = editing.selected;
  const on = chosen?.record.kind === 'figure' ? chosen.id : chosen?.record.on;
  const isPlaced = await step(`Making your ${inside(part.name)}…`, {
    op: 'part',
    part: part.id,
    params: {},
    plate: part.kind === 'design',
    ...(part.kind !== 'design' && on && { on }),
  });
  if (!isPlaced) return;
  if (part.kind === 'design')
    void calls<DesignsCalls>('designs')
      .placed(part.id)
      .catch(() => {});
  if (first) stage().fit(undefined, viewOf(stage().box()));
  redrawNow();
  if (fieldInUse()) return;
  const text = document.querySelector<HTMLInputElement>('.wl-params :is(input[type=text].wl-text, textarea)');
  text?.focus({ preventScroll: true });
  text?.select();
}
