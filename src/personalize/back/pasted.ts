import { unesc } from '../../base/core/esc.js';
import { plainDashes, plainSigns } from '../../base/core/plain_letters.js';
import { UNSEEN } from '../../base/core/unseen.js';
import { codesIn, decodeCode, pickedColors, type Decoded } from '../core/buyer_code.js';
import type { PageOffer } from '../core/offer_link.js';
import type { StandingCode } from '../core/order_row.js';
import { CODE_ERR, type CodeError } from '../core/tables.js';
import { b32norm, hash20, isB32 } from '../core/text.js';

const MOST_TEXT = 400_000;
/** A code is tried with this many of the pieces that follow it. */
const MOST_PIECES = 12;
const MOST_BROKEN = 1000;

interface Read {
  read: Decoded;
  /** Its text was guessed until the check fitted, so somebody has to compare it. */
  mended?: boolean;
}
interface Found extends Read {
  /** As it was found. */
  found: string;
}
export interface Pasted extends Found {
  /** How often it is asked for: two buyers may want the very same piece, or one wants "2x" of it. */
  times: number;
  /** It may replace the one before it. */
  instead: boolean;
}

/** Two texts that read alike are the same code. */
export const keyOf = ({ read, found }: Found): string => (read.ok ? read.code : found);

/**
 * The codes in whatever the seller pasted. Mail programs break and quote long lines, phones put in long dashes, spaces
 * and capitals; a code mended that way counts only when its own check fits. One that can't be mended is told too: its
 * buyer is waiting.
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
    // Two were pasted without a space, unless it is whole: a name may be "QX1" too.
    const alone = whole?.read.ok ? here : here.slice(0, 3) + here.slice(3).replace(/qx1-\w{4}-.*/is, '');
    const typed = alone === here ? whole : asTyped(alone, offers, hashes);
    const one: Found | null =
      (typed?.read.ok && typed) ||
      (tries++ < MOST_BROKEN && mend(alone, offers, hashes)) ||
      typed ||
      damaged(alone, hashes);
    if (!one) continue;
    const end = index + one.found.length;
    const before = timesBefore(text.slice(Math.max(at, index - 60), index));
    const [behind, times] = before ? ['', before] : timesBehind(text.slice(end, end + 16));
    const instead = at > 0 && !isListed(text.slice(at, index), one.found);
    // "x2" between two codes is said of the first one.
    at = end + behind.length;
    const key = keyOf(one);
    const known = codes.get(key);
    if (known) known.times += times;
    else if (codes.size === most) return { codes: [...codes.values()], truncated: true };
    else codes.set(key, { ...one, times, instead });
  }
  return { codes: [...codes.values()], truncated: false };
}

/** The code that begins here as it stands, or without a word that was typed right behind it. */
function asTyped(here: string, offers: readonly PageOffer[], hashes: ReadonlySet<string>): Found | null {
  const [run] = codesIn(here);
  if (run === undefined || !here.startsWith(run)) return null;
  const read = decodeCode(run, offers);
  if (read.ok) return { found: run, read };
  // The check at its end has two letters. Words behind it may hang on by a dash, but a number there may be a count.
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
 * The codes in one of an order's texts, as they are kept with the order: reading one again says the same about it. So one
 * whose text was guessed, or that can't be mended, stays as it was found.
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
      // Where only the letters' color is picked, the listing may ask for that of the piece.
      colors: pickedColors(read.offer, read.choice).flatMap(
        (color, _i, [first]) => (first && color?.name) || [],
      ),
      palette: read.offer.palette.map(({ name }) => name),
    }),
  }));
}

/** The codes in all of an order's texts, each once. */
export function codesOf(texts: readonly string[], offers: readonly PageOffer[], most: number): string[] {
  const found = texts.flatMap((text) => standingIn(text, offers, most)).map(({ code }) => code);
  return [...new Set(found)].slice(0, most);
}

/** Between two codes of one list stands "and" at most, or the next one's name. */
function isListed(between: string, next: string): boolean {
  const words = between.match(/[\p{L}\p{M}]+|[^\p{L}\p{M} \d,;:.&+()#/|-]/gu) ?? [];
  return words.every(
    (word) =>
      /^(?:and|und|et|y|e|en|og|och|plus|x|pcs|pieces)$/i.test(word) || next.split(/[-_]/).includes(word),
  );
}

/** "2x" in front of a code, with a name between them perhaps, or "x2" or "2 pcs" right there; 0 where nothing is said. */
function timesBefore(text: string): number {
  const near = plainSigns(text);
  const [, first] =
    /(?<![\w.,#])(\d{1,3}) ?[x×](?![\w×])(?! ?\d)[\p{L}\p{M} :'")-]{0,40}$/iu.exec(near) ?? [];
  // Behind a word they are part of it: "alex99", "BMW X5", "KC-X2", "Key ring 5 pcs", "60 mm x20".
  const [, second, pieces] =
    /(?<![\p{L}\w"][ /-]?)(?:[x×](\d{1,3})|(\d{1,3}) ?(?:pcs|pieces))[ :'"(-]{1,3}$/iu.exec(near) ?? [];
  return Number(first ?? second ?? pieces ?? 0);
}

/** The same right behind it, and what it is said with. */
function timesBehind(text: string): [string, number] {
  const [said, first, second] =
    /^["']?[ -]{0,3}\(?(?:[x×] ?(\d{1,3})|(\d{1,3}) ?(?:pcs|pieces))(?!\w|[.,]\d)/i.exec(plainSigns(text)) ??
    [];
  return said ? [said, Number(first ?? second) || 1] : ['', 1];
}

/** The code that begins here, when it reads once its gaps and capitals are put right. */
function mend(here: string, offers: readonly PageOffer[], hashes: ReadonlySet<string>): Found | null {
  const [start] = /^qx ?[1il|]/i.exec(here) ?? [];
  if (start === undefined) return null;
  // A gap is a space, or a line end with the marks of a quoted reply.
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
    // A gap may stand where the buyer's own space was.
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

/** Dashes that became spaces: which of the gaps were the buyer's own, only the check can tell. */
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

/** Phones put whole codes into one case. In a mixed one each letter counts: another guess would be another name. */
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

/** What was meant as a code, as far as one can tell: it names a saved offer, or has the dashes of a code. */
function damaged(here: string, hashes: ReadonlySet<string>): Found | null {
  const [, hash = ''] = /^qx ?[\dil|][\s_.-]*(\w+)/i.exec(here) ?? [];
  const known = hashes.has(b32norm(hash));
  if (!known && !/^qx ?\d\s*-\s*\w+\s*-\s*\w/i.test(here)) return null;
  const code: CodeError = known || !isB32(b32norm(hash), 4) ? 'bad_crc' : 'unknown_offer';
  const found = here.split('\n')[0].slice(0, 60).trim();
  return { found, read: { ok: false, code, error: CODE_ERR[code] } };
}
