import { codesIn, decodeCode, type Decoded } from '../core/buyer_code.js';
import type { PageOffer } from '../core/offer_link.js';

const MOST_TEXT = 400_000;
/** A code is tried with this many of the pieces that follow it. */
const MOST_PIECES = 6;
const MOST_BROKEN = 1000;

export interface Pasted {
  /** As it was found. */
  found: string;
  read: Decoded;
  /** How often it stands there: two buyers may want the very same piece. */
  times: number;
}

/**
 * The codes in whatever the seller pasted. Mail programs break and quote long lines, phones put in long dashes, spaces
 * and capitals; a code mended that way counts only when its own check fits.
 */
export function readPasted(
  pasted: string,
  offers: readonly PageOffer[],
  most: number,
): { codes: Pasted[]; truncated: boolean } {
  const text = pasted
    .slice(0, MOST_TEXT)
    .replace(/[\u2010-\u2015\u2212]/g, '-')
    .replace(/[\u00ad\u200b-\u200f\u2060\ufeff]|=\r?\n/g, '');
  const codes = new Map<string, Pasted>();
  const spelled = new Map<string, Pasted>();
  for (const code of codesIn(joinBroken(text, offers))) {
    let known = spelled.get(code);
    if (!known) {
      if (spelled.size === most) return { codes: [...codes.values()], truncated: true };
      const read = readAnyCase(code, offers);
      const key = read.ok ? read.code : code;
      known = codes.get(key) ?? { found: code, read, times: 0 };
      codes.set(key, known);
      spelled.set(code, known);
    }
    known.times++;
  }
  return { codes: [...codes.values()], truncated: false };
}

function readAnyCase(code: string, offers: readonly PageOffer[]): Decoded {
  const typed = decodeCode(code, offers);
  if (typed.ok || typed.code !== 'bad_crc') return typed;
  const words = code.toLowerCase().replace(/\.[0-9a-f]{2}/g, (byte) => byte.toUpperCase());
  const likely = [
    words.replace(/(?<=[-_])[a-z]/g, (letter) => letter.toUpperCase()),
    words,
    code.toUpperCase(),
  ];
  return likely.map((one) => decodeCode(one, offers)).find(({ ok }) => ok) ?? typed;
}

function joinBroken(text: string, offers: readonly PageOffer[]): string {
  let out = '';
  let at = 0;
  let tries = 0;
  for (const { index } of text.matchAll(/qx ?1\s*-/gi)) {
    if (index < at || tries++ === MOST_BROKEN) continue;
    const joined = joinedAt(text.slice(index, index + 250), offers);
    if (!joined) continue;
    out += `${text.slice(at, index)}${joined.code} `;
    at = index + joined.length;
  }
  return out + text.slice(at);
}

/** The code that begins here, when it reads only together with what follows its first gap. */
function joinedAt(text: string, offers: readonly PageOffer[]): { code: string; length: number } | null {
  // A gap is a space, or a line end with the marks of a quoted reply.
  const pieces = [...text.matchAll(/([\w.-]+)(?:\s+(?:[>|]\s*)*)?/gy)].slice(0, MOST_PIECES);
  for (let n = 1; n <= pieces.length; n++) {
    const some = pieces.slice(0, n).map(([, piece]) => piece);
    // A gap may stand where the buyer's own space was.
    const code = ['', '_'].map((gap) => some.join(gap)).find((one) => readAnyCase(one, offers).ok);
    if (code === undefined) continue;
    const last = pieces[n - 1];
    return n === 1 ? null : { code, length: last.index + last[1].length };
  }
  return null;
}
