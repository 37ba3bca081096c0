import { plainDashes } from '../../base/core/plain_letters.js';
import { isRecord } from '../../base/core/result.js';
import type { PageDesign, PageOffer, TextBox } from './offer_link.js';
import { CODE_ERR, FONTS, LIM, NEWER_CODE, ROLES, VERSION, type CodeError, type Role } from './tables.js';
import {
  b32norm,
  badChars,
  bitsOf32,
  bitsTo32,
  contrast,
  crc10,
  escText,
  hash20,
  isB32,
  nbits,
  normText,
  unescText,
} from './text.js';

/**
 * What a buyer has chosen for one design. `d` is the index of the design in its offer, and the other numbers are
 * indexes into the design's options.
 */
export interface BuyerChoice {
  d: number;
  font: number;
  colors: number[];
  selects: number[];
  size: number;
  checks: boolean[];
  texts: string[];
}

export interface CodeFailure {
  ok: false;
  code: CodeError;
  error: string;
  /** The index of the text box with the error. */
  field?: number;
  /** The characters that can't be printed. */
  chars?: string[];
}

export type Decoded =
  | {
      ok: true;
      offer: PageOffer;
      d: number;
      design: PageDesign;
      choice: BuyerChoice;
      texts: string[];
      code: string;
    }
  | CodeFailure;

function fail(code: CodeError, more: Partial<CodeFailure> = {}): CodeFailure {
  return { ok: false, code, error: CODE_ERR[code] ?? CODE_ERR.format, ...more };
}

/** Returns how many options each choice has, in the order in which a code stores the choices. */
export function widths(_offer: PageOffer, design: PageDesign): number[] {
  return [
    design.fonts.length,
    ...design.colors.map((slot) => slot.opts.length),
    ...design.selects.map((select) => select.opts.length),
    design.sizes.length,
    ...design.checks.map(() => 2),
  ];
}

export function checkText(value: unknown, box: TextBox): { ok: true; text: string } | CodeFailure {
  const text = normText(value);
  const chars = badChars(text);
  if (chars.length) return fail('text_chars', { chars });
  if ([...text].length > box.max) return fail('text_long');
  if (!text && box.req) return fail('text_missing');
  return { ok: true, text };
}

export function encodeCode(
  offer: PageOffer,
  choice: Partial<BuyerChoice>,
): { ok: true; code: string; texts: string[] } | CodeFailure {
  const design = Number.isInteger(choice.d) ? offer.designs[choice.d!] : undefined;
  if (!design) return fail('range');

  const counts = widths(offer, design);
  const values = [
    design.fonts.length ? (choice.font ?? 0) : 0,
    ...design.colors.map((_, i) => choice.colors?.[i] ?? 0),
    ...design.selects.map((_, i) => choice.selects?.[i] ?? 0),
    design.sizes.length ? (choice.size ?? 0) : 0,
    ...design.checks.map((_, i) => (choice.checks?.[i] ? 1 : 0)),
  ];
  if (!values.every((value, i) => Number.isInteger(value) && value >= 0 && value < Math.max(1, counts[i])))
    return fail('range');
  const bits =
    field(choice.d!, offer.designs.length) + values.map((value, i) => field(value, counts[i])).join('');

  const texts: string[] = [];
  for (const [i, box] of design.texts.entries()) {
    const checked = checkText(choice.texts?.[i], box);
    if (!checked.ok) return { ...checked, field: i };
    texts.push(checked.text);
  }
  const body = [`QX${VERSION}`, hash20(offer.id), bitsTo32(bits), ...texts.map(escText)].join('-');
  const code = `${body}-${crc10(`${offer.id}:${body}`)}`;
  return code.length > LIM.code ? fail('code_long') : { ok: true, code, texts };
}

/** Encodes the index of one of n options in binary: index 1 of 4 is "01". A single option takes no bits. */
function field(value: number, n: number): string {
  return nbits(n) ? value.toString(2).padStart(nbits(n), '0') : '';
}

/** Finds the codes in a pasted text, without duplicates. */
export function findCodes(text: unknown, max = 500): string[] {
  const found = new Set<string>();
  for (const code of codesIn(text == null ? '' : String(text))) {
    found.add(code);
    if (found.size >= (max || 500)) break;
  }
  return [...found];
}

const CODE = /[Qq][Xx][0-9]-[A-Za-z0-9]{4}-[A-Za-z0-9_.-]+/g;

/**
 * Replaces the codes in a text that is sent to somebody who mustn't see the buyer's texts, because codes contain
 * them.
 */
export const withoutCodes = (text: string): string => plainDashes(text).replace(CODE, '[code]');

/** Yields every code in the text. A code that appears twice is yielded twice. */
export function* codesIn(text: string): Generator<string> {
  for (const [run] of plainDashes(text.slice(0, 400_000)).matchAll(CODE)) {
    // A regular expression that also looks for the end of the code would take minutes on a very long text.
    let end = run.length;
    while ('_.-'.includes(run[end - 1])) end--;
    yield run.slice(0, end);
  }
}

export function decodeCode(text: unknown, offers: readonly PageOffer[]): Decoded {
  if (typeof text !== 'string') return fail('format');
  const typed = text.trim().replace(/[._-]$/, '');
  if (!typed) return fail('format');
  if (typed.length > LIM.code) return fail('too_long');

  const parts = typed.split('-');
  if (parts.length < 4 || !/^QX[0-9]$/i.test(parts[0])) return fail('format');
  if (parts[0].toUpperCase() !== `QX${VERSION}`) return fail('format', { error: NEWER_CODE });
  const [hash, choicePart, check] = [parts[1], parts[2], parts.at(-1)!].map(b32norm);
  const textParts = parts.slice(3, -1);
  if (
    !isB32(hash, 4) ||
    !isB32(choicePart, 1, 8) ||
    !isB32(check, 2) ||
    !textParts.every((part) => /^[A-Za-z0-9_.]+$/.test(part))
  )
    return fail('format');

  const body = [`QX${VERSION}`, hash, choicePart, ...textParts].join('-');
  const candidates = offers.filter(
    (offer) => isRecord(offer) && typeof offer.id === 'string' && hash20(offer.id) === hash,
  );
  if (!candidates.length) return fail('unknown_offer');
  const offer = candidates.find((candidate) => crc10(`${candidate.id}:${body}`) === check);
  if (!offer) return fail('bad_crc');

  const read = readChoice(offer, choicePart);
  if (!read) return fail('range');
  const { design, choice } = read;
  if (textParts.length !== design.texts.length) return fail('text_count');
  for (const [i, part] of textParts.entries()) {
    const value = unescText(part);
    if (value === null || value !== normText(value)) return fail('text_bad', { field: i });
    const checked = checkText(value, design.texts[i]);
    if (!checked.ok) return { ...checked, field: i };
    choice.texts.push(checked.text);
  }
  return { ok: true, offer, d: choice.d, design, choice, texts: choice.texts, code: `${body}-${check}` };
}

/**
 * Decodes the choices in a code, but not its texts. `part` is the third part of the code, such as "VR" in
 * "QX1-TYE5-VR-Ava_Rose-V5". Returns null if the offer doesn't have these choices, or if something
 * follows them.
 */
function readChoice(offer: PageOffer, part: string): { design: PageDesign; choice: BuyerChoice } | null {
  const bits = bitsOf32(part);
  let at = 0;
  const next = (n: number): number => {
    const width = nbits(n);
    if (at + width > bits.length) return Infinity;
    return width ? parseInt(bits.slice(at, (at += width)), 2) : 0;
  };
  const d = next(offer.designs.length);
  const design = offer.designs[d];
  if (!design) return null;
  const counts = widths(offer, design);
  const values = counts.map(next);
  if (values.some((value, i) => value >= Math.max(1, counts[i])) || bitsTo32(bits.slice(0, at)) !== part)
    return null;

  const take = (count: number) => values.splice(0, count);
  const [font] = take(1);
  const colors = take(design.colors.length);
  const selects = take(design.selects.length);
  const [size] = take(1);
  return {
    design,
    choice: { d, font, colors, selects, size, checks: values.map((bit) => bit === 1), texts: [] },
  };
}

/** Describes a buyer's choices. Leaves out what they couldn't choose, such as the only color. */
export function describe(offer: PageOffer, choice: BuyerChoice): { label: string; value: string }[] {
  const design = offer.designs[choice.d];
  if (!design) return [];
  const rows: { label: string; value: string }[] = [];
  const row = (label: string, value: string | undefined) => rows.push({ label, value: value ?? '' });

  if (offer.designs.length > 1) row('Design', design.name);
  design.texts.forEach((box, i) => row(box.label, choice.texts?.[i] || '(empty)'));
  if (design.fonts.length > 1)
    row('Font', FONTS.find((font) => font.id === design.fonts[choice.font])?.label);
  design.colors.forEach((slot, i) => {
    const colour = offer.palette[slot.opts[choice.colors?.[i] ?? 0]];
    if (slot.opts.length > 1) row(slot.label, colour?.name || colour?.hex);
  });
  design.selects.forEach((select, i) => row(select.label, select.opts[choice.selects?.[i] ?? 0]));
  if (design.sizes.length) row('Size', design.sizes[choice.size ?? 0]);
  design.checks.forEach((label, i) => row(label, choice.checks?.[i] ? 'Yes' : 'No'));
  return rows;
}

/** The colors of a piece by their role. If several choices have the same role, the first one counts. */
export function colorsOf(offer: PageOffer, choice: BuyerChoice): Partial<Record<Role, string>> {
  const out: Partial<Record<Role, string>> = {};
  offer.designs[choice.d]?.colors.forEach((slot, i) => {
    const hex = offer.palette[slot.opts[choice.colors?.[i] ?? 0]]?.hex;
    if (hex) out[slot.role] ??= hex;
  });
  return out;
}

/** The colors that the buyer picked, in the order of ROLES. Null if the design has only one color for the role. */
export function pickedColors(offer: PageOffer, choice: BuyerChoice): (PageOffer['palette'][number] | null)[] {
  const colors = offer.designs[choice.d]?.colors ?? [];
  return ROLES.flatMap((role) => {
    const i = colors.findIndex((slot) => slot.role === role);
    const slot = colors[i];
    if (!slot) return [];
    return [slot.opts.length > 1 ? (offer.palette[slot.opts[choice.colors[i] ?? 0]!] ?? null) : null];
  });
}

/** The choices that a preview starts with. The text color is one that can be read on the base color. */
export function defaultChoice(offer: PageOffer, d: number): BuyerChoice {
  const design = offer.designs[d];
  const baseSlot = design.colors.find((slot) => slot.role === 'base');
  const base = baseSlot && offer.palette[baseSlot.opts[0]].hex;
  return {
    d,
    font: 0,
    colors: design.colors.map((slot) =>
      base && slot.role === 'text'
        ? Math.max(
            0,
            slot.opts.findIndex((opt) => contrast(base, offer.palette[opt].hex) >= 2.2),
          )
        : 0,
    ),
    selects: design.selects.map(() => 0),
    size: 0,
    checks: design.checks.map(() => false),
    texts: design.texts.map(() => ''),
  };
}
