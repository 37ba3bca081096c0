import { closePanel, redraw, say, shop, type ModeName } from '../shop.js';
import { gizmo, stage } from '../view/view.js';
import { editMode } from './edit.js';
import type { Mode } from './mode.js';
import { objectMode } from './object.js';
import { paintMode } from './paint.js';
import { sculptMode } from './sculpt.js';

export const MODES: readonly Mode[] = [objectMode, editMode, sculptMode, paintMode];

export const mode = (): Mode => MODES.find(({ id }) => id === shop.mode)!;

export async function takeMode(id: ModeName): Promise<void> {
  const next = MODES.find((one) => one.id === id);
  // Its colors and brushes need the place beside the view.
  if (shop.panel?.side && !shop.editing?.busy) closePanel();
  if (!next || id === shop.mode || shop.editing?.busy) return;
  say();
  if ((await next.enter?.()) === false) return;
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
