import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import { readGlb } from '../../core/glb.js';
import { sizeOf } from '../../core/place.js';
import { boxOf, chosen, chosenIds, step } from '../actions.js';
import { slider } from '../frame/tool_button.js';
import { redraw, say, workshop } from '../state.js';
import { inSight } from './in_sight.js';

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
/** Until the last change is in view. */
let looking: Promise<void> | null = null;
/** What the view shows. */
let tried: Edit | null = null;

const op = (): Edit => ({ op: 'round', ids: chosenIds(), radius, edges, shape });

export function openRound(): void {
  open = open === String(chosenIds()) ? '' : String(chosenIds());
  if (!open) return forget();
  // On a small part 2 mm would round away more than its edges.
  const thin = Math.min(...sizeOf(boxOf(chosen())!));
  radius = Math.min(2, Math.max(0.2, Math.round(thin / 2) / 5));
  workshop.keepTrial = keep;
  look();
}

function forget(): void {
  open = '';
  tried = workshop.trial = workshop.keepTrial = null;
  redraw();
}

/** Whatever is made of the model now has the edges that the owner sees. */
async function keep(): Promise<void> {
  await looking;
  const edit = tried;
  const there = workshop.editing?.parts.some(({ id }) => id === workshop.trial?.id);
  forget();
  if (edit && there) await step('Rounding the edges…', edit);
}

function look(): void {
  looking = lookNow();
}

/** Shows on the part itself how it would look; only the last of several quick changes counts. */
async function lookNow(): Promise<void> {
  redraw();
  const mine = ++asked;
  const [id, ...others] = chosenIds();
  const { editing } = workshop;
  if (!editing || others.length) return;
  if (!(await editing.idle()) || mine !== asked) return;
  const edit = op();
  const answer = await editing.preview([edit], id);
  if (mine !== asked || open !== String(chosenIds())) return;
  if (!answer.ok) return say(answer.error, true);
  const part = readGlb(answer.glb).find((one) => one.id === id);
  workshop.trial = part ? { id, surface: part.surface } : null;
  tried = part ? edit : null;
  say(answer.notes.join(' '));
}

export function roundEdges(): Drawn {
  if (!open) return null;
  if (open !== String(chosenIds())) {
    // Another part was chosen meanwhile.
    open = '';
    tried = workshop.trial = workshop.keepTrial = null;
    return null;
  }
  return el(
    'div.card.stack.tight',
    { key: 'round', ref: inSight },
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
      onchange: look,
    }),
    segments('Which edges', EDGES, edges, (to) => {
      edges = to;
      look();
    }),
    segments('How', SHAPES, shape, (to) => {
      shape = to;
      look();
    }),
    el(
      'div.row',
      press(
        'Round them',
        async () => {
          const edit = op();
          asked++;
          forget();
          await step('Rounding the edges…', edit);
        },
        'small',
      ),
      press('Cancel', forget, 'small', { 'data-escape': '' }),
    ),
  );
}
