import { unesc } from '../../base/core/esc.js';
import { plainDashes, plainSigns } from '../../base/core/plain_letters.js';
import { UNSEEN } from '../../base/core/unseen.js';
import { codesIn, decodeCode, pickedColors, type Decoded } from '../core/buyer_code.js';
import type { PageOffer } from '../core/offer_link.js';
import type { StandingCode } from '../core/order_row.js';
import { CODE_ERR, type CodeError } from '../core/tables.js';
import { b32norm, hash20, isB32 } from '../core/text.js';

const MOST_TEXT = 400_000;
/** A code that was broken up is joined from at most this many parts. */
const MOST_PIECES = 12;
const MOST_BROKEN = 1000;

interface Read {
  read: Decoded;
  /**
   * The code was damaged, and its text was guessed until the checksum fitted. The seller has to compare the text with
   * the order.
   */
  mended?: boolean;
}
interface Found extends Read {
  /** The code as it stands in the pasted text. */
  found: string;
}
export interface Pasted extends Found {
  /** How many pieces are wanted. Two buyers may have sent the same code, or one buyer has written "2x". */
  times: number;
  /** Whether this code may replace the one before it: "QX1-… oops, QX1-…". */
  instead: boolean;
}

/** Two texts have the same key if they decode to the same code. */
export const keyOf = ({ read, found }: Found): string => (read.ok ? read.code : found);

/**
 * Finds the buyer codes in a pasted text. Email programs break and quote long lines, and phones insert long dashes,
 * spaces and capitals, so damaged codes are repaired. A repaired code is accepted only if its checksum fits. Codes
 * that can't be repaired are returned as well, because a buyer is waiting for each of them.
 */
export function readPasted(
  pasted: string,
  offers: readonly PageOffer[],
  most: number,
): { codes: Pasted[]; truncated: boolean } {
  const text = plainDashes(unesc(pasted.slice(0, MOST_TEXT)))
    .replace(UNSEEN, '')
    .replace(/=\r?\n/g, '');
  const hashes = new Set(offers.map(({ id }) => hash20(id)));
  const codes = new Map<string, Pasted>();
  let at = 0;
  let tries = 0;
  for (const { index } of text.matchAll(/qx ?[\dil|]/gi)) {
    if (index < at) continue;
    const rest = text.slice(index, index + 250);
    const next = rest.search(/\sqx1\s*-/i);
    const here = next < 0 ? rest : rest.slice(0, next);
    const whole = asTyped(here, offers, hashes);
    // Cuts off a second code that was pasted without a space. If the whole text is a valid code, "QX1-" is part of
    // the buyer's text.
    const alone = whole?.read.ok ? here : here.slice(0, 3) + here.slice(3).replace(/qx1-\w{4}-.*/is, '');
    const typed = alone === here ? whole : asTyped(alone, offers, hashes);
    const match: Found | null =
      (typed?.read.ok && typed) ||
      (tries++ < MOST_BROKEN && mend(alone, offers, hashes)) ||
      typed ||
      damaged(alone, hashes);
    if (!match) continue;
    const end = index + match.found.length;
    const before = timesBefore(text.slice(Math.max(at, index - 60), index));
    const [behind, times] = before ? ['', before] : timesBehind(text.slice(end, end + 16));
    const instead = at > 0 && !isListed(text.slice(at, index), match.found);
    // "x2" between two codes belongs to the first one.
    at = end + behind.length;
    const key = keyOf(match);
    const known = codes.get(key);
    if (known) known.times += times;
    else if (codes.size === most) return { codes: [...codes.values()], truncated: true };
    else codes.set(key, { ...match, times, instead });
  }
  return { codes: [...codes.values()], truncated: false };
}

/**
 * Reads the code at the start of the text as it was typed. Words that are attached to its end, as in
 * "QX1-…-CEthanks", are cut off if the code is valid without them.
 */
function asTyped(here: string, offers: readonly PageOffer[], hashes: ReadonlySet<string>): Found | null {
  const [run] = codesIn(here);
  if (run === undefined || !here.startsWith(run)) return null;
  const read = decodeCode(run, offers);
  if (read.ok) return { found: run, read };
  // A code ends with a checksum of two characters. "-thanks" behind it can be cut off, but "-x2" can't, because it
  // may be a quantity.
  for (const { index } of run.matchAll(/(?<=-[a-z\d]{2})(?=[\w.]+$|\D+$)/gi)) {
    const bare = run.slice(0, index);
    const shorter = decodeCode(bare, offers);
    if (shorter.ok) return { found: bare, read: shorter };
  }
  const [version, hash = ''] = run.split('-');
  const isCutOff = read.code === 'format' && version.endsWith('1') && hashes.has(b32norm(hash));
  return { found: run, read: isCutOff ? { ok: false, code: 'bad_crc', error: CODE_ERR.bad_crc } : read };
}

/**
 * Finds the buyer codes in one text of an order, as they are saved with the order. A code that was guessed or can't
 * be repaired is saved as it was found, so that it gives the same result when it's read again.
 */
export function standingIn(text: string, offers: readonly PageOffer[], most: number): StandingCode[] {
  if (!/qx/i.test(text)) return [];
  return readPasted(text, offers, most).codes.map(({ found, read, mended, times, instead }) => ({
    code: read.ok && !mended ? read.code : found,
    times,
    instead,
    asks: read.ok ? read.code : null,
    design: read.ok ? read.design.name : '',
    ...(read.ok && {
      size: read.design.sizes[read.choice.size],
      // The first color is compared with the color in the listing. If the offer has a single color for the piece itself,
      // the color of its text must not take the first place.
      colors: pickedColors(read.offer, read.choice).flatMap(
        (color, _i, [first]) => (first && color?.name) || [],
      ),
      palette: read.offer.palette.map(({ name }) => name),
    }),
  }));
}

/** Finds the buyer codes in all texts of an order, without duplicates. */
export function codesOf(texts: readonly string[], offers: readonly PageOffer[], most: number): string[] {
  const found = texts.flatMap((text) => standingIn(text, offers, most)).map(({ code }) => code);
  return [...new Set(found)].slice(0, most);
}

/**
 * Whether two codes belong to one list. Then the text between them has no words except "and" or the next code's name,
 * as in "QX1-…-Ava-CE and Ben: QX1-…-Ben-V5".
 */
function isListed(between: string, next: string): boolean {
  const words = between.match(/[\p{L}\p{M}]+|[^\p{L}\p{M} \d,;:.&+()#/|-]/gu) ?? [];
  return words.every(
    (word) =>
      /^(?:and|und|et|y|e|en|og|och|plus|x|pcs|pieces)$/i.test(word) || next.split(/[-_]/).includes(word),
  );
}

/** The quantity in front of a code, as in "2x Ava: QX1-…" or "2 pcs QX1-…", or 0 if there is none. */
function timesBefore(text: string): number {
  const near = plainSigns(text);
  const [, first] =
    /(?<![\w.,#])(\d{1,3}) ?[x×](?![\w×])(?! ?\d)[\p{L}\p{M} :'")-]{0,40}$/iu.exec(near) ?? [];
  // Directly behind a word, a number is part of it: "60 mm x20", "alex99", "BMW X5", "KC-X2", "Key ring 5 pcs".
  const [, second, pieces] =
    /(?<![\p{L}\w"][ /-]?)(?:[x×](\d{1,3})|(\d{1,3}) ?(?:pcs|pieces))[ :'"(-]{1,3}$/iu.exec(near) ?? [];
  return Number(first ?? second ?? pieces ?? 0);
}

/** The quantity directly behind a code, as in "QX1-… (x2)", with the text that states it. */
function timesBehind(text: string): [string, number] {
  const [said, first, second] =
    /^["']?[ -]{0,3}\(?(?:[x×] ?(\d{1,3})|(\d{1,3}) ?(?:pcs|pieces))(?!\w|[.,]\d|\s*(?:[cm]ms?\b|inch|centimet|millimet))/i.exec(
      plainSigns(text),
    ) ?? [];
  return said ? [said, Number(first ?? second) || 1] : ['', 1];
}

/**
 * Tries to repair the code at the start of the text by correcting its gaps and capitals. Returns null if that doesn't
 * give a valid code.
 */
function mend(here: string, offers: readonly PageOffer[], hashes: ReadonlySet<string>): Found | null {
  const [start] = /^qx ?[1il|]/i.exec(here) ?? [];
  if (start === undefined) return null;
  // A gap is a space or a line break, which is followed by ">" in a quoted reply.
  const pieces = [...here.slice(start.length).matchAll(/([\w.-]+)(?:\s+(?:[>|]\s*)*)?|^\s+/gy)].slice(
    0,
    MOST_PIECES,
  );
  const upTo = (n: number) => {
    const { index, 1: piece = '' } = pieces[n - 1];
    return { some: pieces.slice(0, n).map(([, one = '']) => one), end: start.length + index + piece.length };
  };
  for (let n = 1; n <= pieces.length; n++) {
    const { some, end } = upTo(n);
    // The gap may be a space in the buyer's text, which a code stores as "_".
    for (const gap of ['', '_']) {
      const one = readAnyCase(`QX1${some.join(gap).replace(/_?-_?/g, '-')}`, offers);
      if (one.read.ok) return { ...one, found: here.slice(0, end) };
    }
  }
  for (let n = 1; n <= pieces.length; n++) {
    const { some, end } = upTo(n);
    const read = withDashes(some, offers, hashes);
    if (read) return { read, mended: true, found: here.slice(0, end) };
  }
  return null;
}

/**
 * Repairs a code whose dashes have become spaces. Spaces in the buyer's text look the same, so this tries where the
 * first text may end until the checksum fits.
 */
function withDashes(
  pieces: readonly string[],
  offers: readonly PageOffer[],
  hashes: ReadonlySet<string>,
): Decoded | null {
  const [hash = '', choice, ...rest] = pieces.join('-').split('-').filter(Boolean);
  const check = rest.pop();
  if (!check || !isB32(b32norm(check), 2) || !hashes.has(b32norm(hash))) return null;
  for (let i = 0; i < Math.max(1, rest.length); i++) {
    const texts = [rest.slice(0, i), rest.slice(i)].filter(({ length }) => length > 0);
    const code = ['QX1', hash, choice, ...texts.map((words) => words.join('_')), check].join('-');
    const read = decodeCode(code, offers);
    if (read.ok) return read;
  }
  return null;
}

/**
 * Reads a code that a phone may have changed to capitals or lower case, by guessing which letters were capitals. A
 * code with mixed case is read only as it is, because a guess could give another name.
 */
function readAnyCase(code: string, offers: readonly PageOffer[]): Read {
  const typed = decodeCode(code, offers);
  const small = code.toLowerCase();
  const body = code.slice(3);
  const oneCase = body === body.toUpperCase() || body === body.toLowerCase();
  if (typed.ok || typed.code !== 'bad_crc' || !oneCase) return { read: typed };
  const words = small.replace(/\.[0-9a-f]{2}/g, (byte) => byte.toUpperCase());
  const likely = [
    words.replace(/(?<=[-_])[a-z]/g, (letter) => letter.toUpperCase()),
    words,
    code.toUpperCase(),
  ];
  const read = likely.map((one) => decodeCode(one, offers)).find(({ ok }) => ok);
  return read ? { read, mended: true } : { read: typed };
}

/**
 * Recognizes a text that is probably a code, but can't be read: it names a saved offer, or has the dashes of a code.
 */
function damaged(here: string, hashes: ReadonlySet<string>): Found | null {
  const [, hash = ''] = /^qx ?[\dil|][\s_.-]*(\w+)/i.exec(here) ?? [];
  const known = hashes.has(b32norm(hash));
  if (!known && !/^qx ?\d\s*-\s*\w+\s*-\s*\w/i.test(here)) return null;
  const code: CodeError = known || !isB32(b32norm(hash), 4) ? 'bad_crc' : 'unknown_offer';
  const found = here.split('\n')[0].slice(0, 60).trim();
  return { found, read: { ok: false, code, error: CODE_ERR[code] } };
}
