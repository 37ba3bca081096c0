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
import { share, shadingOf } from '../view/caches.js';
import type { Drag, Point } from '../view/hand.js';
import { Ring } from '../view/ring.js';
import type { Hit } from '../view/stage.js';
import { stage } from '../view/view.js';
import type { Mode } from './mode.js';
import { layers, layPicture, pickPicture, pictureSize } from './layers.js';
import {
  atWork,
  folded,
  keepReady,
  longest,
  sayReady,
  scaleOf,
  sidesOf,
  tookOther,
  workOn,
} from './one_part.js';

type Tool = 'brush' | 'area' | 'bucket' | 'picture';
const FINISHES = [
  { id: 'matte', label: 'Matte' },
  { id: 'silk', label: 'Silk' },
  { id: 'metal', label: 'Metal' },
  { id: 'wood', label: 'Wood' },
] as const;

const now = { tool: 'brush' as Tool, size: 9, color: '#d8392b' };
/** Colors the owner added and hasn't used yet. */
const extra: string[] = [];
let adding = false;
let ring: Ring | null = null;

function set(changes: Partial<typeof now>): void {
  Object.assign(now, changes);
  redraw();
}

/** The colors in use, then those waiting: as a printer with several filaments counts them. */
function palette(): string[] {
  const used =
    workshop.editing?.parts.flatMap(({ record }) => record.colors.map((color) => color.toLowerCase())) ?? [];
  return [...new Set([...(atWork()?.record.colors ?? []).map((c) => c.toLowerCase()), ...used, ...extra])];
}

export const paintMode: Mode = {
  id: 'paint',
  label: 'Paint',
  title: 'Color faces for multi-color printing',
  hint: sysText`Drag on the model to paint, beside it to turn it · 1 to 9 pick a color · Ctrl+Z undo`,

  async enter() {
    const ready = await workOn(undefined, false);
    const part = atWork();
    if (part) {
      const [first, second] = palette();
      if (!palette().includes(now.color)) now.color = second ?? first;
      now.size = Math.max(1, Math.round(longest(part) / 9));
    }
    return ready;
  },
  leave: () => ring?.hide(),

  tools: () => [
    toolButton({
      id: 'brush',
      icon: 'brush',
      label: 'Brush',
      on: now.tool === 'brush',
      onclick: () => set({ tool: 'brush' }),
    }),
    toolButton({
      id: 'area',
      icon: 'faces',
      label: 'Fill an area',
      title: 'Fills up to the next edge',
      on: now.tool === 'area',
      onclick: () => set({ tool: 'area' }),
    }),
    toolButton({
      id: 'bucket',
      icon: 'bucket',
      label: 'Fill a part',
      on: now.tool === 'bucket',
      onclick: () => set({ tool: 'bucket' }),
    }),
    toolButton({
      id: 'picture',
      icon: 'picture',
      label: 'Picture',
      title: 'Lays a picture on the model',
      on: now.tool === 'picture',
      onclick: async () => {
        if (await pickPicture()) set({ tool: 'picture' });
      },
    }),
    now.tool === 'brush' && [
      el('hr', { key: 'line' }),
      slider({ label: 'Brush size', min: 1, max: 60, value: now.size, oninput: (size) => set({ size }) }),
    ],
  ],

  side: () => [
    folded(),
    now.tool === 'picture' && pictureSize(),
    colors(),
    finish(),
    layers(atWork()),
    fineness(),
  ],

  hover(point) {
    const hit = point && stage().hit(point.x, point.y, undefined, true);
    ring ??= new Ring(stage());
    const mine = hit && hit.id === atWork()?.id;
    stage().hover(hit && (!mine || now.tool === 'bucket') ? hit.id : null);
    stage().canvas.style.cursor = hit && now.tool !== 'brush' ? 'crosshair' : '';
    if (mine && now.tool === 'brush') ring.show(hit.at, hit.normal, now.size, `${now.color}88`);
    else ring.hide();
  },

  press(point) {
    const hit = stage().hit(point.x, point.y);
    if (!hit || workshop.editing!.busy) return null;
    const still: Drag = { move() {}, end() {}, cancel() {} };
    if (now.tool === 'bucket') {
      workshop.editing!.color([hit.id], now.color);
      return still;
    }
    if (tookOther(hit)) return still;
    const part = atWork()!;
    if (now.tool !== 'picture' && isAll(part, now.color)) {
      say(`${part.record.name} has this color already. Pick another one on the right, then paint.`);
      return still;
    }
    // It would color a whole side where the ring shows a spot.
    const size = finerFor(now.size, Math.max(...sidesOf(part, hit.triangle)), longest(part));
    if (now.tool === 'brush' && size) {
      void sayReady(part.id, finer(part, size), 'Its faces are fine enough now. Go on and paint.');
      return still;
    }
    if (now.tool === 'brush') return stroke(part, point);
    if (now.tool === 'picture') {
      void layPicture(part, hit).then((laid) => laid && set({ tool: 'brush' }));
      return still;
    }
    const surface = part.surface as Paintable;
    const area = areaAround(surface, shadingOf(surface).around, surface.faces.of[hit.triangle]);
    commit(part, ...mixed(surface, area));
    return still;
  },

  key(event) {
    const color = palette()[Number(event.key) - 1];
    if (color) set({ color });
    else if (event.key === '[') set({ size: Math.max(1, Math.round(now.size * 0.8)) });
    else if (event.key === ']') set({ size: Math.ceil(now.size * 1.25) });
    else return false;
    return true;
  },

  changed: keepReady,
};

/** Nobody would see a stroke on it. */
const isAll = ({ record, surface }: Part, color: string) =>
  record.colors.every((one) => one.toLowerCase() === color) &&
  !record.layers &&
  !surface.looks.some(({ picture }) => picture);

function colors(): Drawn {
  const all = palette();
  const names = namesOf(all);
  const add = (color: string) => {
    if (!palette().includes(color)) extra.push(color);
    adding = false;
    set({ color });
  };
  return el(
    'section.stack.tight',
    { key: 'colors' },
    el('h3', 'Colors'),
    el(
      'ul#wsColors',
      all.map((color, i) =>
        el(
          'li',
          { key: color },
          el(
            'button',
            { type: 'button', 'aria-pressed': String(color === now.color), onclick: () => set({ color }) },
            el('i.swatch', { style: `background: ${color}` }),
            el('span.grow', names[i]),
            i < 9 && el('kbd', i + 1),
          ),
        ),
      ),
    ),
    // With one color there is nothing to paint yet.
    adding || all.length < 2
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
  const part = atWork();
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

const finer = ({ id }: Part, size: number) =>
  step('Making the faces finer…', { op: 'sculpt_detail', id, size, split: true });

/** A brush can only color whole faces. */
function fineness(): Drawn {
  const part = atWork();
  if (!part || part.record.faces > 20_000) return null;
  return el(
    'section.stack.tight',
    { key: 'fine' },
    el('p.hint', 'The brush colors whole faces. Finer faces make finer strokes.'),
    el(
      'div',
      press('Make the faces finer', () => finer(part, longest(part) / 110), 'small'),
    ),
  );
}

/** The faces' colors with some of them in the brush's color. */
function mixed(
  surface: Paintable,
  faces: readonly number[],
  start = surface.faces.mesh.colors,
): [Uint16Array, Look[]] {
  const looks = [...surface.looks];
  let at = looks.findIndex(({ color }) => color.toLowerCase() === now.color);
  if (at < 0) at = looks.push({ ...looks[0], color: now.color, picture: undefined }) - 1;
  const given = start.slice();
  for (const face of faces) given[face] = at;
  return [given, looks];
}

function commit({ id, surface }: Part, given: Uint16Array, looks: readonly Look[]): void {
  const next = painted(surface as Paintable, given, looks);
  share(surface, next);
  const blob = new Uint8Array(next.faces.mesh.colors.slice().buffer);
  workshop.editing!.surface({ op: 'facemat', id, colors: next.looks.map(({ color }) => color), blob }, next);
}

function stroke(part: Part, first: Point): Drag {
  const surface = part.surface as Paintable;
  const body = stage().body(part.id)!;
  const back = body.matrix.clone().invert();
  const middles = faceMiddles(surface);
  const radius = now.size / scaleOf(part);
  let [given, looks] = mixed(surface, []);
  let last = first;

  const touch = (hit: Hit | null) => {
    if (!hit) return;
    const at = hit.at.clone().applyMatrix4(back).toArray();
    const normal = hit.normal.clone().transformDirection(back).toArray();
    // The face under the pointer takes the color even when it is larger than the brush.
    const faces = [surface.faces.of[hit.triangle], ...facesUnder(surface, middles, at, normal, radius)];
    [given, looks] = mixed(surface, faces, given);
  };
  const show = () => {
    body.colors(painted(surface, given, looks, false));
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
      if (hit) ring?.show(hit.at, hit.normal, now.size, `${now.color}88`);
      show();
    },
    end: () => commit(part, given, looks),
    cancel() {
      body.colors(surface);
      stage().draw();
    },
  };
}
