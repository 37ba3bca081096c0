import { closePanel, redraw, say, shop, type ModeName } from '../shop.js';
import { gizmo, stage } from '../view/view.js';
import { editMode } from './edit.js';
import type { Mode } from './mode.js';
import { objectMode } from './object.js';
import { paintMode } from './paint.js';
import { sculptMode } from './sculpt.js';

export const MODES: readonly Mode[] = [objectMode, editMode, sculptMode, paintMode];

export const mode = (): Mode => MODES.find(({ id }) => id === shop.mode)!;

let asked = 0;

/** After the step that is being done; the last one that was asked for counts. */
export async function takeMode(id: ModeName): Promise<void> {
  const { editing } = shop;
  const next = MODES.find((one) => one.id === id);
  const mine = ++asked;
  const still = () => mine === asked && shop.editing === editing;
  if ((await editing?.idle()) === false || !next || !still()) return;
  // Its colors and brushes need the place beside the view.
  if (shop.panel?.side) closePanel();
  if (id === shop.mode) return;
  say();
  if ((await next.enter?.()) === false || !still()) return;
  leaveMode();
  shop.mode = id;
  redraw();
}

export function leaveMode(): void {
  mode().leave?.();
  stage().hover(null);
  stage().canvas.style.cursor = '';
  gizmo().cancel();
  shop.mode = 'object';
}
