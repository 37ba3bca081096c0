import { DEFAULT_FONT } from '../../base/core/fonts.js';
import type { Use, Values } from './catalog.js';
import type { DesignLayer, TemplateKit } from './helpers.js';

export type FieldType = 'text' | 'font' | 'choice' | 'number';

/**
 * One field for a customer to fill in, as written in a template file. Missing members get their defaults when the
 * library is loaded.
 */
export interface FieldRecord<K extends string = string, T extends FieldType = FieldType> {
  key: K;
  type?: T;
  label: string;
  def?: string | number;
  /** The most characters of a text, or the greatest value of a number. */
  max?: number;
  min?: number;
  optional?: boolean;
  options?: readonly (readonly [value: string, label: string])[];
  hint?: string;
}

export type ValuesOf<F extends readonly FieldRecord[]> = {
  [E in F[number] as E['key']]: E extends { type?: 'number' } ? number : string;
};

/** One template, as written in its file. Missing members get their defaults when the library is loaded. */
export interface TemplateRecord {
  id: string;
  cat?: string;
  name: string;
  tags?: readonly string[];
  use?: Use;
  /** How many pieces the bottom layer must have: 1 for a single piece, 2 for a pair. The tests check it. */
  pieces?: number;
  /** Length of the longest side in mm: the default, the smallest and the largest. */
  size?: number;
  min?: number;
  max?: number;
  note?: string;
  fields: readonly FieldRecord[];
  /** Draws the layers, starting with the bottom one. The scale doesn't matter, because the result is resized. */
  build(this: void, values: Values): readonly DesignLayer[];
}

export type TemplateFile = (kit: TemplateKit) => readonly TemplateRecord[];

/** Declares a template. The compiler then checks that `build` only uses values of the template's own fields. */
export function template<const F extends readonly FieldRecord[]>(
  record: Omit<TemplateRecord, 'fields' | 'build'> & {
    fields: F;
    build(this: void, values: ValuesOf<F>): readonly DesignLayer[];
  },
): TemplateRecord {
  return record as TemplateRecord;
}

export function text<K extends string>(
  key: K,
  label: string,
  def: string,
  max: number,
  more: { optional?: boolean; hint?: string } = {},
): FieldRecord<K, 'text'> {
  return { key, type: 'text', label, def, max, ...more };
}

export function number<K extends string>(
  key: K,
  label: string,
  def: number,
  min: number,
  max: number,
): FieldRecord<K, 'number'> {
  return { key, type: 'number', label, def, min, max };
}

export function choice<K extends string>(
  key: K,
  label: string,
  options: readonly (readonly [value: string, label: string])[],
  def = options[0][0],
): FieldRecord<K, 'choice'> {
  return { key, type: 'choice', label, def, options };
}

/** The choice of a font, which most templates offer. */
export function letters(def = DEFAULT_FONT): FieldRecord<'font', 'font'> {
  return { key: 'font', type: 'font', label: 'Letters', def };
}
