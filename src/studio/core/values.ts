import { DEFAULT_FONT, FONT_IDS } from '../../base/core/fonts.js';
import { readAmount } from '../../base/core/amount.js';
import { wontFit } from '../../base/core/lettering.js';
import { isRecord } from '../../base/core/result.js';
import type { Size } from '../../models/core/model.js';
import type { ShopSettings } from '../../money/core/book.js';
import { CURRENCIES } from '../../money/core/moneycalc.js';
import { isIn, OTHER, PRINTERS } from '../../printer/core/tables.js';
import type { FieldValue, MakerDescriptor, MakerField } from './channels.js';

export type Values = Record<string, FieldValue>;

const COLOR = /^#[0-9a-f]{6}$/i;
const MOST_LETTERS = 5000;

/**
 * Returns the field without its limits. A sold product is made in the size that was sold, even if the limits have
 * changed since.
 */
export const anySize = <F extends Pick<MakerField, 'min' | 'max'> & { type: string }>(field: F): F =>
  field.type === 'number' ? { ...field, min: undefined, max: undefined } : field;

/**
 * Returns a valid value for every field of the maker, and nothing else. If `raw` contains `as_sold`, numbers may be
 * outside of the fields' limits.
 */
export function sanitize({ fields }: Pick<MakerDescriptor, 'fields'>, raw: unknown): Values {
  const given = isRecord(raw) ? raw : {};
  const values = Object.fromEntries(
    fields.map((field) => {
      const value = Object.hasOwn(given, field.key) ? given[field.key] : undefined;
      const bounded = given.as_sold === true ? anySize(field) : field;
      return [field.key, clean(bounded, typeof value === 'object' ? undefined : value)];
    }),
  );
  return 'bed_w' in values && isIn(PRINTERS, values.bed)
    ? { ...values, ...measures(PRINTERS[values.bed].bed) }
    : values;
}

const measures = ([bed_w, bed_d, bed_h]: Size): Values => ({ bed_w, bed_d, bed_h });

/** Returns the makers with the owner's printer as the default. */
export function withPrinter(
  makers: readonly MakerDescriptor[],
  { id, bed }: { id: string; bed: Size },
): MakerDescriptor[] {
  const plate: Values = id === OTHER ? { bed: 'custom', ...measures(bed) } : { bed: id };
  // What Pelmora slices for these printers takes twice as long to print as on a fast one.
  const isSlow = id !== OTHER && PRINTERS[id]?.family === 'fff';
  return makers.map((maker) => {
    const defaults: Values = {
      ...(maker.fields.some(({ key }) => key === 'bed_w') && plate),
      ...(maker.id === 'print_cost' && isSlow && { speed: 'normal' }),
    };
    const fields = maker.fields.map((field) =>
      field.key in defaults ? { ...field, default: defaults[field.key] } : field,
    );
    return { ...maker, fields };
  });
}

/** Returns the makers with the owner's prices from My shop, such as those of power and filament, as defaults. */
export function withPrices(makers: readonly MakerDescriptor[], prices: ShopSettings): MakerDescriptor[] {
  const defaults: Values = {
    currency: CURRENCIES[prices.currency] ?? '',
    price_kg: prices.priceKg,
    power: prices.power,
    kwh: prices.kwh,
    failure: prices.failure,
    // 0 means that My shop doesn't count labor. Then the maker's own default stays.
    ...(prices.labourRate > 0 && { labour_rate: prices.labourRate }),
  };
  const defaultOf = (field: MakerField) =>
    field.key in defaults && clean(field, defaults[field.key]) === defaults[field.key]
      ? defaults[field.key]
      : field.default;
  return makers.map((maker) =>
    maker.id === 'print_cost'
      ? { ...maker, fields: maker.fields.map((field) => ({ ...field, default: defaultOf(field) })) }
      : maker,
  );
}

function clean(field: MakerField, given: unknown): FieldValue {
  const { type, default: otherwise } = field;
  const value = given ?? otherwise;
  switch (type) {
    case 'number':
      return clamp(field, [read(value), Number(otherwise)].find(Number.isFinite) ?? 0);
    case 'check':
      return given === undefined ? Boolean(otherwise) : [true, 'true', 1, '1', 'on'].includes(given as never);
    case 'select': {
      const choices = (field.options ?? []).map(valueOf);
      const like = (wanted: unknown) => choices.find((choice) => String(choice) === String(wanted));
      return like(value) ?? like(otherwise) ?? choices[0] ?? '';
    }
    case 'color':
      return (
        [value, otherwise]
          .map(String)
          .find((one) => COLOR.test(one))
          ?.toLowerCase() ?? '#888888'
      );
    case 'font':
      return [value, otherwise].map(String).find((one) => FONT_IDS.has(one)) ?? DEFAULT_FONT;
    default:
      return cleanText(field, String(value ?? ''));
  }
}

/** Whether each field named in `show` has one of its values. */
export function applies(show: MakerField['show'], values: Values): boolean {
  return Object.entries(show ?? {}).every(([key, allowed]) =>
    [allowed].flat().some((value) => String(value) === String(values[key])),
  );
}

/** Returns why a text can't be made completely. Returns '' if it can, or if its field is hidden. */
export function wrongText(field: MakerField, values: Values): string {
  const text = asText(values[field.key]);
  const isText = field.type === 'text' || field.type === 'textarea';
  return isText && text.trim() && applies(field.show, values) ? wontFit(text, field) : '';
}

/** Whether the maker costs money: usesAi() for the owner's AI key, usesMeshy() for Meshy credits. */
export const usesAi = ({ pre }: MakerDescriptor): boolean => pre === 'ai_remodel' || pre === 'ai_floorplan';
export const usesMeshy = ({ pre }: MakerDescriptor): boolean => pre === 'meshy';

/** Whether the maker needs a picture with these values. */
export const takesPicture = (
  { needs, imageFor }: Pick<MakerDescriptor, 'needs' | 'imageFor'>,
  values: Values,
): boolean => needs === 'image' && applies(imageFor, values);

/** Returns the value of an option, which is either the value itself or a pair of value and label. */
export function valueOf(choice: NonNullable<MakerField['options']>[number]): FieldValue {
  return typeof choice === 'object' ? choice[0] : choice;
}

/** Converts a value to text. Returns '' for an object, because converting one can throw. */
export function asText(value: unknown): string {
  return value === undefined || typeof value === 'object' ? '' : String(value);
}

/** A number as people write it: "12,5 mm" is 12.5. */
export function read(value: unknown): number {
  return typeof value === 'number' ? value : (readAmount(asText(value)) ?? NaN);
}

export function clamp({ min, max }: Pick<MakerField, 'min' | 'max'>, n: number): number {
  return Math.min(max ?? Infinity, Math.max(min ?? -Infinity, n));
}

function cleanText({ type, max }: MakerField, value: string): string {
  const long = type === 'textarea';
  const text = value
    // eslint-disable-next-line no-control-regex
    .replace(/[\u0000-\u0008\u000b-\u001f\u007f]/g, '')
    .replace(/\p{Surrogate}/gu, '');
  const most = Math.min(MOST_LETTERS, Math.max(1, max || (long ? 2000 : 200)));
  // Counts whole characters, so that no emoji is cut in half.
  return [...(long ? text : text.replace(/[\n\t]+/g, ' '))].slice(0, most).join('');
}
