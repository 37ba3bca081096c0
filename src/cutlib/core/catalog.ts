/**
 * What the page knows about the library. This file imports nothing, so that the page doesn't load the code that draws
 * templates.
 */

export const LICENCE =
  "You can sell things you make with these files; please don't resell the files themselves.";

/** What the customer filled in, by the key of the field. */
export type Values = Record<string, string | number>;

export type Use = 'vinyl' | 'paper' | 'layered' | 'laser' | 'any';

interface Base {
  key: string;
  label: string;
  optional: boolean;
  hint: string;
}
/** One field for a customer to fill in, with all defaults applied. */
export type TemplateField =
  | (Base & { type: 'text'; def: string; max: number })
  | (Base & { type: 'font'; def: string })
  | (Base & { type: 'choice'; def: string; options: readonly (readonly [value: string, label: string])[] })
  | (Base & { type: 'number'; def: number; min: number; max: number });

export interface CutTemplate {
  id: string;
  cat: string;
  name: string;
  tags: readonly string[];
  use: Use;
  pieces: number;
  /** Length of the longest side in mm: the default, the smallest and the largest. */
  size: number;
  min: number;
  max: number;
  note: string;
  fields: readonly TemplateField[];
}

export interface Catalog {
  cats: { id: string; label: string; count: number }[];
  fonts: { id: string; label: string }[];
  uses: Readonly<Record<string, string>>;
  templates: CutTemplate[];
}

export interface Thumb {
  id: string;
  svg: string;
  /** Whether it needs a dark background, because the design is very light. */
  dark: boolean;
}

export interface CutPreview extends Thumb {
  ok: true;
  size: [w: number, h: number];
  sizeText: string;
  warnings: string[];
  values: Values;
  layers: { name: string; color: string }[];
  /** The number of separate pieces in each layer. */
  pieces: number[];
  title: string;
}
