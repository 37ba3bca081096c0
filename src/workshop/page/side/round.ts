import { BufferAttribute } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import { readGlb } from '../../core/glb.js';
import { sizeOf } from '../../core/geometry.js';
import { boxOf, chosen, chosenIds, step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import { redraw, say, workshop } from '../state.js';
import { matrixOf } from '../view/body.js';
import { scrollOnce } from './in_sight.js';

const EDGES = [
  { id: 'all', label: 'All' },
  { id: 'top', label: 'Top' },
  { id: 'foot', label: 'Bottom' },
  { id: 'upright', label: 'Upright' },
] as const;
const SHAPES = [
  { id: 'round', label: 'Round' },
  { id: 'flat', label: 'Slanted' },
] as const;

let open = '';
let radius = 2;
let edges: (typeof EDGES)[number]['id'] = 'all';
let shape: (typeof SHAPES)[number]['id'] = 'round';
let asked = 0;
/** Resolves when the last change is previewed. */
let previewing: Promise<void> | null = null;
/** The edit that is previewed in the view. */
let previewed: Edit | null = null;

const op = (): Edit => ({ op: 'round', ids: chosenIds(), radius, edges, shape });

export function openRound(): void {
  open = open === String(chosenIds()) ? '' : String(chosenIds());
  if (!open) return endPreview();
  // On a small part, 2 mm would round away more than the edges.
  const thin = Math.min(...sizeOf(boxOf(chosen())!));
  radius = Math.min(2, Math.max(0.2, Math.round(thin / 2) / 5));
  workshop.applyPreview = applyPreview;
  preview();
}

function endPreview(): void {
  open = '';
  previewed = workshop.preview = workshop.applyPreview = null;
  redraw();
}

/** Applies the previewed edges, so that whatever is made of the model has them too. */
async function applyPreview(): Promise<void> {
  await previewing;
  const edit = previewed;
  const partExists = workshop.editing?.parts.some(({ id }) => id === workshop.preview?.id);
  endPreview();
  if (edit && partExists) await step('Rounding the edges…', edit);
}

function preview(): void {
  previewing = previewNow();
}

/** Previews the edges on the part itself. Only the last of several quick changes counts. */
async function previewNow(): Promise<void> {
  redraw();
  const thisOne = ++asked;
  const [id, ...others] = chosenIds();
  const { editing } = workshop;
  if (!editing || others.length) return;
  if (!(await editing.idle()) || thisOne !== asked) return;
  // While the engine was busy, the owner may have selected something else, or nothing.
  if (open !== String(chosenIds())) return;
  const edit = op();
  const { matrix } = chosen()[0];
  const answer = await editing.preview([edit], id);
  if (thisOne !== asked || open !== String(chosenIds())) return;
  if (!answer.ok) return say(answer.error, true);
  const part = readGlb(answer.glb).find((other) => other.id === id);
  if (part) {
    // The engine may have applied the part's scale to its points. The view still shows them with the old matrix.
    const toOld = matrixOf(matrix).invert().multiply(matrixOf(part.matrix));
    new BufferAttribute(part.surface.places, 3).applyMatrix4(toOld);
  }
  workshop.preview = part ? { id, surface: part.surface } : null;
  previewed = part ? edit : null;
  say(answer.notes.join(' '));
}

export function roundEdges(): Drawn {
  if (!open) return null;
  if (open !== String(chosenIds())) {
    // Another part was selected meanwhile.
    open = '';
    previewed = workshop.preview = workshop.applyPreview = null;
    return null;
  }
  return el(
    'div.card.stack.tight',
    { key: 'round', ref: scrollOnce },
    slider({
      label: 'Size',
      min: 0.2,
      max: 12,
      step: 0.2,
      value: radius,
      oninput: (value) => {
        radius = value;
        redraw();
      },
      onchange: preview,
    }),
    segments('Which edges', EDGES, edges, (to) => {
      edges = to;
      preview();
    }),
    segments('How', SHAPES, shape, (to) => {
      shape = to;
      preview();
    }),
    el(
      'div.row',
      press(
        'Round them',
        async () => {
          const edit = op();
          asked++;
          endPreview();
          await step('Rounding the edges…', edit);
        },
        'small',
      ),
      press('Cancel', endPreview, 'small', { 'data-escape': '' }),
    ),
  );
}
