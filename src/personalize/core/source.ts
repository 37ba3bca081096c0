import type { TextRoom } from '../../base/core/lettering.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { FONT_IDS } from '../../base/core/fonts.js';
import { FONTS, type Role, type Shape } from './tables.js';

/** One setting of something that can be sold personalized, such as its text or its color. */
export interface Setting extends TextRoom {
  key: string;
  label: string;
  type: string;
  /** For a text, this is only a sample that never gets onto a sold piece. See `wordsOn`. */
  default?: FieldValue;
  /** A sample for a text that only the buyer knows, such as a phone number. New designs ask buyers for it. */
  sample?: string;
  options?: [value: string, label: string][];
  min?: number;
  /** The largest number, or the longest text in characters. */
  max?: number;
  step?: number;
  unit?: string;
  /** The setting has an effect only while these other settings have these values: `{ style: 'signet' }` */
  show?: Readonly<Record<string, FieldValue | readonly FieldValue[]>>;
}

/**
 * One thing that can be sold personalized: a Library design, or one product of a maker. Makers are the tools of the 3D
 * Studio: the one for names makes keychains and signs, for example.
 */
export interface OfferSource {
  /** "maker:name_sign:keychain", "design:coffee_mug" */
  key: string;
  kind: 'maker' | 'design';
  /** The maker's or the design's id. */
  ref: string;
  name: string;
  group: string;
  cat: string;
  /** The settings that make this product different from the maker's others: `{ kind: 'keychain' }` */
  fixed: Record<string, string>;
  fields: Setting[];
  shape: Shape;
  /** Whether this is a Library design with text on it. */
  text?: boolean;
  /** The font of the text, if no setting chooses one. */
  lettering?: string;
}

/**
 * The path of the source's picture. Null for the name maker: its only picture can't show all the things that it
 * makes.
 */
export const assetOf = ({ kind, ref }: Pick<OfferSource, 'kind' | 'ref'>): string | null =>
  ref === 'name_sign' ? null : `assets/${kind === 'maker' ? 'studio' : 'parts'}/${ref}.jpg`;

export function isFontField({ type, options = [] }: Setting): boolean {
  return (
    type === 'font' || (type === 'select' && options.length > 0 && options.every(([id]) => FONT_IDS.has(id)))
  );
}

/** The fonts that buyers may choose for a font setting. */
export function fontIdsOf({ type, options = [] }: Setting): string[] {
  const offered = FONTS.map(({ id }) => id);
  return type === 'font' ? offered : options.map(([id]) => id).filter((id) => offered.includes(id));
}

export function isTextField({ type }: Setting): boolean {
  return type === 'text' || type === 'textarea';
}

export const isMultiline = ({ type, lines, names }: Setting): boolean =>
  type === 'textarea' || Boolean(lines || names);

/** Guesses from a color setting's key and label what it colors. Example: "Pet and name" colors the text. */
export function guessRole({ key, label }: Setting): Role {
  if (/text|letter|name_col|label_col|word|code|_c$|^ink$/.test(key)) return 'text';
  if (/(^|and )(letters|name|names|words)$/i.test(label)) return 'text';
  return /accent|border|rim|trim|handle|lid|frame/.test(key) ? 'accent' : 'base';
}

export function sizeLabel(value: number, unit?: string): string {
  if (unit !== 'mm') return unit ? `${value} ${unit}` : String(value);
  return `${value} mm (${(value / 25.4).toFixed(value >= 254 ? 1 : 2)} in)`;
}

/**
 * Whether the setting has an effect on this design. A cake topper, for example, has no base color. A setting that
 * depends on a list always counts if buyers pick from that list, because they may pick anything.
 */
export function fieldShown(
  source: OfferSource,
  { show }: Setting,
  fixed: Readonly<Record<string, unknown>>,
  pickedByBuyers: readonly string[],
): boolean {
  return Object.entries(show ?? {}).every(([key, allowed]) => {
    if (pickedByBuyers.includes(key) && !Object.hasOwn(source.fixed, key)) return true;
    const defaultValue = source.fields.find((field) => field.key === key)?.default;
    const value = source.fixed[key] ?? fixed[key] ?? defaultValue;
    return [allowed].flat().some((allowedValue) => String(allowedValue) === String(value));
  });
}

/** The preview shape of a piece that the Studio's name maker makes with these settings. */
export function nameShape(settings: Readonly<Record<string, unknown>>): Shape {
  const { kind, style, border } = settings;
  if (kind === 'cake_topper') return 'topper';
  if (kind === 'name_plate') return 'plate';
  if (kind === 'sign') return border === true ? 'sign' : 'card';
  return style === 'plate' ? 'tag' : 'bubble';
}

/** Whether this is a keychain with a raised border. The border of a sign is part of its preview shape. */
export const hasEdge = ({ kind, border }: Readonly<Record<string, unknown>>): boolean =>
  kind === 'keychain' && border === true;

/** Whether a setting can change the result of `nameShape`. `kind` can't, because each source has a fixed one. */
export const changesShape = (key: string): boolean => key === 'style' || key === 'border';

/** Whether this is a keychain without a plate. Its base color shows only at the edges of the letters. */
export function isLettersOnly({ kind, style }: Readonly<Record<string, unknown>>): boolean {
  return kind === 'keychain' && style === 'letters';
}
