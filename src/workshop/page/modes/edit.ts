import { Matrix4, Vector3 } from 'three';
import { el } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { movedPoints, type Edit } from '../../../editor/core/contract.js';
import {
  allEdges,
  connected,
  cornersOf,
  edgeEnds,
  edgeKey,
  NONE,
  ofEdges,
  ofFaces,
  ofPoints,
  type Elements,
} from '../../core/elements.js';
import type { Part } from '../../core/parts.js';
import type { Surface } from '../../core/surface.js';
import { toolButton } from '../frame/tool_button.js';
import { keyOf } from '../key_of.js';
import { redraw, workshop, told } from '../state.js';
import { numberField } from '../side/number.js';
import type { Handles } from '../view/gizmo.js';
import { stage } from '../view/view.js';
import { movedPlaces, Wire } from '../view/wire.js';
import type { Mode } from './mode.js';
import { atWork, folded, keepReady, tookOther, workOn } from './one_part.js';

type What = 'points' | 'edges' | 'faces';
type Doing = Edit<'mesh'>['do'];
const HANDLES = [
  { id: 'move', label: 'Move', key: 'g' },
  { id: 'rotate', label: 'Rotate', key: 'r' },
  { id: 'scale', label: 'Scale', key: 's' },
] as const;

const now = { what: 'faces' as What, handles: 'move' as Handles, amount: 5, cuts: 1 };
let wire: Wire | null = null;
/** What is chosen belongs to the surface, so undo brings it back with it. */
const chosenOf = new WeakMap<Surface, Elements>();
const chosen = (): Elements => chosenOf.get(atWork()?.surface as Surface) ?? NONE;

function choose(elements: Elements): void {
  const part = atWork();
  if (part) chosenOf.set(part.surface, elements);
  redraw();
}

function set(changes: Partial<typeof now>): void {
  if (changes.what && changes.what !== now.what) choose(as(changes.what, chosen()));
  Object.assign(now, changes);
  redraw();
}

/** The same choice in points, edges or faces: those whose points are all in it. */
function as(what: What, { points }: Elements): Elements {
  const faces = atWork()?.surface.faces;
  if (!faces || what === 'points') return ofPoints(points);
  if (what === 'faces')
    return ofFaces(
      faces,
      [...faces.mesh.sizes.keys()].filter((face) =>
        cornersOf(faces, face).every((point) => points.has(point)),
      ),
    );
  const ends = allEdges(faces);
  const edges: number[] = [];
  for (let i = 0; i < ends.length; i += 2)
    if (points.has(ends[i]) && points.has(ends[i + 1])) edges.push(edgeKey(ends[i], ends[i + 1]));
  return ofEdges(edges);
}

async function change(doing: Doing, text: string): Promise<void> {
  const part = atWork();
  if (!part) return;
  const { points, edges, faces } = chosen();
  const sized = ['extrude', 'inset', 'bevel'].includes(doing);
  const counted = ['bevel', 'subdivide', 'loopcut'].includes(doing);
  const answer = await workshop.editing!.apply(
    [
      {
        op: 'mesh',
        id: part.id,
        do: doing,
        ...(now.what === 'points' && { points: [...points] }),
        ...(now.what === 'edges' && { edges: [...edges].map(edgeEnds) }),
        ...(now.what === 'faces' && { faces: [...faces] }),
        ...(sized && { amount: now.amount }),
        ...(counted && { segments: now.cuts }),
      },
    ],
    text,
  );
  if (!told(answer) || !answer.ok) return;
  const { msel } = answer;
  if (!(await workOn(msel?.id ?? part.id))) return;
  const { faces: own } = atWork()!.surface;
  if (msel)
    choose(
      now.what === 'faces' && msel.faces.length
        ? ofFaces(own!, msel.faces)
        : as(now.what, ofPoints(msel.points)),
    );
}

/** In the order people reach for them. */
const CHANGES: readonly { do: Doing; label: string; title: string; for: readonly What[] }[] = [
  { do: 'extrude', label: 'Pull out', title: 'Grows new walls out of the faces (E)', for: ['faces'] },
  { do: 'inset', label: 'Inset', title: 'A smaller face inside each (I)', for: ['faces'] },
  { do: 'bevel', label: 'Bevel', title: 'Cuts the edges off (B)', for: ['edges', 'faces'] },
  { do: 'loopcut', label: 'Loop cut', title: 'New edges all the way round', for: ['edges'] },
  { do: 'subdivide', label: 'Divide', title: 'Smaller faces', for: ['edges', 'faces'] },
  { do: 'bridge', label: 'Bridge', title: 'Connects two faces or borders', for: ['edges', 'faces'] },
  { do: 'smooth', label: 'Smooth', title: 'Evens the points out', for: ['points', 'edges', 'faces'] },
  { do: 'flatten', label: 'Flatten', title: 'Onto one plane', for: ['points', 'edges', 'faces'] },
  { do: 'merge', label: 'Merge', title: 'Into one point', for: ['points', 'edges', 'faces'] },
  {
    do: 'fill',
    label: 'Fill hole',
    title: 'Closes the hole beside what is selected',
    for: ['points', 'edges'],
  },
  { do: 'separate', label: 'Separate', title: 'Makes them a part of their own', for: ['faces'] },
  { do: 'flip', label: 'Flip', title: 'Turns faces that look inwards', for: ['faces'] },
  {
    do: 'dissolve',
    label: 'Dissolve',
    title: 'Takes them away and keeps the surface closed',
    for: ['points', 'edges', 'faces'],
  },
  { do: 'delete', label: 'Delete', title: 'Leaves a hole (X)', for: ['points', 'edges', 'faces'] },
];
const KEYS: Record<string, Doing> = {
  e: 'extrude',
  i: 'inset',
  b: 'bevel',
  x: 'delete',
  delete: 'delete',
  // So a Mac calls its only key for that.
  backspace: 'delete',
};

export const editMode: Mode = {
  id: 'edit',
  label: 'Edit',
  title: 'Points, edges and faces (Tab)',
  hint: 'Click to select, Shift+click for more, double-click for all that hangs together · Keys 1, 2, 3: points, edges, faces · Tab back',

  enter: () => workOn(undefined, false),
  leave() {
    wire?.removeFromParent();
    wire = null;
    stage().draw();
  },

  tools: () => [
    (['points', 'edges', 'faces'] as const).map((what, i) =>
      toolButton({
        id: what,
        icon: what,
        label: what[0].toUpperCase() + what.slice(1),
        key: String(i + 1),
        on: now.what === what,
        onclick: () => set({ what }),
      }),
    ),
    el('hr'),
    HANDLES.map(({ id, label, key }) =>
      toolButton({
        id,
        icon: id,
        label,
        key: key.toUpperCase(),
        on: now.handles === id,
        onclick: () => set({ handles: id }),
      }),
    ),
  ],

  side() {
    const { points, edges, faces } = chosen();
    const count = { points: points.size, edges: edges.size, faces: faces.size }[now.what];
    const one = { points: 'point', edges: 'edge', faces: 'face' }[now.what];
    return [
      folded(),
      el(
        'section.stack.tight',
        { key: 'edit' },
        el('h3', count ? `${count} ${count === 1 ? one : now.what}` : `Select ${now.what}`),
        !count && el('p.hint', `Click ${now.what} on the model, or Shift+drag a box around them.`),
        el(
          'div.measures',
          numberField({
            id: 'edit amount',
            label: 'How far',
            value: now.amount,
            onchange: (amount) => set({ amount }),
          }),
          numberField({
            id: 'edit cuts',
            label: 'Cuts',
            unit: '',
            value: now.cuts,
            min: 1,
            max: 20,
            onchange: (cuts) => set({ cuts: Math.round(cuts) }),
          }),
        ),
        el(
          'div.changes',
          CHANGES.filter((one) => one.for.includes(now.what)).map(({ do: doing, label, title }) =>
            press(label, () => change(doing, `${label}…`), 'small', { key: doing, title, disabled: !count }),
          ),
        ),
        el(
          'div.row',
          press('Select all', all, 'small quiet'),
          press('Select none', () => choose(NONE), 'small quiet'),
        ),
      ),
    ];
  },

  grip() {
    const part = atWork();
    const { points } = chosen();
    if (!part || !points.size) return null;
    const place = stage().body(part.id)!.matrix;
    const low = [Infinity, Infinity, Infinity];
    const high = [-Infinity, -Infinity, -Infinity];
    for (const point of points) {
      const at = new Vector3()
        .fromArray(part.surface.places, 3 * point)
        .applyMatrix4(place)
        .toArray();
      at.forEach((v, i) => {
        low[i] = Math.min(low[i], v);
        high[i] = Math.max(high[i], v);
      });
    }
    const inside = (by: Matrix4) => place.clone().invert().multiply(by).multiply(place);
    return {
      handles: now.handles,
      box: { low: low as [number, number, number], high: high as [number, number, number] },
      snap: workshop.snap,
      preview(by) {
        wire?.show(part.surface, place, chosen(), now.what === 'points', inside(by));
        stage()
          .body(part.id)!
          .shape(movedPlaces(part.surface.places, points, inside(by)));
        stage().draw();
      },
      done: (by) => move(part, inside(by)),
      cancel() {
        stage().body(part.id)!.shape(part.surface.places);
        redraw();
      },
    };
  },

  hover(point) {
    const hit = point && stage().hit(point.x, point.y, undefined, true);
    stage().hover(hit && hit.id !== atWork()?.id ? hit.id : null);
    stage().canvas.style.cursor = hit ? 'pointer' : '';
  },

  click({ x, y, shift }) {
    const hit = stage().hit(x, y);
    if (!hit) return shift ? undefined : choose(NONE);
    if (tookOther(hit)) return;
    const part = atWork()!;
    const faces = part.surface.faces!;
    const face = faces.of[hit.triangle];
    const pixel = (point: number) =>
      stage().pixel(
        new Vector3().fromArray(part.surface.places, 3 * point).applyMatrix4(stage().body(part.id)!.matrix),
      );
    const corners = [...cornersOf(faces, face)];
    const before = chosen();
    const add = (set: ReadonlySet<number>, one: number) => {
      const next = new Set(shift ? set : []);
      if (!next.delete(one)) next.add(one);
      return next;
    };
    if (now.what === 'faces') return choose(ofFaces(faces, add(before.faces, face)));
    if (now.what === 'points') {
      const far = (point: number) => Math.hypot(pixel(point).x - x, pixel(point).y - y);
      return choose(ofPoints(add(before.points, corners.sort((a, b) => far(a) - far(b))[0])));
    }
    const sides = corners.map((a, i) => [a, corners[(i + 1) % corners.length]]);
    const far = ([a, b]: number[]) => fromLine({ x, y }, pixel(a), pixel(b));
    const [a, b] = sides.sort((p, q) => far(p) - far(q))[0];
    choose(ofEdges(add(before.edges, edgeKey(a, b))));
  },

  double() {
    const faces = atWork()?.surface.faces;
    if (faces) choose(as(now.what, ofPoints(connected(faces, chosen().points))));
  },

  boxed({ x, y, width, height }) {
    const part = atWork();
    if (!part) return;
    const place = stage().body(part.id)!.matrix;
    const points = new Set(chosen().points);
    const { places } = part.surface;
    for (let point = 0; point < places.length / 3; point++) {
      const at = stage().pixel(new Vector3().fromArray(places, 3 * point).applyMatrix4(place));
      if (at.ahead && at.x >= x && at.x <= x + width && at.y >= y && at.y <= y + height) points.add(point);
    }
    choose(as(now.what, ofPoints(points)));
  },

  key(event) {
    const key = keyOf(event);
    const what = ({ 1: 'points', 2: 'edges', 3: 'faces' } as const)[key as '1'];
    const handles = HANDLES.find((one) => one.key === key);
    if (what) set({ what });
    else if (key === 'a') all();
    else if (handles) set({ handles: handles.id });
    else if (KEYS[key] && chosen().points.size) void change(KEYS[key], 'Changing the shape…');
    else return false;
    return true;
  },

  changed() {
    keepReady();
    const part = atWork();
    if (!part) return void wire?.removeFromParent();
    wire ??= new Wire();
    if (!wire.parent) stage().scene.add(wire);
    wire.show(part.surface, stage().body(part.id)!.matrix, chosen(), now.what === 'points');
    stage().draw();
  },
};

function all(): void {
  const count = (atWork()?.surface.places.length ?? 0) / 3;
  choose(as(now.what, ofPoints(Array.from({ length: count }, (_, i) => i))));
}

function move(part: Part, by: Matrix4): void {
  const { surface, id } = part;
  const elements = chosen();
  const places = movedPlaces(surface.places, elements.points, by);
  const numbers = [...elements.points];
  const own = new Float32Array(numbers.flatMap((point) => [...places.subarray(3 * point, 3 * point + 3)]));
  const faces = surface.faces!;
  const next = { ...surface, places, faces: { ...faces, mesh: { ...faces.mesh, places } } };
  chosenOf.set(next, elements);
  workshop.editing!.surface({ op: 'verts', id, blob: movedPoints(numbers, own) }, next);
}

function fromLine(
  p: { x: number; y: number },
  a: { x: number; y: number },
  b: { x: number; y: number },
): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const t = Math.min(1, Math.max(0, ((p.x - a.x) * dx + (p.y - a.y) * dy) / (dx * dx + dy * dy || 1)));
  return Math.hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}
