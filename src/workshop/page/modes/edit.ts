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
  NOTHING_SELECTED,
  ofEdges,
  ofFaces,
  ofPoints,
  type Elements,
} from '../../core/elements.js';
import type { Part } from '../../core/parts.js';
import type { Surface } from '../../core/surface.js';
import { toolButton } from '../frame/tool_button.js';
import { keyOf } from '../key_of.js';
import { redraw, workshop, showResult } from '../state.js';
import { numberField } from '../side/number.js';
import type { Handles } from '../view/gizmo.js';
import { stage } from '../view/view.js';
import { movedPlaces, Wire } from '../view/wire.js';
import type { Mode } from './mode.js';
import { currentPart, foldedPartsList, keepFacesLoaded, switchedPart, workOn } from './one_part.js';

type ElementKind = 'points' | 'edges' | 'faces';
type MeshChange = Edit<'mesh'>['do'];
const HANDLES = [
  { id: 'move', label: 'Move', key: 'g' },
  { id: 'rotate', label: 'Rotate', key: 'r' },
  { id: 'scale', label: 'Scale', key: 's' },
] as const;

const state = { what: 'faces' as ElementKind, handles: 'move' as Handles, amount: 5, cuts: 1 };
let wire: Wire | null = null;
/** The selection is stored with its surface, so that Undo brings both back. */
const selections = new WeakMap<Surface, Elements>();
const chosen = (): Elements => selections.get(currentPart()?.surface as Surface) ?? NOTHING_SELECTED;

function choose(elements: Elements): void {
  const part = currentPart();
  if (part) selections.set(part.surface, elements);
  redraw();
}

function set(changes: Partial<typeof state>): void {
  if (changes.what && changes.what !== state.what) choose(convertSelection(changes.what, chosen()));
  Object.assign(state, changes);
  redraw();
}

/** The same selection as points, edges or faces. An edge or a face is selected if all of its points are. */
function convertSelection(what: ElementKind, { points }: Elements): Elements {
  const faces = currentPart()?.surface.faces;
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

async function change(doing: MeshChange, text: string): Promise<void> {
  const part = currentPart();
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
        ...(state.what === 'points' && { points: [...points] }),
        ...(state.what === 'edges' && { edges: [...edges].map(edgeEnds) }),
        ...(state.what === 'faces' && { faces: [...faces] }),
        ...(sized && { amount: state.amount }),
        ...(counted && { segments: state.cuts }),
      },
    ],
    text,
  );
  if (!showResult(answer) || !answer.ok) return;
  const { msel } = answer;
  if (!(await workOn(msel?.id ?? part.id))) return;
  const { faces: own } = currentPart()!.surface;
  if (msel)
    choose(
      state.what === 'faces' && msel.faces.length
        ? ofFaces(own!, msel.faces)
        : convertSelection(state.what, ofPoints(msel.points)),
    );
}

/** The most used ones come first. */
const CHANGES: readonly { do: MeshChange; label: string; title: string; for: readonly ElementKind[] }[] = [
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
const KEYS: Record<string, MeshChange> = {
  e: 'extrude',
  i: 'inset',
  b: 'bevel',
  x: 'delete',
  delete: 'delete',
  // Macs call their delete key this.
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
        on: state.what === what,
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
        on: state.handles === id,
        onclick: () => set({ handles: id }),
      }),
    ),
  ],

  side() {
    const { points, edges, faces } = chosen();
    const count = { points: points.size, edges: edges.size, faces: faces.size }[state.what];
    const singular = { points: 'point', edges: 'edge', faces: 'face' }[state.what];
    return [
      foldedPartsList(),
      el(
        'section.stack.tight',
        { key: 'edit' },
        el('h3', count ? `${count} ${count === 1 ? singular : state.what}` : `Select ${state.what}`),
        !count && el('p.hint', `Click ${state.what} on the model, or Shift+drag a box around them.`),
        el(
          'div.measures',
          numberField({
            id: 'edit amount',
            label: 'How far',
            value: state.amount,
            onchange: (amount) => set({ amount }),
          }),
          numberField({
            id: 'edit cuts',
            label: 'Cuts',
            unit: '',
            value: state.cuts,
            min: 1,
            max: 20,
            onchange: (cuts) => set({ cuts: Math.round(cuts) }),
          }),
        ),
        el(
          'div.changes',
          CHANGES.filter((change) => change.for.includes(state.what)).map(({ do: doing, label, title }) =>
            press(label, () => change(doing, `${label}…`), 'small', { key: doing, title, disabled: !count }),
          ),
        ),
        el(
          'div.row',
          press('Select all', selectAll, 'small quiet'),
          press('Select none', () => choose(NOTHING_SELECTED), 'small quiet'),
        ),
      ),
    ];
  },

  grip() {
    const part = currentPart();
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
      handles: state.handles,
      box: { low: low as [number, number, number], high: high as [number, number, number] },
      snap: workshop.snap,
      preview(by) {
        wire?.show(part.surface, place, chosen(), state.what === 'points', inside(by));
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
    stage().hover(hit && hit.id !== currentPart()?.id ? hit.id : null);
    stage().canvas.style.cursor = hit ? 'pointer' : '';
  },

  click({ x, y, shift }) {
    const hit = stage().hit(x, y);
    if (!hit) return shift ? undefined : choose(NOTHING_SELECTED);
    if (switchedPart(hit)) return;
    const part = currentPart()!;
    const faces = part.surface.faces!;
    const face = faces.of[hit.triangle];
    const pixel = (point: number) =>
      stage().pixel(
        new Vector3().fromArray(part.surface.places, 3 * point).applyMatrix4(stage().body(part.id)!.matrix),
      );
    const corners = [...cornersOf(faces, face)];
    const before = chosen();
    const add = (set: ReadonlySet<number>, element: number) => {
      const next = new Set(shift ? set : []);
      if (!next.delete(element)) next.add(element);
      return next;
    };
    if (state.what === 'faces') return choose(ofFaces(faces, add(before.faces, face)));
    if (state.what === 'points') {
      const distance = (point: number) => Math.hypot(pixel(point).x - x, pixel(point).y - y);
      return choose(ofPoints(add(before.points, corners.sort((a, b) => distance(a) - distance(b))[0])));
    }
    const sides = corners.map((a, i) => [a, corners[(i + 1) % corners.length]]);
    const distance = ([a, b]: number[]) => distanceToLine({ x, y }, pixel(a), pixel(b));
    const [a, b] = sides.sort((p, q) => distance(p) - distance(q))[0];
    choose(ofEdges(add(before.edges, edgeKey(a, b))));
  },

  double() {
    const faces = currentPart()?.surface.faces;
    if (faces) choose(convertSelection(state.what, ofPoints(connected(faces, chosen().points))));
  },

  boxed({ x, y, width, height }) {
    const part = currentPart();
    if (!part) return;
    const place = stage().body(part.id)!.matrix;
    const points = new Set(chosen().points);
    const { places } = part.surface;
    for (let point = 0; point < places.length / 3; point++) {
      const at = stage().pixel(new Vector3().fromArray(places, 3 * point).applyMatrix4(place));
      if (at.ahead && at.x >= x && at.x <= x + width && at.y >= y && at.y <= y + height) points.add(point);
    }
    choose(convertSelection(state.what, ofPoints(points)));
  },

  key(event) {
    const key = keyOf(event);
    const what = ({ 1: 'points', 2: 'edges', 3: 'faces' } as const)[key as '1'];
    const handles = HANDLES.find((handle) => handle.key === key);
    if (what) set({ what });
    else if (key === 'a') selectAll();
    else if (handles) set({ handles: handles.id });
    else if (KEYS[key] && chosen().points.size) void change(KEYS[key], 'Changing the shape…');
    else return false;
    return true;
  },

  changed() {
    keepFacesLoaded();
    const part = currentPart();
    if (!part) return void wire?.removeFromParent();
    wire ??= new Wire();
    if (!wire.parent) stage().scene.add(wire);
    wire.show(part.surface, stage().body(part.id)!.matrix, chosen(), state.what === 'points');
    stage().draw();
  },
};

function selectAll(): void {
  const count = (currentPart()?.surface.places.length ?? 0) / 3;
  choose(convertSelection(state.what, ofPoints(Array.from({ length: count }, (_, i) => i))));
}

function move(part: Part, by: Matrix4): void {
  const { surface, id } = part;
  const elements = chosen();
  const places = movedPlaces(surface.places, elements.points, by);
  const numbers = [...elements.points];
  const movedPlacesOnly = new Float32Array(
    numbers.flatMap((point) => [...places.subarray(3 * point, 3 * point + 3)]),
  );
  const faces = surface.faces!;
  const next = { ...surface, places, faces: { ...faces, mesh: { ...faces.mesh, places } } };
  selections.set(next, elements);
  workshop.editing!.surface({ op: 'verts', id, blob: movedPoints(numbers, movedPlacesOnly) }, next);
}

function distanceToLine(
  p: { x: number; y: number },
  a: { x: number; y: number },
  b: { x: number; y: number },
): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const t = Math.min(1, Math.max(0, ((p.x - a.x) * dx + (p.y - a.y) * dy) / (dx * dx + dy * dy || 1)));
  return Math.hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}
