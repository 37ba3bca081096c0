import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { movedPoints } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import { adjust, gestureEnds, valueOf } from '../live.js';
import { redraw, workshop } from '../state.js';

/** Strokes that can be turned down later, or taken away: a smile, wrinkles, a dent. */

/** The surface as it was when the layer was begun, and after how many steps. */
let begun: { id: string; places: Float32Array; after: number } | null = null;

/** Undone past its beginning, or on other faces, there is no layer any more. */
function current(part: Part): typeof begun {
  const there =
    begun?.id === part.id &&
    begun.places.length === part.surface.places.length &&
    workshop.editing!.unsaved >= begun.after;
  return there ? begun : null;
}

async function keep(part: Part): Promise<void> {
  const { places } = current(part)!;
  const now = part.surface.places;
  const offsets = now.map((v, i) => v - places[i]);
  const moved = [...Array(now.length / 3).keys()].filter(
    (p) => offsets[3 * p] || offsets[3 * p + 1] || offsets[3 * p + 2],
  );
  begun = null;
  if (!moved.length) return redraw();
  const { strokes = [] } = part.record;
  const taken = new Set(strokes.map(({ name }) => name));
  let number = strokes.length + 1;
  while (taken.has(`Layer ${number}`)) number++;
  const back = moved.flatMap((p) => [...places.subarray(3 * p, 3 * p + 3)]);
  await step(
    'Keeping it as a layer…',
    { op: 'verts', id: part.id, blob: movedPoints(moved, back) },
    {
      op: 'sculpt_layers',
      id: part.id,
      names: [...strokes.map(({ name }) => name), `Layer ${number}`],
      amounts: [...strokes.map(({ amount }) => amount), 1],
      blob: new Uint8Array(offsets.buffer),
    },
  );
}

export function strokeLayers(part: Part): Drawn {
  const { id, record } = part;
  const { strokes = [] } = record;
  const shaping = current(part);
  const op = (rows: readonly { name: string; amount: number }[]) =>
    ({
      op: 'sculpt_layers',
      id,
      names: rows.map(({ name }) => name),
      amounts: rows.map(({ amount }) => amount),
      blob: new Uint8Array(),
    }) as const;
  return el(
    'section.stack.tight',
    { key: 'strokes' },
    el('h3', 'Layers'),
    el(
      'p.hint',
      shaping
        ? 'Shape it now, then keep what you did as a layer.'
        : 'What you shape in a layer can be turned down later.',
    ),
    !shaping &&
      strokes.map((one) => {
        const gesture = `${id} strokes ${one.name}`;
        const amount = valueOf(gesture, one.amount);
        return el(
          'div.row',
          { key: one.name },
          el(
            'div.grow',
            slider({
              label: one.name,
              min: 0,
              max: 100,
              value: Math.round(100 * amount),
              unit: '%',
              oninput: (percent) =>
                adjust(
                  gesture,
                  percent / 100,
                  op(strokes.map((row) => (row === one ? { ...row, amount: percent / 100 } : row))),
                  'Changing the layer…',
                ),
              onchange: gestureEnds,
            }),
          ),
          press(
            '×',
            () => step('Taking the layer away…', op(strokes.filter((row) => row !== one))),
            'sign small quiet',
            { 'aria-label': `Remove ${one.name}` },
          ),
        );
      }),
    shaping
      ? el(
          'div.row',
          { key: 'shaping' },
          press('Keep as a layer', () => keep(part), 'small'),
          press(
            'No layer',
            () => {
              begun = null;
              redraw();
            },
            'small quiet',
          ),
        )
      : press(
          'Begin a layer',
          () => {
            begun = { id, places: part.surface.places, after: workshop.editing!.unsaved };
            redraw();
          },
          'small',
          { key: 'begin' },
        ),
  );
}
