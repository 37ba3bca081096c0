import type { TextRoom } from '../../base/core/lettering.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { FONT_IDS } from '../../base/core/fonts.js';
import { FONTS, type Role, type Shape } from './tables.js';

/** One setting of what is sold: the makers' and the Library's, in one form. */
export interface Setting extends TextRoom {
  key: string;
  label: string;
  type: string;
  /** Of a text it's only a sample: see wordsOn. */
  default?: FieldValue;
  /** Of a text that only its buyer knows, such as a phone number. */
  sample?: string;
  options?: [value: string, label: string][];
  min?: number;
  /** Of a text: its longest length. */
  max?: number;
  step?: number;
  unit?: string;
  /** Shown only while each setting named here has one of these values. */
  show?: Readonly<Record<string, FieldValue | readonly FieldValue[]>>;
}

/** One thing that can be sold personalized: a variant of a 3D Studio maker, or a Library design. */
export interface OfferSource {
  /** "maker:name_sign:keychain", "design:coffee_mug" */
  key: string;
  kind: 'maker' | 'design';
  /** The maker's or the design's id. */
  ref: string;
  name: string;
  group: string;
  cat: string;
  /** What makes a maker this variant. */
  fixed: Record<string, string>;
  fields: Setting[];
  shape: Shape;
  /** A Library design with words on it. */
  text?: boolean;
  /** The font of its words where no setting picks it. */
  lettering?: string;
}

/** One maker has one picture, but makes several things with names. */
export const assetOf = ({ kind, ref }: Pick<OfferSource, 'kind' | 'ref'>): string | null =>
  ref === 'name_sign' ? null : `assets/${kind === 'maker' ? 'studio' : 'parts'}/${ref}.jpg`;

export function isFontField({ type, options = [] }: Setting): boolean {
  return (
    type === 'font' || (type === 'select' && options.length > 0 && options.every(([id]) => FONT_IDS.has(id)))
  );
}

/** The letterings that a font setting takes. */
export function fontIdsOf({ type, options = [] }: Setting): string[] {
  const offered = FONTS.map(({ id }) => id);
  return type === 'font' ? offered : options.map(([id]) => id).filter((id) => offered.includes(id));
}

export function isTextField({ type }: Setting): boolean {
  return type === 'text' || type === 'textarea';
}

/** Whether it may have several lines. */
export const isLong = ({ type, lines, names }: Setting): boolean =>
  type === 'textarea' || Boolean(lines || names);

/** What a color setting colors, as far as its names tell: "Pet and name" is how the name's color is called, too. */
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
 * Whether the setting counts while the others are as the design has them: a cake topper has no base color. What
 * buyers pick from a list may become anything.
 */
export function fieldShown(
  source: OfferSource,
  { show }: Setting,
  fixed: Readonly<Record<string, unknown>>,
  pickedByBuyers: readonly string[],
): boolean {
  return Object.entries(show ?? {}).every(([key, allowed]) => {
    if (pickedByBuyers.includes(key) && !Object.hasOwn(source.fixed, key)) return true;
    const usual = source.fields.find((field) => field.key === key)?.default;
    const value = source.fixed[key] ?? fixed[key] ?? usual;
    return [allowed].flat().some((one) => String(one) === String(value));
  });
}

/** How what the Studio's name maker makes of these settings looks. */
export function nameShape(settings: Readonly<Record<string, unknown>>): Shape {
  const { kind, style, border } = settings;
  if (kind === 'cake_topper') return 'topper';
  if (kind === 'name_plate') return 'plate';
  if (kind === 'sign') return border === true ? 'sign' : 'card';
  return style === 'plate' ? 'tag' : 'bubble';
}

/** A keychain with a raised edge; a sign's border is in its shape. */
export const hasEdge = ({ kind, border }: Readonly<Record<string, unknown>>): boolean =>
  kind === 'keychain' && border === true;

/** What nameShape follows, beyond what makes the maker one product. */
export const changesShape = (key: string): boolean => key === 'style' || key === 'border';

/** A keychain cut along its letters: its base shows at their edges only. */
export function isLettersOnly({ kind, style }: Readonly<Record<string, unknown>>): boolean {
  return kind === 'keychain' && style === 'letters';
}
