import { NEW_MODEL } from '../../models/core/model.js';
import { Matrix4 } from 'three';
import type { Edit, Matrix, Vec } from '../../editor/core/contract.js';
import { NO_CHANGE, sizeOf, tipped, type Box } from '../core/place.js';
import { beside, boxAround, dressed, placed, type Part } from '../core/parts.js';
import { redrawNow, workshop, told } from './state.js';
import { matrixOf } from './view/body.js';
import { stage } from './view/view.js';

/** What buttons and keys do with the chosen parts. */

export const chosen = (): readonly Part[] => workshop.editing?.selected ?? [];
export const chosenIds = () => chosen().map(({ id }) => id);
export const boxOf = (parts: readonly Part[]) => {
  const ids = parts.map(({ id }) => id);
  return boxAround(dressed(workshop.editing?.parts ?? [], ids));
};

export const withWorn = (ids: readonly string[]): string[] =>
  dressed(workshop.editing?.parts ?? [], ids).map(({ id }) => id);

/** Row after row, as the engine counts. */
const moved = ({ matrix }: Part, by: Matrix4): Matrix =>
  by.clone().multiply(matrixOf(matrix)).transpose().elements.slice();

/** A hole reaches beyond what it will be cut into, also below the plate. */
const printed = (parts: readonly Part[]) => parts.filter(({ record }) => record.kind !== 'hole');
const footOf = (parts: readonly Part[]) => boxAround(printed(parts))?.low[2] ?? NaN;

const after = (parts: readonly Part[], by: Matrix4) => parts.map((part) => placed(part, moved(part, by)));

/** Tipped around its middle, what stood on the plate would sink into it, and all else print in the air. */
function onPlate(parts: readonly Part[], by: Matrix4): Part[] {
  const turned = after(parts, by);
  const [before, now] = [footOf(parts), footOf(turned)];
  const stood = Math.abs(before) < 0.01 || (before > 0 && now < 0);
  return stood ? after(turned, new Matrix4().makeTranslation(0, 0, -now)) : turned;
}

/** Things that stand beside each other all do so afterwards, unless they would stand in each other. */
function setUp(parts: readonly Part[], by: Matrix4): Part[] {
  const things = beside(parts);
  if (things.some((thing) => Math.abs(footOf(thing)) > 0.01)) return onPlate(parts, by);
  const all = things.flatMap((thing) => onPlate(thing, by));
  return beside(all).length < things.length ? onPlate(parts, by) : all;
}

/** What is typed counts from where the parts are by then: the engine may still be moving them. */
type Change = Matrix4 | ((box: Box) => Matrix4);

export function change(ids: readonly string[], by: Change): void {
  workshop.editing?.place((all) => {
    const parts = dressed(all, ids);
    const box = boxAround(parts);
    if (!box) return [];
    const way = by instanceof Matrix4 ? by : by(box);
    if (way.elements.every((value, i) => Math.abs(value - NO_CHANGE[i]) < 1e-6)) return [];
    if (tipped(NO_CHANGE, way.clone().transpose().elements))
      return setUp(parts, way).map(({ id, matrix }) => ({ id, matrix }));
    return parts.map((part) => ({ id: part.id, matrix: moved(part, way) }));
  });
}

/** For sizes and places in numbers: nobody sees beforehand that they lead out of the picture. */
export function changeInView(ids: readonly string[], by: Change): void {
  change(ids, by);
  redrawNow();
  if (!stage().sees(ids)) stage().fit();
}

export function nudge(way: Vec): void {
  change(chosenIds(), new Matrix4().makeTranslation(...way));
}

/** The open model as it is shown, for calls beside the editor's own; with what was typed or tried out a moment ago. */
export async function shownModel() {
  const editing = workshop.editing!;
  await workshop.keepTrial?.();
  await editing.settings();
  const { sid, now } = editing;
  return [sid, now.snap, now.ops] as const;
}

/** A step of the engine; afterwards the foot says what came of it. */
export async function step(text: string, ...ops: Edit[]): Promise<boolean> {
  const { editing } = workshop;
  if (!editing || editing.locked) return false;
  if (workshop.keepTrial) await workshop.keepTrial();
  const ok = told(await editing.apply(ops, text));
  redrawNow();
  // New parts may stand beside what was in view.
  if (ok && !stage().sees(editing.chosen)) stage().fit();
  return ok;
}

/** Holes that were placed but not cut are in no file: "2 holes aren't cut yet." */
export function uncut(): string {
  const count = workshop.editing?.parts.filter(({ record }) => record.kind === 'hole').length;
  if (!count) return '';
  return count === 1 ? "1 hole isn't cut yet." : `${count} holes aren't cut yet.`;
}

/** Those, or all there are. */
export const cutHoles = (ids?: string[]) => step('Cutting the holes…', { op: 'hole_cut', ids });

export function duplicate(): unknown {
  const ids = chosenIds();
  return ids.length ? step('Making a copy…', { op: 'duplicate', ids }) : undefined;
}

export function remove(): void {
  const ids = chosenIds();
  // Only the engine has what comes back in a mini's place.
  if (chosen().some(({ record }) => record.instead_of)) void step('Deleting…', { op: 'delete', ids });
  else if (ids.length) workshop.editing!.remove(ids);
}

export const mirror = (axis: 'x' | 'y' | 'z') => step('Mirroring…', { op: 'mirror', ids: chosenIds(), axis });

/** The part that was chosen first in the list takes the others in. */
export function combine(how: 'union' | 'difference' | 'intersect', first = chosenIds()[0]): unknown {
  const others = chosenIds().filter((id) => id !== first);
  if (!others.length) return undefined;
  const words = { union: 'Joining…', difference: 'Cutting…', intersect: 'Keeping what overlaps…' };
  return step(words[how], { op: how, id: first, with: others });
}

/** Ten models called "New model" would be hard to tell apart: what is written on it names it, else its largest part. */
export function modelName(): string {
  const { item, editing } = workshop;
  const parts = editing?.parts ?? [];
  if (!item?.draft || item.task !== NEW_MODEL || !parts.length) return item?.task ?? '';
  const volume = ({ record }: Part) => sizeOf(record).reduce((all, side) => all * side, 1);
  const largest = parts.reduce((best, part) => (volume(part) > volume(best) ? part : best));
  const text = parts.find(({ record }) => record.kind === 'text');
  // Pieces and copies are numbered.
  return text?.record.name ?? largest.record.name.replace(/ \d+$/, '');
}
