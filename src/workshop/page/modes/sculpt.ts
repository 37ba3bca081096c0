import { sysText } from '../../../base/core/system_words.js';
import { Plane, Vector3 } from 'three';
import { el } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { movedPoints } from '../../../editor/core/contract.js';
import { Clay, middlePlane, type Brush } from '../../core/clay.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { slider, toolButton } from '../frame/tool_button.js';
import { redraw, workshop } from '../state.js';
import { dropCaches, passCachesOn, reshapeTree, shadingOf, treeOf } from '../view/caches.js';
import type { Drag, Point } from '../view/pointer_input.js';
import { Ring } from '../view/ring.js';
import { stage } from '../view/view.js';
import { levels, coarserLevel } from './levels.js';
import type { Mode } from './mode.js';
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
import { strokeLayers } from './stroke_layers.js';

const BRUSHES: readonly { id: Brush; label: string; title: string }[] = [
  { id: 'grab', label: 'Grab', title: 'Pulls the shape about' },
  { id: 'draw', label: 'Draw', title: sysText`Builds up; with Ctrl it digs` },
  { id: 'smooth', label: 'Smooth', title: 'Evens out. Shift does it with any brush' },
  { id: 'flatten', label: 'Flatten', title: 'Presses flat' },
  { id: 'inflate', label: 'Inflate', title: sysText`Blows up; with Ctrl it shrinks` },
  { id: 'pinch', label: 'Pinch', title: 'Draws together into an edge' },
];
const state = { brush: 'grab' as Brush, size: 0, strength: 50, both: true };
let ring: Ring | null = null;

function set(changes: Partial<typeof state>): void {
  Object.assign(state, changes);
  redraw();
}

/** Gives the part faces of about this size, in millimeters. `keep` preserves its colors and small details. */
const refine = (part: Part, size: number, keep = true) =>
  step('Making it fine enough to shape…', { op: 'sculpt_detail', id: part.id, size, keep });

export const sculptMode: Mode = {
  id: 'sculpt',
  label: 'Sculpt',
  title: 'Shape with brushes, like clay',
  hint: sysText`Drag on the model to shape it, beside it to turn it · Shift smooths · Ctrl digs · [ and ] brush size · Ctrl+Z undo`,

  async enter() {
    const ready = await workOn(undefined, true);
    const part = currentPart();
    if (part) state.size = Math.max(1, Math.round(longest(part) / 6));
    return ready;
  },
  leave: () => ring?.hide(),

  tools: () => [
    BRUSHES.map(({ id, label, title }) =>
      toolButton({ id, icon: id, label, title, on: state.brush === id, onclick: () => set({ brush: id }) }),
    ),
  ],

  side() {
    const part = currentPart();
    const largestBrush = part ? Math.ceil(longest(part) / 2) : 50;
    return [
      foldedPartsList(),
      el(
        'section.stack',
        { key: 'brush' },
        el('h3', BRUSHES.find(({ id }) => id === state.brush)!.label),
        el('p.hint', BRUSHES.find(({ id }) => id === state.brush)!.title),
        slider({
          label: 'Brush size',
          min: 1,
          max: Math.max(4, largestBrush),
          value: state.size,
          oninput: (size) => set({ size }),
        }),
        state.brush !== 'grab' &&
          slider({
            label: 'Strength',
            min: 5,
            max: 100,
            value: state.strength,
            unit: '%',
            oninput: (strength) => set({ strength }),
          }),
        el(
          'label.switch',
          el('input#wsSymmetry', {
            type: 'checkbox',
            role: 'switch',
            checked: state.both,
            onchange: () => set({ both: !state.both }),
          }),
          el('span', 'Both sides alike'),
        ),
      ),
      part &&
        el(
          'section.stack.tight',
          { key: 'surface' },
          el('h3', 'Surface ', el('span.hint.num', `${part.record.points.toLocaleString('en-US')} points`)),
          el('p.hint', 'Finer for small details, coarser for large forms.'),
          el(
            'div.row',
            press('Finer', () => refine(part, 0.8 * faceSize(part)), 'small'),
            press('Coarser', () => refine(part, 1.7 * faceSize(part), false), 'small'),
            press(
              'Smooth all',
              () => step('Smoothing…', { op: 'sculpt_cleanup', id: part.id, do: 'smooth' }),
              'small',
            ),
            press(
              'Close holes',
              () => step('Closing holes…', { op: 'sculpt_cleanup', id: part.id, do: 'holes' }),
              'small',
            ),
          ),
        ),
      part && levels(part),
      part && coarserLevel(part) === null && strokeLayers(part),
    ];
  },

  hover(point) {
    const part = currentPart();
    const hit = point && stage().hit(point.x, point.y, undefined, true);
    ring ??= new Ring(stage());
    stage().hover(hit && hit.id !== part?.id ? hit.id : null);
    if (hit && hit.id === part?.id) ring.show(hit.at, hit.normal, state.size);
    else ring.hide();
  },

  press(point) {
    const hit = stage().hit(point.x, point.y);
    if (!hit || workshop.editing!.busy) return null;
    if (switchedPart(hit)) return { move() {}, end() {}, cancel() {} };
    const part = currentPart()!;
    const size = longest(part) / Math.min(200, Math.max(70, (3 * longest(part)) / state.size));
    // A brush moves points, and a face larger than the brush has none inside it. So the faces are made smaller first,
    // but on a large part they can't become as small as a small brush.
    if (Math.max(...sidesOf(part, hit.triangle)) > Math.max(state.size, 2 * size)) {
      void sayReady(part.id, refine(part, size), 'Its surface is fine enough now. Go on and shape it.');
      return { move() {}, end() {}, cancel() {} };
    }
    return stroke(part, point);
  },

  key(event) {
    const brush = BRUSHES[Number(event.key) - 1];
    if (brush) set({ brush: brush.id });
    else if (event.key === '[') set({ size: Math.max(1, Math.round(state.size * 0.8)) });
    else if (event.key === ']') set({ size: Math.ceil(state.size * 1.25) });
    else return false;
    return true;
  },

  changed: keepFacesLoaded,
};

/** The average length of the triangles' sides in millimeters, estimated from some of them. */
function faceSize(part: Part): number {
  const count = part.surface.colors.length;
  const sides: number[] = [];
  for (let t = 0; t < count; t += Math.ceil(count / 3000)) sides.push(...sidesOf(part, t));
  return sides.reduce((sum, side) => sum + side, 0) / sides.length;
}

/** The symmetry plane that was last found for each part. */
const middles = new Map<string, number>();

function middleOf({ id, surface }: Part): number {
  let [low, high] = [Infinity, -Infinity];
  for (let p = 0; p < surface.places.length; p += 3) {
    low = Math.min(low, surface.places[p]);
    high = Math.max(high, surface.places[p]);
  }
  const tree = treeOf(surface);
  const at = new Vector3();
  const lastMiddle = middles.get(id);
  const planes = [...(lastMiddle === undefined ? [] : [lastMiddle]), (low + high) / 2, 0];
  const middle = middlePlane(
    surface.places,
    planes,
    (to) => tree.closestPointToPoint(at.set(...to))?.distance ?? Infinity,
  );
  middles.set(id, middle);
  return middle;
}

function stroke(part: Part, first: Point): Drag {
  const { surface, id } = part;
  const body = stage().body(id)!;
  const back = body.matrix.clone().invert();
  const scale = scaleOf(part);
  const radius = state.size / scale;
  const clay = new Clay(surface, shadingOf(surface), state.both ? middleOf(part) : null);
  const brush = first.shift && !first.ctrl ? 'smooth' : state.brush;
  const start = stage().hit(first.x, first.y, [id])!;
  const level = new Plane().setFromNormalAndCoplanarPoint(stage().rig.looking, start.at);
  const inside = (at: Vector3) => at.clone().applyMatrix4(back);
  const from = inside(start.at);
  let last = first;

  const touch = (point: Point) => {
    const hit = stage().hit(point.x, point.y, [id]);
    if (!hit || brush === 'grab') return;
    const at = inside(hit.at);
    const normal = hit.normal.clone().transformDirection(back);
    const strength = (state.strength / 100) * (0.4 + 1.2 * point.force);
    clay.dab(brush, { at: at.toArray(), normal: normal.toArray(), radius, strength, inward: first.ctrl });
    reshapeTree(surface, clay.places, at, radius);
    ring?.show(hit.at, hit.normal, state.size);
  };
  if (brush === 'grab') clay.grab({ at: from.toArray(), radius });
  else touch(first);
  body.shape(clay.places);
  stage().draw();

  return {
    move(point) {
      if (brush === 'grab') {
        const to = stage().ray(point.x, point.y).ray.intersectPlane(level, new Vector3());
        if (to) clay.pull(inside(to).sub(from).toArray());
        if (to) ring?.show(to, start.normal, state.size);
      } else {
        // Adds touches along the way from the last event. Otherwise a quick stroke would be a row of dots.
        const distance = Math.hypot(point.x - last.x, point.y - last.y);
        const count = Math.min(24, Math.max(1, Math.round(distance / 7)));
        for (let i = 1; i <= count; i++)
          touch({
            ...point,
            x: last.x + ((point.x - last.x) * i) / count,
            y: last.y + ((point.y - last.y) * i) / count,
          });
        last = point;
      }
      body.shape(clay.places);
      stage().draw();
    },
    end() {
      const { numbers, places } = clay.changes();
      if (!numbers.length) return;
      reshapeTree(surface, clay.places);
      const faces = surface.faces!;
      const next = {
        ...surface,
        places: clay.places,
        faces: { ...faces, mesh: { ...faces.mesh, places: clay.places } },
      };
      passCachesOn(surface, next);
      const blob = movedPoints(numbers, places);
      const level = coarserLevel(part);
      workshop.editing!.surface(
        level === null ? { op: 'verts', id, blob } : { op: 'lv_light', id, level, blob },
        next,
      );
    },
    cancel() {
      dropCaches(surface);
      body.refresh();
      stage().changed();
    },
  };
}
