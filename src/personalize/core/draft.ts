import { PRESETS } from './named_colors.js';
import { wontFit } from '../../base/core/lettering.js';
import type { FieldValue } from '../../studio/core/channels.js';
import type { DesignDraft, OfferDraft, PaletteColor, SavedOffer } from './offer.js';
import type { PreviewOf } from './order_row.js';
import {
  fieldShown,
  fontIdsOf,
  guessRole,
  hasEdge,
  isFontField,
  changesShape,
  isLettersOnly,
  isTextField,
  nameShape,
  sizeLabel,
  type OfferSource,
  type Setting,
} from './source.js';
import { LIM, type Role } from './tables.js';
import { contrast } from './text.js';
import { sellersWords, shownOn, wordsOn } from './words.js';

/** An offer while the seller builds it. */
export interface Draft extends OfferDraft {
  designs: DraftDesign[];
  /** `n` of the design whose settings are open. */
  open: number | null;
  err: string;
  /** The id of the saved offer that this is an edited copy of. */
  from: string | null;
}

export interface DraftDesign extends DesignDraft {
  /** Identifies the design in this draft, even after others were added or removed. */
  n: number;
  src: OfferSource;
  /** The size fields as the seller has filled them in. `size` holds only the valid ones. */
  sizes: (number | null)[];
}

const DEFAULT_COLORS = ['White', 'Black', 'Gray', 'Silver', 'Gold', 'Red', 'Blue', 'Navy'];

let lastN = 0;
const cut = (text: string) => [...text].slice(0, LIM.label).join('');

export function newDraft(): Draft {
  const palette = PRESETS.filter(({ name }) => DEFAULT_COLORS.includes(name)).map((color) => ({ ...color }));
  return { title: '', palette, designs: [], open: null, err: '', from: null };
}

export function copyOf(offer: SavedOffer, sources: readonly OfferSource[]): Draft {
  const { id, title, palette, designs } = structuredClone(offer);
  return {
    title,
    palette,
    designs: designs.flatMap(
      ({ kind: _kind, ref: _ref, pfont: _font, pcolors: _colors, ptext: _text, ...design }) => {
        const src = sources.find(({ key }) => key === design.source);
        if (!src) return [];
        for (const key of Object.keys(src.fixed)) delete design.fixed[key];
        return { ...design, n: ++lastN, src, sizes: fourSizes(design.size?.values ?? []) };
      },
    ),
    open: null,
    err: '',
    from: id,
  };
}

/** The draft as JSON, without the `src` of its designs. `parseDraft` finds each source again. */
export const serializeDraft = (draft: Draft): string =>
  JSON.stringify(draft, (key, value: unknown) => (key === 'src' ? undefined : value));

export function parseDraft(text: string, sources: readonly OfferSource[]): Draft {
  const draft = JSON.parse(text) as Draft;
  const designs = draft.designs.flatMap((design) => {
    const src = sources.find(({ key }) => key === design.source);
    return src ? [{ ...design, src, n: ++lastN }] : [];
  });
  return { ...draft, designs, open: null, err: '' };
}

const fourSizes = (values: readonly number[]) =>
  Array.from({ length: LIM.sizes }, (_, i) => values[i] ?? null);

export function addDesign(draft: Draft, src: OfferSource): void {
  if (draft.designs.length >= LIM.designs) {
    draft.err = `An offer can have up to ${LIM.designs} designs.`;
    return;
  }
  const design: DraftDesign = {
    n: ++lastN,
    src,
    source: src.key,
    name: cut40(src.name),
    shape: src.shape,
    fixed: {},
    font: null,
    colors: [],
    selects: [],
    size: null,
    sizes: fourSizes([]),
    texts: [],
    checks: [],
  };
  const texts = src.fields.filter((field) => isTextField(field) && isOpen(design, field));
  const text = texts.find(({ key }) => /name|text|words|line1|label/.test(key)) ?? texts[0];
  if (text) {
    letChoose(draft, design, text);
    const [asked] = design.texts;
    if (['text', 'name', 'words'].includes(text.key)) asked.label = 'Name';
    if (src.kind === 'maker') asked.max = Math.min(asked.max, 14);
  }
  for (const field of texts)
    if (field !== text && (field.needed || field.sample)) letChoose(draft, design, field);
  const font = src.fields.find(isFontField);
  if (font) design.font = { field: font.key, ids: fontIdsOf(font) };
  const colors = src.fields.filter((field) => field.type === 'color' && isOpen(design, field));
  for (const role of ['base', 'text'] as const) {
    const field = colors.find((one) => guessRole(one) === role);
    if (field) design.colors.push(colorChoice(draft, field));
  }
  settingChanged(design, 'border');
  draft.designs.push(design);
  draft.open = design.n;
  draft.err = '';
}

/** Asks for several names in one text box, because a code can't contain line breaks. */
const buyersLabel = ({ label, names }: Setting) =>
  cut(names ? `Up to ${names} ${label.charAt(0).toLowerCase()}${label.slice(1)}` : label);

const cut40 = (text: string) => [...text].slice(0, LIM.name).join('');

function colorChoice({ palette }: Draft, field: Setting): DesignDraft['colors'][number] {
  const { key, label } = field;
  const words = label.charAt(0).toUpperCase() + label.slice(1);
  return { field: key, label: cut(words), role: guessRole(field), opts: [...palette.keys()] };
}

/**
 * Whether the seller or the buyer can decide this setting. They can't if the source fixes it, or if it has no effect
 * on this design.
 */
export function isOpen({ src, fixed, selects }: DraftDesign, field: Setting): boolean {
  const lists = selects.map((choice) => choice.field);
  return !Object.hasOwn(src.fixed, field.key) && fieldShown(src, field, fixed, lists);
}

/**
 * Adds a color to the palette and to all color choices, or removes it. Color choices contain indexes into the
 * palette, so these are adjusted.
 */
export function toggleColor(draft: Draft, { hex, name }: PaletteColor, onlyAdd = false): void {
  const { palette } = draft;
  const place = palette.findIndex((color) => color.hex === hex);
  const choices = draft.designs.flatMap(({ colors }) => colors);
  if (place >= 0) {
    if (onlyAdd) return;
    palette.splice(place, 1);
    for (const choice of choices)
      choice.opts = choice.opts.filter((opt) => opt !== place).map((opt) => (opt > place ? opt - 1 : opt));
  } else {
    if (palette.length >= LIM.palette) {
      draft.err = `Up to ${LIM.palette} colors.`;
      return;
    }
    palette.push({ hex, name });
    for (const choice of choices) choice.opts.push(palette.length - 1);
  }
  draft.err = '';
}

/**
 * Lets buyers decide a setting. Returns an error message if they already have as many such choices as they can get,
 * or an empty string.
 */
export function letChoose(draft: Draft, design: DraftDesign, field: Setting): string {
  const { key, type, options = [] } = field;
  const label = buyersLabel(field);
  const { texts, colors, selects, checks } = design;
  if (isTextField(field)) {
    if (texts.length >= LIM.texts) return `Buyers can fill in up to ${LIM.texts} text boxes.`;
    const left = LIM.textTotal - texts.reduce((sum, { max }) => sum + max, 0);
    const max = Math.max(1, Math.min(textCap(field), left, field.names ? LIM.textMax : 20));
    texts.push({ field: key, label, max, req: texts.length === 0 || field.needed === true });
  } else if (isFontField(field)) design.font = { field: key, ids: fontIdsOf(field) };
  else if (type === 'color') {
    if (colors.length >= LIM.colors) return `Buyers can pick up to ${LIM.colors} colors per design.`;
    colors.push(colorChoice(draft, field));
    settingChanged(design, key);
  } else if (type === 'select') {
    if (selects.length >= LIM.selects) return `Buyers can pick from up to ${LIM.selects} lists per design.`;
    const some = options.slice(0, LIM.selOpts);
    selects.push({
      field: key,
      label,
      values: some.map(([value]) => value),
      labels: some.map(([, words]) => cut(words)),
    });
    settingChanged(design, key);
  } else if (type === 'check') {
    if (checks.length >= LIM.checks) return `Buyers can switch up to ${LIM.checks} things on or off.`;
    checks.push({ field: key, label });
    settingChanged(design, key);
  } else if (type === 'number') {
    const { min = 1, max = Infinity, default: defaultSize } = field;
    const low = Math.max(min, Math.round(Number(defaultSize) * 0.8));
    const high = Math.min(max, Math.round(Number(defaultSize) * 1.25));
    setSizes(design, field, fourSizes([low, high]));
  }
  return '';
}

/** Adds an option to a list that buyers pick from, or removes it. */
export function toggleChoice(design: DraftDesign, field: Setting, value: string): void {
  const { values, labels } = design.selects.find((choice) => choice.field === field.key)!;
  const place = values.indexOf(value);
  if (place >= 0) {
    values.splice(place, 1);
    labels.splice(place, 1);
  } else if (values.length < LIM.selOpts) {
    values.push(value);
    labels.push(cut(field.options!.find(([one]) => one === value)![1]));
  }
  settingChanged(design, field.key);
}

export const textCap = ({ max = LIM.textMax }: Setting): number => Math.min(LIM.textMax, max);

/** Lets the seller decide a setting that buyers could decide before. */
export function keepFixed(design: DraftDesign, key: string): void {
  removeChoice(design, key);
  settingChanged(design, key);
}

function removeChoice(design: DraftDesign, key: string): void {
  const others = <T extends { field: string }>(all: T[]) => all.filter(({ field }) => field !== key);
  design.texts = others(design.texts);
  design.colors = others(design.colors);
  design.selects = others(design.selects);
  design.checks = others(design.checks);
  if (design.font?.field === key) design.font = null;
  if (design.size?.field === key) design.size = null;
}

export function setSizes(design: DraftDesign, field: Setting, sizes: (number | null)[]): void {
  const { key, min = -Infinity, max = Infinity, unit } = field;
  const values = sizes.filter((size) => size !== null && size >= min && size <= max) as number[];
  design.sizes = sizes;
  design.size = { field: key, values, labels: values.map((value) => sizeLabel(value, unit)) };
}

export function fixedOf({ fixed }: Pick<DesignDraft, 'fixed'>, field: Setting): FieldValue | undefined {
  return fixed[field.key] ?? (isTextField(field) ? '' : field.default);
}

export function setFixed(design: DraftDesign, { key }: Setting, value: FieldValue): void {
  design.fixed[key] = value;
  settingChanged(design, key);
}

/** The settings of the piece that buyers see before they have chosen anything. */
function firstSeen({ src, fixed, selects, checks }: DraftDesign): Record<string, unknown> {
  const picked = selects.map(({ field, values }) => [field, values[0]]);
  const off = checks.map(({ field }) => [field, false]);
  return { ...fixed, ...src.fixed, ...Object.fromEntries([...picked, ...off]) };
}

/**
 * Call this after each change of a setting. It removes buyers' choices that have lost their effect, such as the
 * initials on a plain ring, and updates the preview of the Studio's name maker.
 */
function settingChanged(design: DraftDesign, changed: string): void {
  for (const field of design.src.fields) if (!isOpen(design, field)) removeChoice(design, field.key);
  if (design.src.ref !== 'name_sign') return;
  const settings = firstSeen(design);
  if (changesShape(changed)) design.shape = nameShape(settings);
  const base = design.colors.find(({ field }) => field === 'base_color');
  if (base) base.role = isLettersOnly(settings) ? 'accent' : 'base';
}

/** The piece as a buyer first sees it. */
export function previewOf({ palette }: Draft, design: DraftDesign): PreviewOf {
  const { src, name, shape, texts } = design;
  const colors: Partial<Record<Role, string>> = {};
  for (const { role, opts } of design.colors) colors[role] ??= palette[opts[0]]?.hex;
  const letters = design.colors.find(({ role }) => role === 'text');
  const base = colors.base;
  if (letters && base)
    colors.text =
      letters.opts.map((opt) => palette[opt]?.hex).find((hex) => hex && contrast(base, hex) >= 2.2) ??
      colors.text;
  const chosen = design.colors.map(({ field }) => field);
  const fixedColors = src.fields.filter(
    (field) => field.type === 'color' && !chosen.includes(field.key) && isOpen(design, field),
  );
  const lettersOnly = isLettersOnly(firstSeen(design));
  for (const field of fixedColors) {
    const role = guessRole(field);
    colors[lettersOnly && role === 'base' ? 'accent' : role] ??= String(fixedOf(design, field));
  }
  // If no color is known to be that of the base, the first one that isn't for the text is probably the main color.
  const main = fixedColors.find((one) => guessRole(one) !== 'text');
  if (main && !lettersOnly) colors.base ??= String(fixedOf(design, main));
  const fontField = src.fields.find(isFontField);
  const own = fontField ? fixedOf(design, fontField) : src.lettering;
  return {
    shape,
    ...shownOn({ ...src, name: name || src.name, ptext: sellersWords(src, design) }, samplesOf(texts)),
    font: design.font?.ids[0] ?? String(own ?? 'montserrat'),
    colors,
    ...(src.ref === 'name_sign' && hasEdge(firstSeen(design)) && { border: true }),
  };
}

/** Sample texts for a preview, cut to the length that buyers may type. */
export function samplesOf(texts: readonly { max: number }[]): string[] {
  // A text box this short is probably for initials.
  const first = (max: number) => (max < 4 ? 'ABC' : 'Name');
  return texts.map(({ max }, i) => (i === 0 ? first(max) : 'Second line').slice(0, max));
}

/** Returns why a design can't be made with the seller's texts, or an empty string if all designs can be made. */
export function wordsWrong({ designs }: Draft): string {
  for (const { src, name, ...design } of designs) {
    const words = wordsOn(
      src,
      design,
      // No buyer has typed anything yet, so each label stands in for a text.
      design.texts.map(({ label, max }) => label.slice(0, max)),
    );
    for (const field of src.fields.filter(isTextField)) {
      const text = words[field.key];
      const why = wontFit(text, field);
      if (why)
        return text.trim()
          ? `"${name}", ${field.label}: ${why}`
          : `"${name}": type a text for "${field.label}", or let buyers type it.`;
    }
  }
  return '';
}

/** The part of the draft that is saved. */
export function payloadOf({ title, palette, designs }: Draft): OfferDraft {
  return {
    title,
    palette: palette.map(({ hex, name }) => ({ hex, name })),
    designs: designs.map(({ source, name, shape, fixed, font, colors, selects, size, texts, checks }) => ({
      source,
      name,
      shape,
      fixed,
      font: font && font.ids.length > 0 ? font : null,
      colors,
      selects,
      size: size && size.values.length > 0 ? size : null,
      texts,
      checks,
    })),
  };
}
