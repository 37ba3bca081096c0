import { closePanel, redraw, say, workshop, type ModeName } from '../state.js';
import { gizmo, stage } from '../view/view.js';
import { editMode } from './edit.js';
import type { Mode } from './mode.js';
import { objectMode } from './object.js';
import { paintMode } from './paint.js';
import { sculptMode } from './sculpt.js';

export const MODES: readonly Mode[] = [objectMode, editMode, sculptMode, paintMode];

export const mode = (): Mode => MODES.find(({ id }) => id === workshop.mode)!;

let asked = 0;

/** After the step that is being done; the last one that was asked for counts. */
export async function takeMode(id: ModeName): Promise<void> {
  const { editing } = workshop;
  const next = MODES.find((one) => one.id === id);
  const mine = ++asked;
  const still = () => mine === asked && workshop.editing === editing;
  if ((await editing?.idle()) === false || !next || !still()) return;
  // Its colors and brushes need the place beside the view.
  if (workshop.panel?.side) closePanel();
  if (id === workshop.mode) return;
  say();
  if ((await next.enter?.()) === false || !still()) return;
  leaveMode();
  workshop.mode = id;
  redraw();
}

export function leaveMode(): void {
  mode().leave?.();
  stage().hover(null);
  stage().canvas.style.cursor = '';
  gizmo().cancel();
  workshop.mode = 'object';
}
