import { readAmount } from '../../base/core/amount.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { fixedOf } from '../core/draft.js';
import type { BuyerChoices, DesignDraft, PaletteColor, SavedDesign, SavedOffer } from '../core/offer.js';
import { newOfferId, packOffer } from '../core/offer_link.js';
import {
  fieldShown,
  fontIdsOf,
  guessRole,
  isFontField,
  isLettersOnly,
  isMultiline,
  isTextField,
  sizeLabel,
  type OfferSource,
  type Setting,
} from '../core/source.js';
import { FONTS, LIM, ROLES, SHAPES } from '../core/tables.js';
import { cleanStr } from '../core/text.js';
import { sellersWords } from '../core/words.js';
import { pageOffer } from './page_offer.js';

const HEX = /^#[0-9a-f]{6}$/;
/** The longest text, in characters, for settings that have no limit. */
const LONGEST = 200;

export function isOfferId(id: unknown): id is string {
  return typeof id === 'string' && /^[0-9a-f]{12}$/.test(id);
}

export function refuse(sentence: string): never {
  throw new PlainError(sentence);
}

/** Converts a value to one that the setting accepts. Throws an error whose message can be shown to the seller. */
export function fixedValue(field: Setting, value: unknown): FieldValue {
  const { label, type, min = -Infinity, max = Infinity, unit } = field;
  const needs = (what: string) => refuse(`"${label}" ${what}.`);
  switch (type) {
    case 'number': {
      const n = typeof value === 'number' ? value : (readAmount(asText(value), unit) ?? NaN);
      return Number.isFinite(n) && n >= min && n <= max ? n : needs(`must be between ${min} and ${max}`);
    }
    case 'check':
      return [true, 'true', 1].includes(value as never);
    case 'color': {
      const hex = asText(value).toLowerCase();
      return HEX.test(hex) ? hex : needs('needs a color');
    }
    case 'font':
      return fontIdsOf(field).find((id) => id === value) ?? needs('needs one of the fonts');
    case 'select':
      return field.options?.find(([one]) => one === asText(value))?.[0] ?? needs('needs one of its choices');
    case 'text':
    case 'textarea': {
      const lines = isMultiline(field) ? asText(value).split('\n') : [value];
      const words = lines.map((line) => cleanStr(line, LONGEST)).filter(Boolean);
      return [...words.join('\n')].slice(0, max === Infinity ? LONGEST : max).join('');
    }
    default:
      return needs("can't be set here");
  }
}

const asText = (value: unknown) => (typeof value === 'object' ? '' : String(value));

/**
 * Validates a draft from the page, and returns it as an offer to be saved. Throws an error at the first problem, with
 * a message that can be shown to the seller.
 */
export function buildOffer(
  draft: unknown,
  sources: readonly OfferSource[],
  id?: unknown,
  created = Date.now(),
): SavedOffer {
  if (!isRecord(draft)) refuse('The offer is empty.');
  const palette = buildPalette(list(draft.palette));
  const designs = list(draft.designs);
  if (designs.length === 0) refuse('Add at least one design.');
  if (designs.length > LIM.designs) refuse(`An offer can have up to ${LIM.designs} designs.`);
  const offer: SavedOffer = {
    v: 1,
    id: isOfferId(id) ? id : newOfferId(),
    title: cleanStr(draft.title, LIM.title),
    created,
    palette,
    designs: designs.map((design, i) => {
      if (!isRecord(design)) refuse("A design isn't valid.");
      const source = sources.find(({ key }) => key === design.source);
      return buildDesign(
        design,
        source ?? refuse(`Design ${i + 1} isn't available in this version.`),
        palette,
      );
    }),
  };
  if (!offer.title) refuse('Give the offer a name (buyers see it at the top of the page).');
  packOffer(pageOffer(offer));
  return offer;
}

function buildPalette(given: unknown[]): PaletteColor[] {
  if (given.length > LIM.palette) refuse(`Pick up to ${LIM.palette} colors.`);
  const palette = given.map((color) => {
    const { hex, name } = fields(color);
    return { hex: asText(hex).toLowerCase(), name: cleanStr(name, LIM.colorName) };
  });
  if (!palette.every(({ hex }) => HEX.test(hex))) refuse("One of the colors isn't valid.");
  if (new Set(palette.map(({ hex }) => hex)).size < palette.length)
    refuse('The same color is in the list twice.');
  return palette;
}

function buildDesign(draft: Fields, source: OfferSource, palette: readonly PaletteColor[]): SavedDesign {
  const name = cleanStr(draft.name, LIM.name) || source.name;
  const chosen = buildChoices(draft, source, palette, name);
  const used = new Set(usedBy(chosen));
  const free = source.fields.filter(({ key }) => !used.has(key));

  const lists = chosen.selects.map(({ field }) => field);
  const given = fields(draft.fixed);
  const set: Record<string, FieldValue> = { ...source.fixed };
  for (const field of free)
    if (!Object.hasOwn(set, field.key) && given[field.key] != null && fieldShown(source, field, given, lists))
      set[field.key] = fixedValue(field, given[field.key]);
  const fixed = withDefaults(source, { ...chosen, fixed: set });
  const valueOf = ({ key, default: usual }: Setting) => fixed[key] ?? usual;

  const fontField = source.fields.find(isFontField);
  const lettering = fontField ? valueOf(fontField) : source.lettering;
  const pfont = !chosen.font && FONTS.find(({ id }) => id === lettering)?.id;
  const colors = free.filter((field) => field.type === 'color' && fieldShown(source, field, fixed, lists));
  const seen = isLettersOnly(fixed) ? (['text'] as const) : (['base', 'text'] as const);
  const pcolors = seen.flatMap((role) => {
    if (chosen.colors.some((choice) => choice.role === role)) return [];
    const field =
      colors.find((one) => guessRole(one) === role) ??
      (role === 'base' ? colors.find((one) => guessRole(one) !== 'text') : undefined);
    const hex = field && asText(valueOf(field)).toLowerCase();
    return hex && HEX.test(hex) ? [{ role, hex }] : [];
  });

  const ptext = sellersWords(source, { fixed, ...chosen });
  return {
    source: source.key,
    kind: source.kind,
    ref: source.ref,
    name,
    shape: SHAPES.find((shape) => shape === draft.shape) ?? source.shape,
    fixed,
    ...chosen,
    ...(pfont && { pfont }),
    pcolors,
    ...(ptext && { ptext }),
  };
}

/**
 * Returns a design's fixed settings, completed with today's defaults. That way the piece stays the same when a later
 * version has other defaults. Returns the same object if nothing was missing.
 */
export function withDefaults(
  source: OfferSource,
  design: BuyerChoices & Pick<DesignDraft, 'fixed'>,
): Record<string, FieldValue> {
  const { fixed, selects } = design;
  const known = new Set([...usedBy(design), ...Object.keys(fixed)]);
  const lists = selects.map(({ field }) => field);
  const defaults = source.fields.flatMap((field) => {
    const value = fixedOf(design, field);
    const counts = !known.has(field.key) && fieldShown(source, field, fixed, lists);
    return counts && value !== undefined ? [[field.key, value] as const] : [];
  });
  return defaults.length > 0 ? { ...fixed, ...Object.fromEntries(defaults) } : fixed;
}

function usedBy({ font, size, colors, selects, texts, checks }: BuyerChoices): string[] {
  return [font, size, ...colors, ...selects, ...texts, ...checks].flatMap((choice) => choice?.field ?? []);
}

/** Validates what buyers may choose against the source's settings. */
function buildChoices(
  draft: Fields,
  source: OfferSource,
  palette: readonly PaletteColor[],
  name: string,
): BuyerChoices {
  const no = (why: string) => refuse(`"${name}": ${why}`);
  const taken = new Set(Object.keys(source.fixed));

  /** Finds the setting that a choice changes. Two choices can't change the same setting. */
  function settingOf(choice: Fields, what: string, fits: (field: Setting) => boolean, kind: string): Setting {
    const field =
      source.fields.find(({ key }) => key === choice.field) ?? no(`${what} isn't one of its settings.`);
    if (taken.has(field.key)) no(`"${field.label}" is used twice.`);
    if (!fits(field)) no(`"${field.label}" isn't ${kind}.`);
    taken.add(field.key);
    return field;
  }
  const labelOf = (choice: Fields, field: Setting) =>
    cleanStr(choice.label, LIM.label) || cleanStr(field.label, LIM.label);
  /** Reads at most one item too many, which is enough to know that the list is too long. */
  function each<T>(given: unknown, most: number, tooMany: string, read: (choice: Fields) => T): T[] {
    const found = list(given).slice(0, most + 1);
    const all = found.map((choice) => read(fields(choice)));
    return all.length > most ? no(tooMany) : all;
  }

  function font(): BuyerChoices['font'] {
    if (!isRecord(draft.font)) return null;
    const field = settingOf(draft.font, 'the font', isFontField, 'a font setting');
    const ids = new Set(list(draft.font.ids).map(asText));
    const allowed = fontIdsOf(field);
    if (ids.size === 0 || ![...ids].every((id) => allowed.includes(id)))
      no('pick the fonts buyers may choose.');
    return { field: field.key, ids: FONTS.map(({ id }) => id).filter((id) => ids.has(id)) };
  }

  function color(choice: Fields): BuyerChoices['colors'][number] {
    const field = settingOf(choice, 'a color', ({ type }) => type === 'color', 'a color setting');
    const picked = new Set(list(choice.opts));
    const opts = [...palette.keys()].filter((place) => picked.has(place));
    if (opts.length === 0) no(`pick the colors buyers may choose for "${field.label}".`);
    const role = ROLES.find((one) => one === choice.role) ?? guessRole(field);
    return { field: field.key, label: labelOf(choice, field), role, opts };
  }

  function select(choice: Fields): BuyerChoices['selects'][number] {
    const isList = (one: Setting) => one.type === 'select' && !isFontField(one);
    const field = settingOf(choice, 'an option', isList, 'a list of choices');
    const own = new Map(field.options);
    const labels = list(choice.labels);
    const kept = new Map<string, string>();
    for (const [i, value] of list(choice.values).map(asText).entries())
      if (own.has(value) && !kept.has(value))
        kept.set(value, cleanStr(labels[i], LIM.opt) || cleanStr(own.get(value), LIM.opt));
    if (kept.size < 2 || kept.size > LIM.selOpts) no(`"${field.label}" needs 2 to ${LIM.selOpts} choices.`);
    return {
      field: field.key,
      label: labelOf(choice, field),
      values: [...kept.keys()],
      labels: [...kept.values()],
    };
  }

  function size(): BuyerChoices['size'] {
    const choice = fields(draft.size);
    if (list(choice.values).length === 0) return null;
    const field = settingOf(choice, 'the size', ({ type }) => type === 'number', 'a size setting');
    const labels = list(choice.labels);
    const kept = new Map<number, string>();
    for (const [i, given] of list(choice.values).entries()) {
      const value = fixedValue(field, given) as number;
      if (!kept.has(value)) kept.set(value, cleanStr(labels[i], LIM.opt) || sizeLabel(value, field.unit));
    }
    if (kept.size < 2 || kept.size > LIM.sizes) no(`give buyers 2 to ${LIM.sizes} sizes.`);
    return { field: field.key, values: [...kept.keys()], labels: [...kept.values()] };
  }

  function text(choice: Fields): BuyerChoices['texts'][number] {
    const field = settingOf(choice, 'a text box', isTextField, 'a text setting');
    const cap = Math.min(LIM.textMax, field.max ?? LIM.textMax);
    const max = Math.round(Number(choice.max));
    if (!(max >= 1 && max <= cap)) no(`"${field.label}" can allow 1 to ${cap} characters.`);
    const req = field.needed === true || choice.req !== false;
    return { field: field.key, label: labelOf(choice, field), max, req };
  }

  function check(choice: Fields): BuyerChoices['checks'][number] {
    const field = settingOf(choice, 'an on/off choice', ({ type }) => type === 'check', 'an on/off setting');
    return { field: field.key, label: labelOf(choice, field) };
  }

  const chosen: BuyerChoices = {
    font: font(),
    colors: each(draft.colors, LIM.colors, `buyers can pick up to ${LIM.colors} colors.`, color),
    selects: each(
      draft.selects,
      LIM.selects,
      `buyers can pick from up to ${LIM.selects} option lists.`,
      select,
    ),
    size: size(),
    texts: each(draft.texts, LIM.texts, `buyers can fill in up to ${LIM.texts} text boxes.`, text),
    checks: each(draft.checks, LIM.checks, `buyers can switch up to ${LIM.checks} things on or off.`, check),
  };
  if (chosen.texts.reduce((sum, { max }) => sum + max, 0) > LIM.textTotal)
    no(`the text boxes can allow ${LIM.textTotal} characters in all (so the code fits Etsy's box).`);
  return chosen;
}
