import { inside } from '../../../base/core/listed.js';
import { calls } from '../../../base/page/bridge.js';
import { fieldInUse } from '../../../base/page/typed.js';
import type { DesignsCalls } from '../../../parts/core/channels.js';
import type { LibraryPart } from '../../../parts/core/catalogue.js';
import type { Ware } from '../../../parts/core/shelves.js';
import { viewOf } from '../../core/place.js';
import { step } from '../actions.js';
import { newEmpty, newFrom } from '../new_models.js';
import { closePanel, redraw, redrawNow, workshop } from '../state.js';
import { stage } from '../view/view.js';
import { visit } from './browse.js';
import { used } from './stock.js';

/** Something for a figure was picked before there is one. */
let waiting: Ware | null = null;
export const waitingFor = () => waiting;
export function forgetWaiting(): void {
  waiting = null;
}

export const hasFigure = () =>
  workshop.editing?.parts.some(({ record }) => record.kind === 'figure') ?? false;

/** From the shelf onto the plate, with no page in between. */
export async function take(ware: Ware): Promise<void> {
  if (workshop.waiting || workshop.editing?.locked) return;
  const { part } = ware;
  used(ware.id);
  if (!part) return startWith(ware);
  if (part.kind !== 'design' && !hasFigure()) {
    waiting = ware;
    visit('s:bodies');
    return;
  }
  if (!workshop.editing && !(await newEmpty(part.name))) return;
  if (workshop.editing) await put(part);
}

async function startWith({ id, name }: Ware): Promise<void> {
  const next = waiting;
  waiting = null;
  if (!(await newFrom(id, name))) {
    // Still on the shelf of bodies: the next one wears it.
    if (workshop.panel) waiting = next;
    redraw();
  } else if (next?.part && hasFigure()) await put(next.part);
}

async function put(part: LibraryPart): Promise<void> {
  if (workshop.panel) closePanel();
  const editing = workshop.editing!;
  const first = editing.parts.length === 0;
  const [chosen] = editing.selected;
  const on = chosen?.record.kind === 'figure' ? chosen.id : chosen?.record.on;
  const done = await step(`Making your ${inside(part.name)}…`, {
    op: 'part',
    part: part.id,
    params: {},
    plate: part.kind === 'design',
    ...(part.kind !== 'design' && on && { on }),
  });
  if (!done) return;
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
