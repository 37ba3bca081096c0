import { sysText } from '../../../base/core/system_words.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import { areaAround, faceMiddles, facesUnder, finerFor, painted, type Paintable } from '../../core/paint.js';
import type { Part } from '../../core/parts.js';
import type { Look } from '../../core/surface.js';
import { step } from '../actions.js';
import { slider, toolButton } from '../frame/tool_button.js';
import { redraw, say, workshop } from '../state.js';
import { colorRow, namesOf } from '../side/colors.js';
import { shareCaches, shadingOf } from '../view/caches.js';
import type { Drag, Point } from '../view/pointer_input.js';
import { Ring } from '../view/ring.js';
import type { Hit } from '../view/stage.js';
import { stage } from '../view/view.js';
import type { Mode } from './mode.js';
import { layers, layPicture, pickPicture, pictureSize } from './layers.js';
import {
  currentPart,
  foldedPartsList,
  keepFacesLoaded,
  longest,
  sayReady,
  scaleOf,
  sidesOf,
  switchedPart,
  workOn,
} from './one_part.js';

type Tool = 'brush' | 'area' | 'bucket' | 'picture';
const FINISHES = [
  { id: 'matte', label: 'Matte' },
  { id: 'silk', label: 'Silk' },
  { id: 'metal', label: 'Metal' },
  { id: 'wood', label: 'Wood' },
] as const;

const state = { tool: 'brush' as Tool, size: 9, color: '#d8392b' };
/** Colors the owner added and hasn't used yet. */
const unusedColors: string[] = [];
let adding = false;
let ring: Ring | null = null;

function set(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  redraw();
}

/** The colors in use, then those that were added but not used yet. */
function palette(): string[] {
  const used =
    workshop.editing?.parts.flatMap(({ record }) => record.colors.map((color) => color.toLowerCase())) ?? [];
  return [
    ...new Set([
      ...(currentPart()?.record.colors ?? []).map((c) => c.toLowerCase()),
      ...used,
      ...unusedColors,
    ]),
  ];
}

export const paintMode: Mode = {
  id: 'paint',
  label: 'Paint',
  title: 'Color faces for multi-color printing',
  hint: sysText`Drag on the model to paint, beside it to turn it · 1 to 9 pick a color · Ctrl+Z undo`,

  async enter() {
    const ready = await workOn(undefined, false);
    const part = currentPart();
    if (part) {
      const [first, second] = palette();
      if (!palette().includes(state.color)) state.color = second ?? first;
      state.size = Math.max(1, Math.round(longest(part) / 9));
    }
    return ready;
  },
  leave: () => ring?.hide(),

  tools: () => [
    toolButton({
      id: 'brush',
      icon: 'brush',
      label: 'Brush',
      on: state.tool === 'brush',
      onclick: () => set({ tool: 'brush' }),
    }),
    toolButton({
      id: 'area',
      icon: 'faces',
      label: 'Fill an area',
      title: 'Fills up to the next edge',
      on: state.tool === 'area',
      onclick: () => set({ tool: 'area' }),
    }),
    toolButton({
      id: 'bucket',
      icon: 'bucket',
      label: 'Fill a part',
      on: state.tool === 'bucket',
      onclick: () => set({ tool: 'bucket' }),
    }),
    toolButton({
      id: 'picture',
      icon: 'picture',
      label: 'Picture',
      title: 'Lays a picture on the model',
      on: state.tool === 'picture',
      onclick: async () => {
        if (await pickPicture()) set({ tool: 'picture' });
      },
    }),
    state.tool === 'brush' && [
      el('hr', { key: 'line' }),
      slider({ label: 'Brush size', min: 1, max: 60, value: state.size, oninput: (size) => set({ size }) }),
    ],
  ],

  side: () => [
    foldedPartsList(),
    state.tool === 'picture' && pictureSize(),
    colors(),
    finish(),
    layers(currentPart()),
    fineness(),
  ],

  hover(point) {
    const hit = point && stage().hit(point.x, point.y, undefined, true);
    ring ??= new Ring(stage());
    const isCurrentPart = hit && hit.id === currentPart()?.id;
    stage().hover(hit && (!isCurrentPart || state.tool === 'bucket') ? hit.id : null);
    stage().canvas.style.cursor = hit && state.tool !== 'brush' ? 'crosshair' : '';
    if (isCurrentPart && state.tool === 'brush')
      ring.show(hit.at, hit.normal, state.size, `${state.color}88`);
    else ring.hide();
  },

  press(point) {
    const hit = stage().hit(point.x, point.y);
    if (!hit || workshop.editing!.busy) return null;
    const still: Drag = { move() {}, end() {}, cancel() {} };
    if (state.tool === 'bucket') {
      workshop.editing!.color([hit.id], state.color);
      return still;
    }
    if (switchedPart(hit)) return still;
    const part = currentPart()!;
    if (state.tool !== 'picture' && hasOnlyColor(part, state.color)) {
      say(`${part.record.name} has this color already. Pick another one on the right, then paint.`);
      return still;
    }
    // The brush colors whole faces. A face larger than the brush is split first, as it would otherwise color a whole
    // side.
    const size = finerFor(state.size, Math.max(...sidesOf(part, hit.triangle)), longest(part));
    if (state.tool === 'brush' && size) {
      void sayReady(part.id, refine(part, size), 'Its faces are fine enough now. Go on and paint.');
      return still;
    }
    if (state.tool === 'brush') return stroke(part, point);
    if (state.tool === 'picture') {
      void layPicture(part, hit).then((laid) => laid && set({ tool: 'brush' }));
      return still;
    }
    const surface = part.surface as Paintable;
    const area = areaAround(surface, shadingOf(surface).around, surface.faces.of[hit.triangle]);
    commit(part, ...withFacesColored(surface, area));
    return still;
  },

  key(event) {
    const color = palette()[Number(event.key) - 1];
    if (color) set({ color });
    else if (event.key === '[') set({ size: Math.max(1, Math.round(state.size * 0.8)) });
    else if (event.key === ']') set({ size: Math.ceil(state.size * 1.25) });
    else return false;
    return true;
  },

  changed: keepFacesLoaded,
};

/** Whether the part has only this color, so that a stroke on it would be invisible. */
const hasOnlyColor = ({ record, surface }: Part, color: string) =>
  record.colors.every((own) => own.toLowerCase() === color) &&
  !record.layers &&
  !surface.looks.some(({ picture }) => picture);

function colors(): Drawn {
  const available = palette();
  const names = namesOf(available);
  const add = (color: string) => {
    if (!palette().includes(color)) unusedColors.push(color);
    adding = false;
    set({ color });
  };
  return el(
    'section.stack.tight',
    { key: 'colors' },
    el('h3', 'Colors'),
    el(
      'ul#wsColors',
      available.map((color, i) =>
        el(
          'li',
          { key: color },
          el(
            'button',
            { type: 'button', 'aria-pressed': String(color === state.color), onclick: () => set({ color }) },
            el('i.swatch', { style: `background: ${color}` }),
            el('span.grow', names[i]),
            i < 9 && el('kbd', i + 1),
          ),
        ),
      ),
    ),
    // With a single color there is nothing to paint with yet.
    adding || available.length < 2
      ? colorRow('New color', undefined, add, 15)
      : press(
          'Add a color',
          () => {
            adding = true;
            redraw();
          },
          'small',
        ),
  );
}

function finish(): Drawn {
  const part = currentPart();
  if (!part) return null;
  const set = (to: Edit<'paint_finish'>['finish']) =>
    void step('Changing the finish…', { op: 'paint_finish', ids: [part.id], finish: to });
  return el(
    'section.stack.tight',
    { key: 'finish' },
    el('h3', 'Finish'),
    segments('Finish', FINISHES, (part.record.finish ?? 'matte') as 'matte', set),
    el('p.hint', 'How the whole part looks here and in photos.'),
  );
}

const refine = ({ id }: Part, size: number) =>
  step('Making the faces finer…', { op: 'sculpt_detail', id, size, split: true });

/** Offers to split the faces, because the brush can only color whole ones. */
function fineness(): Drawn {
  const part = currentPart();
  if (!part || part.record.faces > 20_000) return null;
  return el(
    'section.stack.tight',
    { key: 'fine' },
    el('p.hint', 'The brush colors whole faces. Finer faces make finer strokes.'),
    el(
      'div',
      press('Make the faces finer', () => refine(part, longest(part) / 110), 'small'),
    ),
  );
}

/** The colors of all faces once these faces have the current color. */
function withFacesColored(
  surface: Paintable,
  faces: readonly number[],
  start = surface.faces.mesh.colors,
): [Uint16Array, Look[]] {
  const looks = [...surface.looks];
  let at = looks.findIndex(({ color }) => color.toLowerCase() === state.color);
  if (at < 0) at = looks.push({ ...looks[0], color: state.color, picture: undefined }) - 1;
  const faceColors = start.slice();
  for (const face of faces) faceColors[face] = at;
  return [faceColors, looks];
}

function commit({ id, surface }: Part, given: Uint16Array, looks: readonly Look[]): void {
  const next = painted(surface as Paintable, given, looks);
  shareCaches(surface, next);
  const blob = new Uint8Array(next.faces.mesh.colors.slice().buffer);
  workshop.editing!.surface({ op: 'facemat', id, colors: next.looks.map(({ color }) => color), blob }, next);
}

function stroke(part: Part, first: Point): Drag {
  const surface = part.surface as Paintable;
  const body = stage().body(part.id)!;
  const back = body.matrix.clone().invert();
  const middles = faceMiddles(surface);
  const radius = state.size / scaleOf(part);
  let [faceColors, looks] = withFacesColored(surface, []);
  let last = first;

  const touch = (hit: Hit | null) => {
    if (!hit) return;
    const at = hit.at.clone().applyMatrix4(back).toArray();
    const normal = hit.normal.clone().transformDirection(back).toArray();
    // The face under the pointer takes the color even when it is larger than the brush.
    const faces = [surface.faces.of[hit.triangle], ...facesUnder(surface, middles, at, normal, radius)];
    [faceColors, looks] = withFacesColored(surface, faces, faceColors);
  };
  const show = () => {
    body.colors(painted(surface, faceColors, looks, false));
    stage().draw();
  };
  touch(stage().hit(first.x, first.y, [part.id]));
  show();
  return {
    move(point) {
      const count = Math.min(16, Math.max(1, Math.round(Math.hypot(point.x - last.x, point.y - last.y) / 8)));
      let hit: Hit | null = null;
      for (let i = 1; i <= count; i++) {
        const [x, y] = [last.x + ((point.x - last.x) * i) / count, last.y + ((point.y - last.y) * i) / count];
        hit = stage().hit(x, y, [part.id]);
        touch(hit);
      }
      last = point;
      if (hit) ring?.show(hit.at, hit.normal, state.size, `${state.color}88`);
      show();
    },
    end: () => commit(part, faceColors, looks),
    cancel() {
      body.colors(surface);
      stage().draw();
    },
  };
}
