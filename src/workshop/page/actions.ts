import { NEW_MODEL } from '../../models/core/model.js';
import { Matrix4 } from 'three';
import type { Edit, Matrix, Vec } from '../../editor/core/contract.js';
import { IDENTITY, sizeOf, isTipped, type Box } from '../core/geometry.js';
import { groupTouching, boxAround, withWornParts, placed, type Part } from '../core/parts.js';
import { redrawNow, workshop, showResult } from './state.js';
import { matrixOf } from './view/body.js';
import { stage } from './view/view.js';

/** What buttons and keys do with the selected parts. */

export const chosen = (): readonly Part[] => workshop.editing?.selected ?? [];
export const chosenIds = () => chosen().map(({ id }) => id);
export const boxOf = (parts: readonly Part[]) => {
  const ids = parts.map(({ id }) => id);
  return boxAround(withWornParts(workshop.editing?.parts ?? [], ids));
};

export const idsWithWorn = (ids: readonly string[]): string[] =>
  withWornParts(workshop.editing?.parts ?? [], ids).map(({ id }) => id);

/** The part's matrix after a change, row-major as the engine expects it. */
const moved = ({ matrix }: Part, by: Matrix4): Matrix =>
  by.clone().multiply(matrixOf(matrix)).transpose().elements.slice();

/** Leaves out holes. They may reach below the plate, so they don't show where the parts stand. */
const withoutHoles = (parts: readonly Part[]) => parts.filter(({ record }) => record.kind !== 'hole');
const footOf = (parts: readonly Part[]) => boxAround(withoutHoles(parts))?.low[2] ?? NaN;

const transformed = (parts: readonly Part[], by: Matrix4) =>
  parts.map((part) => placed(part, moved(part, by)));

/**
 * Turns parts, and sets them down on the plate again if they stood on it or would now reach below it. Turned around
 * their middle, they would otherwise sink into the plate or end up in the air.
 */
function turnOnPlate(parts: readonly Part[], by: Matrix4): Part[] {
  const turned = transformed(parts, by);
  const [before, now] = [footOf(parts), footOf(turned)];
  const stood = Math.abs(before) < 0.01 || (before > 0 && now < 0);
  return stood ? transformed(turned, new Matrix4().makeTranslation(0, 0, -now)) : turned;
}

/**
 * Turns parts that stand on the plate. Objects that don't touch are each set down by themselves, unless they would
 * overlap then.
 */
function tipOver(parts: readonly Part[], by: Matrix4): Part[] {
  const objects = groupTouching(parts);
  if (objects.some((object) => Math.abs(footOf(object)) > 0.01)) return turnOnPlate(parts, by);
  const turned = objects.flatMap((object) => turnOnPlate(object, by));
  return groupTouching(turned).length < objects.length ? turnOnPlate(parts, by) : turned;
}

/**
 * A function gets the bounds of the parts when the change is made. Typed sizes and positions need that, because the
 * engine may still be moving the parts.
 */
type Change = Matrix4 | ((box: Box) => Matrix4);

export function change(ids: readonly string[], by: Change): void {
  workshop.editing?.place((all) => {
    const parts = withWornParts(all, ids);
    const box = boxAround(parts);
    if (!box) return [];
    const transform = by instanceof Matrix4 ? by : by(box);
    if (transform.elements.every((value, i) => Math.abs(value - IDENTITY[i]) < 1e-6)) return [];
    if (isTipped(IDENTITY, transform.clone().transpose().elements))
      return tipOver(parts, transform).map(({ id, matrix }) => ({ id, matrix }));
    return parts.map((part) => ({ id: part.id, matrix: moved(part, transform) }));
  });
}

/** Like `change`, but zooms out if the parts end up outside the view, as they can after a typed size or position. */
export function changeInView(ids: readonly string[], by: Change): void {
  change(ids, by);
  redrawNow();
  if (!stage().sees(ids)) stage().fit();
}

export function nudge(way: Vec): void {
  change(chosenIds(), new Matrix4().makeTranslation(...way));
}

/**
 * The open model as it is shown, for calls to the back end. First applies the previewed change, and waits for settings
 * that the owner has just changed.
 */
export async function shownModel() {
  const editing = workshop.editing!;
  await workshop.applyPreview?.();
  await editing.settings();
  const { sid, now } = editing;
  return [sid, now.snap, now.ops] as const;
}

/** Has the engine make a change, and shows the outcome in the footer. */
export async function step(text: string, ...ops: Edit[]): Promise<boolean> {
  const { editing } = workshop;
  if (!editing || editing.locked) return false;
  if (workshop.applyPreview) await workshop.applyPreview();
  const ok = showResult(await editing.apply(ops, text));
  redrawNow();
  // New parts may lie outside the view.
  if (ok && !stage().sees(editing.chosen)) stage().fit();
  return ok;
}

/**
 * A warning about holes that aren't cut out yet, because the print would lack them: "2 holes aren't cut yet." Empty if
 * there are none.
 */
export function uncutHoles(): string {
  const count = workshop.editing?.parts.filter(({ record }) => record.kind === 'hole').length;
  if (!count) return '';
  return count === 1 ? "1 hole isn't cut yet." : `${count} holes aren't cut yet.`;
}

/** Cuts out these holes, or all of them. */
export const cutHoles = (ids?: string[]) => step('Cutting the holes…', { op: 'hole_cut', ids });

export function duplicate(): unknown {
  const ids = chosenIds();
  return ids.length ? step('Making a copy…', { op: 'duplicate', ids }) : undefined;
}

export function remove(): void {
  const ids = chosenIds();
  // Deleting a mini brings back the figure it was made from, and only the engine has that.
  if (chosen().some(({ record }) => record.instead_of)) void step('Deleting…', { op: 'delete', ids });
  else if (ids.length) workshop.editing!.remove(ids);
}

export const mirror = (axis: 'x' | 'y' | 'z') => step('Mirroring…', { op: 'mirror', ids: chosenIds(), axis });

/**
 * Joins the other selected parts to `first`, cuts them out of it, or keeps only the overlap. `first` keeps its name.
 */
export function combine(how: 'union' | 'difference' | 'intersect', first = chosenIds()[0]): unknown {
  const others = chosenIds().filter((id) => id !== first);
  if (!others.length) return undefined;
  const words = { union: 'Joining…', difference: 'Cutting…', intersect: 'Keeping what overlaps…' };
  return step(words[how], { op: how, id: first, with: others });
}

/**
 * Names a new model after the text on it, else after its largest part. Ten models called "New model" would be hard to
 * tell apart.
 */
export function modelName(): string {
  const { item, editing } = workshop;
  const parts = editing?.parts ?? [];
  if (!item?.draft || item.task !== NEW_MODEL || !parts.length) return item?.task ?? '';
  const volume = ({ record }: Part) => sizeOf(record).reduce((all, side) => all * side, 1);
  const largest = parts.reduce((best, part) => (volume(part) > volume(best) ? part : best));
  const text = parts.find(({ record }) => record.kind === 'text');
  // Pieces and copies are numbered: "Box 2" becomes "Box".
  return text?.record.name ?? largest.record.name.replace(/ \d+$/, '');
}
