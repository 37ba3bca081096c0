import { wontFit } from '../../../base/core/lettering.js';
import { el } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { viewOf } from '../../core/geometry.js';
import { step } from '../actions.js';
import type { Panel } from '../panel.js';
import { redraw, workshop } from '../state.js';
import { stage } from '../view/view.js';

const SHAPES = [
  { shape: 'box', label: 'Box' },
  { shape: 'cylinder', label: 'Cylinder' },
  { shape: 'sphere', label: 'Sphere' },
  { shape: 'cone', label: 'Cone' },
  { shape: 'ring', label: 'Ring' },
] as const;
/** Each new part gets the next color, so that parts are easy to tell apart. */
const COLORS = ['#d8392b', '#e2a233', '#27336b', '#8aa653', '#1f7f80', '#eda08f'];

let text = '';
/** Why this text can't be made. The engine makes at most 60 letters. */
const textError = () => wontFit(text, { max: 60 });

async function put(shape: (typeof SHAPES)[number]['shape'] | 'text', words?: string): Promise<void> {
  workshop.panel = null;
  const color = COLORS[(workshop.editing?.parts.length ?? 0) % COLORS.length];
  redraw();
  // With the focus on the view, the tools' keyboard shortcuts work on the new part right away.
  stage().canvas.focus({ preventScroll: true });
  const first = !workshop.editing?.parts.length;
  const isAdded = await step('Adding it…', { op: 'add', shape, color, ...(words && { text: words }) });
  if (isAdded && first) stage().fit(undefined, viewOf(stage().box()));
}

export const add: Panel = {
  id: 'wsAddBtn',
  label: 'Add',
  title: 'Add a shape or 3D text',
  icon: 'add',
  group: 'in',
  menu: () => [
    SHAPES.map(({ shape, label }) =>
      el('button', { type: 'button', role: 'menuitem', onclick: () => put(shape) }, label),
    ),
    el(
      'form.row',
      {
        onsubmit: (event) => {
          event.preventDefault();
          if (textError()) return;
          if (text.trim()) void put('text', text.trim());
          text = '';
        },
      },
      el('input.input', {
        placeholder: 'Your text',
        'aria-label': 'Your text',
        value: text,
        oninput: (event) => {
          text = (event.target as HTMLInputElement).value;
          redraw();
        },
      }),
      press('Add 3D text', () => {}, 'small', { type: 'submit' }),
    ),
    textError() && el('p.message.bad', { role: 'status' }, textError()),
  ],
};
