import { toUtf8 } from '../../base/core/bytes.js';
import { SITE } from '../../base/core/maker.js';
import { PlainError } from '../../base/core/plain_error.js';
import { list } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { ERR, FONTS, LIM, ROLES, SHAPES, VERSION, type LinkError, type Role, type Shape } from './tables.js';
import { b64dec, b64enc, cleanStr, crc16, fromUtf8 } from './text.js';

/** An offer as the buyer link contains it. */
export interface PageOffer {
  v: number;
  /** 12 lower-case hexadecimal digits; never changes for a saved offer. */
  id: string;
  title: string;
  palette: { hex: string; name: string }[];
  designs: PageDesign[];
}

export interface PageDesign {
  shape: Shape;
  name: string;
  fonts: string[];
  colors: { label: string; role: Role; opts: number[] }[];
  selects: { label: string; opts: string[] }[];
  sizes: string[];
  texts: TextBox[];
  checks: string[];
}

export interface TextBox {
  label: string;
  max: number;
  req: boolean;
}

/** The longest text by the seller that a preview shows, in characters. */
export const LONGEST_WORDS = 80;

/** The web page where buyers personalize their piece. */
export const BUYER_PAGE = `${SITE}/p`;

const whole = (value: unknown, min: number, max: number): value is number =>
  Number.isInteger(value) && (value as number) >= min && (value as number) <= max;

/**
 * Validates an offer, and returns a copy with only the known fields. Throws an error whose message can be shown to
 * the seller.
 */
export function checkOffer(offer: unknown): PageOffer {
  if (!isRecord(offer)) throw new PlainError('The offer is empty.');
  const id = String(offer.id);
  if (!/^[0-9a-f]{12}$/.test(id)) throw new PlainError('The offer has no valid id.');

  const colours = list(offer.palette);
  if (colours.length > LIM.palette) throw new PlainError(`Up to ${LIM.palette} colors.`);
  const palette = colours.map((colour) => {
    const hex = String((colour as Fields | null)?.hex).toLowerCase();
    if (!/^#[0-9a-f]{6}$/.test(hex)) throw new PlainError("A color in the offer isn't valid.");
    return { hex, name: cleanStr((colour as Fields).name, LIM.colorName) };
  });

  const designs = list(offer.designs);
  if (designs.length < 1 || designs.length > LIM.designs)
    throw new PlainError(`Add 1 to ${LIM.designs} designs.`);
  return {
    v: VERSION,
    id,
    title: cleanStr(offer.title, LIM.title),
    palette,
    designs: designs.map((design, i) => checkDesign(design, i, palette.length)),
  };
}

function checkDesign(design: unknown, place: number, colours: number): PageDesign {
  if (!isRecord(design)) throw new PlainError("A design in the offer isn't valid.");
  const shape = (design.shape ?? 'card') as Shape;
  if (!SHAPES.includes(shape)) throw new PlainError('A design has an unknown preview shape.');
  const name = cleanStr(design.name, LIM.name) || `Design ${place + 1}`;
  const refuse = (why: string): never => {
    throw new PlainError(`"${name}": ${why}`);
  };
  const labels = (values: unknown) => list(values).map((value) => cleanStr(value, LIM.opt));

  const wanted = list(design.fonts).map(String);
  const fonts = FONTS.map((font) => font.id).filter((font) => wanted.includes(font));
  if (fonts.length !== wanted.length) refuse("a font isn't valid.");

  const slots = list(design.colors);
  if (slots.length > LIM.colors) refuse(`up to ${LIM.colors} color choices.`);
  const colors = slots.map((slot) => {
    const s = isRecord(slot) ? slot : {};
    const opts = list(s.opts);
    const role = (s.role ?? 'base') as Role;
    if (
      opts.length < 1 ||
      opts.length > LIM.palette ||
      new Set(opts).size !== opts.length ||
      !opts.every((opt) => whole(opt, 0, colours - 1)) ||
      !ROLES.includes(role)
    )
      refuse("a color choice isn't valid.");
    return {
      label: cleanStr(s.label, LIM.label) || 'Color',
      role,
      opts: (opts as number[]).toSorted((a, b) => a - b),
    };
  });

  const choices = list(design.selects);
  if (choices.length > LIM.selects) refuse(`up to ${LIM.selects} option lists.`);
  const selects = choices.map((choice) => {
    const c = isRecord(choice) ? choice : {};
    const opts = labels(c.opts);
    if (opts.length < 2 || opts.length > LIM.selOpts || opts.includes(''))
      refuse(`an option list needs 2 to ${LIM.selOpts} named choices.`);
    return { label: cleanStr(c.label, LIM.label) || 'Option', opts };
  });

  const sizes = labels(design.sizes);
  if (sizes.length === 1 || sizes.length > LIM.sizes || sizes.includes(''))
    refuse(`sizes need 2 to ${LIM.sizes} named choices (or none).`);

  const boxes = list(design.texts);
  if (boxes.length > LIM.texts) refuse(`up to ${LIM.texts} text boxes.`);
  const texts = boxes.map((box) => {
    const b = isRecord(box) ? box : {};
    if (!whole(b.max, 1, LIM.textMax)) return refuse(`a text box can allow 1 to ${LIM.textMax} characters.`);
    return { label: cleanStr(b.label, LIM.label) || 'Text', max: b.max, req: b.req !== false };
  });
  if (texts.reduce((sum, box) => sum + box.max, 0) > LIM.textTotal)
    refuse(`text boxes can allow ${LIM.textTotal} characters in all.`);

  const checks = labels(design.checks);
  if (checks.length > LIM.checks || checks.includes('')) refuse(`up to ${LIM.checks} on/off choices.`);

  return { shape, name, fonts, colors, selects, sizes, texts, checks };
}

/**
 * Encodes an offer as the text behind "#o=" in the buyer link. Throws an error whose message can be shown to the
 * seller.
 */
export function packOffer(input: unknown): string {
  const offer = checkOffer(input);
  const out: number[] = [];
  const text = (value: string) => {
    const bytes = toUtf8(value);
    if (bytes.length > 255) throw new PlainError('A name in the offer is too long.');
    out.push(bytes.length, ...bytes);
  };
  const texts = (values: string[]) => {
    out.push(values.length);
    values.forEach(text);
  };
  const hex = (digits: string) => out.push(...digits.match(/../g)!.map((pair) => parseInt(pair, 16)));

  out.push(VERSION);
  hex(offer.id);
  text(offer.title);
  out.push(offer.palette.length);
  for (const colour of offer.palette) {
    hex(colour.hex.slice(1));
    text(colour.name);
  }
  out.push(offer.designs.length);
  for (const design of offer.designs) {
    out.push(SHAPES.indexOf(design.shape));
    text(design.name);
    out.push(FONTS.reduce((mask, font, bit) => mask | (design.fonts.includes(font.id) ? 1 << bit : 0), 0));
    out.push(design.colors.length);
    for (const slot of design.colors) {
      text(slot.label);
      const mask = slot.opts.reduce((bits, opt) => bits | (1 << opt), 0);
      out.push(ROLES.indexOf(slot.role), mask >> 8, mask & 255);
    }
    out.push(design.selects.length);
    for (const select of design.selects) {
      text(select.label);
      texts(select.opts);
    }
    texts(design.sizes);
    out.push(design.texts.length);
    for (const box of design.texts) {
      text(box.label);
      out.push(box.max, box.req ? 1 : 0);
    }
    texts(design.checks);
  }
  const crc = crc16(out, out.length);
  out.push(crc >> 8, crc & 255);
  if (out.length > LIM.bytes)
    throw new PlainError('This offer is too big for one link. Use fewer designs or shorter names.');
  return b64enc(out);
}

export type Unpacked = { ok: true; offer: PageOffer } | { ok: false; code: LinkError; error: string };

export function unpackOffer(text: unknown): Unpacked {
  const fail = (code: LinkError): Unpacked => ({ ok: false, code, error: ERR[code] });
  if (typeof text !== 'string' || !text) return fail('link_missing');
  if (text.length > LIM.fragment) return fail('link_big');
  const bytes = b64dec(text);
  if (!bytes || bytes.length < 12) return fail('link_bad');
  if (bytes[0] !== VERSION) return fail(bytes[0] >= 2 && bytes[0] <= 31 ? 'link_version' : 'link_bad');
  const end = bytes.length - 2;
  if (crc16(bytes, end) !== ((bytes[end] << 8) | bytes[end + 1])) return fail('link_bad');
  try {
    return { ok: true, offer: checkOffer(readOffer(bytes.slice(1, end))) };
  } catch {
    return fail('link_bad');
  }
}

/** Decodes the fields of an offer. Throws if the bytes are cut off or out of range. */
function readOffer(bytes: number[]): object {
  let at = 0;
  const byte = (max = 255) => {
    if (at >= bytes.length || bytes[at] > max) throw new Error('cut off or out of range');
    return bytes[at++];
  };
  const many = <T>(max: number, read: () => T): T[] => Array.from({ length: byte(max) }, read);
  const hex = (count: number) =>
    Array.from({ length: count }, () => byte().toString(16).padStart(2, '0')).join('');
  const text = (max: number) => {
    const length = byte();
    if (at + length > bytes.length) throw new Error('cut off');
    const value = fromUtf8(bytes.slice(at, (at += length)));
    if (value === null) throw new Error('not a text');
    return cleanStr(value, max);
  };
  const bits = (mask: number, count: number) =>
    Array.from({ length: count }, (_, bit) => bit).filter((bit) => mask & (1 << bit));

  const offer = {
    id: hex(6),
    title: text(LIM.title),
    palette: many(LIM.palette, () => ({ hex: `#${hex(3)}`, name: text(LIM.colorName) })),
    designs: many(LIM.designs, () => ({
      shape: SHAPES[byte(SHAPES.length - 1)],
      name: text(LIM.name),
      fonts: bits(byte(), FONTS.length).map((bit) => FONTS[bit].id),
      colors: many(LIM.colors, () => ({
        label: text(LIM.label),
        role: ROLES[byte(ROLES.length - 1)],
        opts: bits((byte() << 8) | byte(), LIM.palette),
      })),
      selects: many(LIM.selects, () => ({
        label: text(LIM.label),
        opts: many(LIM.selOpts, () => text(LIM.opt)),
      })),
      sizes: many(LIM.sizes, () => text(LIM.opt)),
      texts: many(LIM.texts, () => ({ label: text(LIM.label), max: byte(), req: byte(1) === 1 })),
      checks: many(LIM.checks, () => text(LIM.opt)),
    })),
  };
  if (at !== bytes.length) throw new Error('something is left over');
  return offer;
}

/** Finds the encoded offer in a link. The part behind the "#" is enough. */
export function fromHash(link: unknown): string {
  const text = (link == null ? '' : String(link)).slice(0, 8200);
  const fragment = text.slice(text.indexOf('#') + 1);
  return /(?:^|&)o=([A-Za-z0-9_-]*)/.exec(fragment)?.[1] ?? '';
}

/** `words`: for each design, the seller's own texts, which buyers can't change. The preview shows them. */
export function linkFor(offer: unknown, buyerPage = BUYER_PAGE, words: readonly string[] = []): string {
  const shown = words.some(Boolean) ? `&w=${b64enc(toUtf8(words.join('\n')))}` : '';
  return `${buyerPage}#o=${packOffer(offer)}${shown}`;
}

/**
 * Reads the seller's own texts from a link, one for each design. They are only for the preview, and aren't part of the
 * encoded offer because its format can't change.
 */
export function wordsIn(link: unknown): string[] {
  const [, packed] = /&w=([\w-]{1,4000})/.exec(String(link ?? '').slice(0, 16_000)) ?? [];
  const text = fromUtf8(b64dec(packed) ?? []) ?? '';
  return text.split('\n').map((words) => cleanStr(words, LONGEST_WORDS));
}

declare const crypto: { getRandomValues(bytes: Uint8Array): Uint8Array };

export function newOfferId(bytes?: ArrayLike<number>): string {
  const six = bytes ?? crypto.getRandomValues(new Uint8Array(6));
  return Array.from({ length: 6 }, (_, i) => (six[i] & 255).toString(16).padStart(2, '0')).join('');
}
