import { Matrix4, Vector3 } from 'three';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Vec } from '../../../editor/core/contract.js';
import { PLACES } from '../../core/places.js';
import { scaleFactor, middleOf, sizeOf, type Box } from '../../core/geometry.js';
import {
  boxOf,
  changeInView,
  chosen,
  chosenIds,
  combine,
  cutHoles,
  duplicate,
  mirror,
  remove,
  step,
} from '../actions.js';
import { hasColorSettings } from '../library/params.js';
import { IN_SETTINGS } from '../panels.js';
import { redraw, workshop } from '../state.js';
import { aroundPoint } from '../view/gizmo.js';
import { align } from './align.js';
import { colorRow } from './colors.js';
import { scrollOnce } from './in_sight.js';
import { more } from './more.js';
import { numberField } from './number.js';
import { openRound, roundEdges } from './round.js';

let keepShape = false;
let mirroring = false;
/** Which one of the part's colors the row of colors changes. Null changes them all. */
let slot: { id: string; at: number } | null = null;

/** The settings of the selected parts: size, position, color, and what owners do most. */
export function settings(): Drawn {
  const parts = chosen();
  const box = boxOf(parts);
  if (!box) return null;
  const [first] = parts;
  const name = parts.length === 1 ? first.record.name : `${parts.length} parts`;
  return el(
    `section#${PLACES.settings}`,
    { key: 'props' },
    el('h3.clip', { title: name }, name),
    parts.length > 1 && combineButtons(),
    parts.length === 1 && IN_SETTINGS.map((draw) => draw()),
    measures(asMoved(box)),
    !(parts.length === 1 && hasColorSettings(first)) && colors(),
    el(
      'div.row.actions',
      press('Duplicate', duplicate, 'small', { title: 'Duplicate (Shift+D)' }),
      press('Mirror', toggleMirror, 'small', { 'aria-expanded': String(mirroring) }),
      press('Delete', remove, 'small remove', { title: 'Delete (X)' }),
      press('Round edges', openRound, 'small'),
    ),
    mirroring &&
      el(
        'div.row.actions',
        { key: 'mirror', ref: scrollOnce },
        press('Left to right', () => mirror('x'), 'small quiet'),
        press('Front to back', () => mirror('y'), 'small quiet'),
        press('Top to bottom', () => mirror('z'), 'small quiet'),
      ),
    roundEdges(),
    parts.length > 1 && align(),
    more(),
  );
}

function toggleMirror(): void {
  mirroring = !mirroring;
  redraw();
}

/** The bounds as they are during a drag, so that the fields and the gizmo follow. */
export function asMoved(box: Box): Box {
  const { dragged } = workshop;
  if (!dragged) return box;
  const [low, high] = [box.low, box.high].map((at) => new Vector3(...at).applyMatrix4(dragged).toArray());
  const turns =
    Math.abs(dragged.elements[1]) + Math.abs(dragged.elements[2]) + Math.abs(dragged.elements[6]) > 1e-6;
  return turns ? box : { low, high };
}

const footOf = (box: Box): Vec => {
  const [x, y] = middleOf(box);
  return [x, y, box.low[2]];
};

function measures(box: Box): Drawn {
  const size = sizeOf(box);
  const place = footOf(box);
  const resize = (i: number, to: number) => {
    const proportional = keepShape;
    changeInView(chosenIds(), (now) => {
      const factor = scaleFactor(sizeOf(now)[i], to);
      const [x, y, z] = [0, 1, 2].map((k) => (proportional || k === i ? factor : 1));
      return aroundPoint(new Vector3(...footOf(now)), new Matrix4().makeScale(x, y, z));
    });
  };
  return el(
    'div.measures',
    ['Width', 'Depth', 'Height'].map((label, i) =>
      numberField({ id: label, label, value: size[i], min: 0.1, max: 5000, onchange: (to) => resize(i, to) }),
    ),
    ['Left, right', 'Front, back', 'Up, down'].map((label, i) =>
      numberField({
        id: label,
        label,
        value: place[i],
        onchange: (to) =>
          changeInView(chosenIds(), (now) => {
            const [x, y, z] = footOf(now).map((at, k) => (k === i ? to - at : 0));
            return new Matrix4().makeTranslation(x, y, z);
          }),
      }),
    ),
    el(
      'label.check.keep-shape',
      el('input', {
        type: 'checkbox',
        checked: keepShape,
        onchange: () => {
          keepShape = !keepShape;
          redraw();
        },
      }),
      el('span', 'Keep proportions'),
    ),
  );
}

function colors(): Drawn {
  const parts = chosen();
  const [first] = parts;
  const partColors = parts.length === 1 ? first.record.colors : [];
  const at = slot?.id === first.id && slot.at < partColors.length ? slot.at : undefined;
  const pick = (color: string) =>
    at !== undefined && first.surface.uv
      ? // Only the engine knows which faces under a picture print in which color.
        step('Coloring…', { op: 'color', ids: chosenIds(), color, slot: at })
      : workshop.editing!.color(chosenIds(), color, at);
  const choose = (next: number | undefined) => {
    slot = next === undefined ? null : { id: first.id, at: next };
    redraw();
  };
  return el(
    'div.stack.tight',
    partColors.length > 1 &&
      partColors.length < 13 &&
      el(
        'div.own-colors',
        { role: 'group', 'aria-label': 'Change one color, or all' },
        el(
          'button',
          { type: 'button', 'aria-pressed': String(at === undefined), onclick: () => choose(undefined) },
          'All',
        ),
        partColors.map((color, i) =>
          el('button', {
            key: i,
            type: 'button',
            title: `Change only this color`,
            'aria-label': `Change only color ${i + 1}`,
            'aria-pressed': String(at === i),
            style: `--color: ${color}`,
            onclick: () => choose(i),
          }),
        ),
      ),
    colorRow(
      'Color',
      at === undefined ? (partColors.length > 1 ? undefined : first.record.colors[0]) : partColors[at],
      pick,
      7,
    ),
  );
}

function combineButtons(): Drawn {
  const parts = chosen();
  // Only a clearly larger part counts as the largest. Of two equal ones, it is the first in the list.
  const largest = parts.reduce((best, part) =>
    volume(part.record) > 1.02 * volume(best.record) ? part : best,
  );
  const holes = parts.filter(({ record }) => record.kind === 'hole').map(({ id }) => id);
  const drills = holes.length > 0 && holes.length < parts.length;
  return el(
    'div.combine',
    press('Join into one', () => combine('union', largest.id), 'small'),
    press('Cut out', () => (drills ? cutHoles(holes) : combine('difference', largest.id)), 'small', {
      title: drills
        ? 'A hole goes through all that it touches'
        : `The others leave their shape as a hole in ${largest.record.name}`,
    }),
    press('Keep overlap', () => combine('intersect', largest.id), 'small', {
      title: 'Only where they overlap stays',
    }),
  );
}

const volume = (box: Box) => sizeOf(box).reduce((all, side) => all * side, 1);
