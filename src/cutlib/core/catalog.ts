/** What the page knows of the library. It imports nothing, as the drawing of templates is none of the page's. */

export const LICENCE =
  "You can sell things you make with these files; please don't resell the files themselves.";

/** What the customer filled in, by the fields' keys. */
export type Values = Record<string, string | number>;

export type Use = 'vinyl' | 'paper' | 'layered' | 'laser' | 'any';

interface Base {
  key: string;
  label: string;
  optional: boolean;
  hint: string;
}
/** One box that a customer fills in, with nothing left open. */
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
  /** The longest side in mm: at first, at least and at most. */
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
  /** Show it on a dark ground. */
  dark: boolean;
}

export interface CutPreview extends Thumb {
  ok: true;
  size: [w: number, h: number];
  sizeText: string;
  warnings: string[];
  values: Values;
  layers: { name: string; color: string }[];
  /** For each layer, how many separate pieces it has. */
  pieces: number[];
  title: string;
}
