import { Matrix4, Vector3 } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { middleOf } from '../../core/geometry.js';
import { boxOf, change, chosen, chosenIds, step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import { redraw } from '../state.js';
import { aroundPoint } from '../view/gizmo.js';
import { modifiers } from './modifiers.js';
import { numberField } from './number.js';

let keep = 50;
/** The face size that the owner has typed. Null: it depends on the size of the selected parts. */
let typedFaceSize: number | null = null;

/** What owners rarely need: turning by numbers, fewer faces, and changes that stay adjustable. */
export function more(): Drawn {
  const parts = chosen();
  const faces = parts.reduce((sum, { record }) => sum + record.faces, 0);
  return el(
    'details.fold.more',
    { key: 'more' },
    el('summary', 'More'),
    el(
      'div.stack.tight',
      el(
        'div.measures',
        (['Tip', 'Roll', 'Turn'] as const).map((label, i) =>
          numberField({ id: label, label, unit: '°', value: 0, step: 15, onchange: (by) => turn(i, by) }),
        ),
      ),
      press(
        'Set down on the plate',
        () => step('Setting it down…', { op: 'align', ids: chosenIds(), axis: 'z', to: 'plate' }),
        'small',
      ),
      el('h4', 'Fewer faces ', el('span.hint.num', faces.toLocaleString('en-US'))),
      slider({
        label: 'Keep',
        min: 5,
        max: 95,
        step: 5,
        value: keep,
        unit: '%',
        oninput: (value) => {
          keep = value;
          redraw();
        },
      }),
      press(
        'Simplify',
        () => step('Simplifying…', { op: 'simplify', ids: chosenIds(), keep: keep / 100 }),
        'small',
      ),
      el('h4', 'Other faces'),
      el(
        'div.row',
        press(
          'Rounder',
          () => step('Rounding it…', { op: 'subdiv', ids: chosenIds(), levels: faces < 500 ? 3 : 1 }),
          'small',
          {
            title: 'More faces, rounded off as a whole',
          },
        ),
        press(
          'One even skin',
          () => step('Making one skin…', { op: 'remesh', ids: chosenIds(), size: faceSize() }),
          'small',
          { title: 'Melts what runs into each other into one closed surface with even faces' },
        ),
      ),
      numberField({
        id: 'skin',
        label: 'Face size',
        value: faceSize(),
        step: 0.1,
        min: 0.05,
        onchange: (size) => {
          typedFaceSize = size;
          redraw();
        },
      }),
      parts.length === 1 && modifiers(parts[0]),
    ),
  );
}

function faceSize(): number {
  const box = boxOf(chosen());
  const longestSide = box ? Math.max(...box.high.map((v, i) => v - box.low[i])) : 50;
  return typedFaceSize ?? Math.max(0.2, Number((longestSide / 120).toFixed(1)));
}

function turn(axis: number, degrees: number): void {
  const box = boxOf(chosen());
  if (!box) return;
  const axisDirection = new Vector3().setComponent(axis, 1);
  change(
    chosenIds(),
    aroundPoint(
      new Vector3(...middleOf(box)),
      new Matrix4().makeRotationAxis(axisDirection, (degrees * Math.PI) / 180),
    ),
  );
}
