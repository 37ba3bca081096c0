import { FONTS as ALL_FONTS } from '../../base/core/fonts.js';
import { sysText } from '../../base/core/system_words.js';

/**
 * These tables define the formats of the buyer link and the buyer code. Only append to them, and never move or remove
 * an entry: links and codes that are already in use contain indexes into these tables.
 */

export const VERSION = 1;

/**
 * The fonts that buyers may choose. A link has one bit for each of them in a single byte, so a ninth font needs a new
 * VERSION.
 */
export const FONTS = ALL_FONTS.slice(0, 8);

export const SHAPES = Object.freeze([
  'card',
  'bubble',
  'tag',
  'sign',
  'topper',
  'plate',
  'ornament',
  'mug',
  'coaster',
  'charm',
] as const);
export type Shape = (typeof SHAPES)[number];

export const ROLES = Object.freeze(['base', 'text', 'accent'] as const);
export type Role = (typeof ROLES)[number];

/** Lengths count characters (code points), not UTF-16 units. */
export const LIM = Object.freeze({
  designs: 16,
  palette: 16,
  colors: 3,
  selects: 3,
  selOpts: 8,
  sizes: 4,
  texts: 2,
  textMax: 40,
  textTotal: 60,
  checks: 4,
  title: 60,
  name: 40,
  label: 30,
  opt: 30,
  colorName: 20,
  code: 100,
  fragment: 8000,
  bytes: 6000,
});

export const ERR = Object.freeze({
  link_missing:
    'This link is missing its personalization details. Copy the whole link from the Etsy listing again.',
  link_bad: 'This link is broken or cut off. Copy the whole link from the Etsy listing again.',
  link_big: 'This link is too long to be a personalization link.',
  link_version: 'This link was made by a newer version. Ask the shop for a new link.',
});
export type LinkError = keyof typeof ERR;

export const CODE_ERR = Object.freeze({
  format: "This isn't a personalization code.",
  too_long: 'This code is too long to be a personalization code.',
  unknown_offer: sysText`This code is for a personalized offer that isn't saved on this PC. Make the file on the computer where you made the offer.`,
  bad_crc: 'This code has a typo or was cut off.',
  range: "This code asks for a choice that isn't in the offer.",
  text_count: 'This code has the wrong number of text parts.',
  text_bad: "The text in this code can't be read.",
  text_chars: "The text has characters that can't be printed.",
  text_long: 'The text is longer than the offer allows.',
  text_missing: 'A text box that must be filled in is empty.',
  code_long: "That's too many special characters for one code. Use fewer symbols or accents.",
});
export type CodeError = keyof typeof CODE_ERR;

export const NEWER_CODE = 'This code was made by a newer version. Update Pelmora.';
