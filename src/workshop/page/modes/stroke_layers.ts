import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { movedPoints } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import { adjust, endGesture, valueOf } from '../live.js';
import { redraw, workshop } from '../state.js';

/** Sculpting strokes that can be turned down or removed later, as a layer: a smile, wrinkles, a dent. */

/**
 * The layer that the owner is shaping now: the part's points when it was begun, and the number of steps before that.
 */
let newLayer: { id: string; places: Float32Array; after: number } | null = null;

/** Null if the beginning of the layer was undone, or if the part has other points by now. */
function currentLayer(part: Part): typeof newLayer {
  const isThere =
    newLayer?.id === part.id &&
    newLayer.places.length === part.surface.places.length &&
    workshop.editing!.unsaved >= newLayer.after;
  return isThere ? newLayer : null;
}

async function keepLayer(part: Part): Promise<void> {
  const { places } = currentLayer(part)!;
  const now = part.surface.places;
  const offsets = now.map((v, i) => v - places[i]);
  const moved = [...Array(now.length / 3).keys()].filter(
    (p) => offsets[3 * p] || offsets[3 * p + 1] || offsets[3 * p + 2],
  );
  newLayer = null;
  if (!moved.length) return redraw();
  const { strokes = [] } = part.record;
  const taken = new Set(strokes.map(({ name }) => name));
  let number = strokes.length + 1;
  while (taken.has(`Layer ${number}`)) number++;
  const oldPlaces = moved.flatMap((p) => [...places.subarray(3 * p, 3 * p + 3)]);
  await step(
    'Keeping it as a layer…',
    { op: 'verts', id: part.id, blob: movedPoints(moved, oldPlaces) },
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
  const shaping = currentLayer(part);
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
      strokes.map((layer) => {
        const gesture = `${id} strokes ${layer.name}`;
        const amount = valueOf(gesture, layer.amount);
        return el(
          'div.row',
          { key: layer.name },
          el(
            'div.grow',
            slider({
              label: layer.name,
              min: 0,
              max: 100,
              value: Math.round(100 * amount),
              unit: '%',
              oninput: (percent) =>
                adjust(
                  gesture,
                  percent / 100,
                  op(strokes.map((row) => (row === layer ? { ...row, amount: percent / 100 } : row))),
                  'Changing the layer…',
                ),
              onchange: endGesture,
            }),
          ),
          press(
            '×',
            () => step('Taking the layer away…', op(strokes.filter((row) => row !== layer))),
            'sign small quiet',
            { 'aria-label': `Remove ${layer.name}` },
          ),
        );
      }),
    shaping
      ? el(
          'div.row',
          { key: 'shaping' },
          press('Keep as a layer', () => keepLayer(part), 'small'),
          press(
            'No layer',
            () => {
              newLayer = null;
              redraw();
            },
            'small quiet',
          ),
        )
      : press(
          'Begin a layer',
          () => {
            newLayer = { id, places: part.surface.places, after: workshop.editing!.unsaved };
            redraw();
          },
          'small',
          { key: 'begin' },
        ),
  );
}
