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

/** Opens a mode once the engine is idle. If the owner picks several meanwhile, the last one opens. */
export async function openMode(id: ModeName): Promise<void> {
  const { editing } = workshop;
  const next = MODES.find((other) => other.id === id);
  const thisOne = ++asked;
  const isStillWanted = () => thisOne === asked && workshop.editing === editing;
  if ((await editing?.idle()) === false || !next || !isStillWanted()) return;
  // Closes the side panel, because the mode needs the right column for its colors or brushes.
  if (workshop.panel?.side) closePanel();
  if (id === workshop.mode) return;
  say();
  if ((await next.enter?.()) === false || !isStillWanted()) return;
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
