import { toUtf8 } from '../../base/core/bytes.js';
import { plainSigns } from '../../base/core/plain_letters.js';
import { UNSEEN } from '../../base/core/unseen.js';

/** Cleans texts from sellers, links and buyers, and encodes them for links and codes. Nothing here throws. */

declare const TextDecoder: new (
  label: string,
  options: { fatal: boolean; ignoreBOM: boolean },
) => { decode(bytes: Uint8Array): string };

const B32 = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const B64 = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** The characters that all eight fonts have, besides printable ASCII and Latin-1. */
const EXTRA = new Set([0x131, 0x141, 0x142, 0x152, 0x153, 0x160, 0x161, 0x178, 0x17d, 0x17e]);

const SPACES = /[\t\n\v\f\r \u00a0\u1680\u2000-\u200a\u2028\u2029\u202f\u205f\u3000\ufeff]+/g;

/** Returns null for invalid UTF-8: overlong forms, surrogates and cut-off sequences. */
export function fromUtf8(bytes: ArrayLike<number>): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(Uint8Array.from(bytes));
  } catch {
    return null;
  }
}

function asText(value: unknown, units: number): string {
  try {
    return String(value ?? '')
      .slice(0, units)
      .normalize('NFC');
  } catch {
    return ''; // `String()` throws for some objects.
  }
}

/** A seller's or a link's text, cleaned and cut to `max` characters. */
export function cleanStr(value: unknown, max: number): string {
  const text = asText(value, 4000)
    .replace(UNSEEN, ' ')
    .replace(/[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g, '')
    .replace(SPACES, ' ')
    .trim();
  return [...text].slice(0, Math.max(0, max)).join('').trim();
}

/**
 * Cleans a buyer's text. Curly quotes and long dashes, which phones type, are replaced by plain ones. These look
 * alike in print and make the code shorter.
 */
export function normText(value: unknown): string {
  return (
    plainSigns(asText(value, 2000))
      .replaceAll('\u2026', '...')
      // Phones add invisible characters when somebody copies a phone number.
      .replace(UNSEEN, (sign) => (sign.trim() ? '' : ' '))
      .replace(SPACES, ' ')
      .trim()
  );
}

export function charOk(codePoint: number): boolean {
  return (
    (codePoint >= 0x20 && codePoint <= 0x7e) ||
    (codePoint >= 0xa1 && codePoint <= 0xff && codePoint !== 0xad) ||
    EXTRA.has(codePoint)
  );
}

/** Returns the characters that the fonts can't print, without duplicates. */
export function badChars(text: string): string[] {
  return [...new Set(text)].filter((char) => !charOk(char.codePointAt(0)!));
}

const hex2 = (byte: number) => byte.toString(16).toUpperCase().padStart(2, '0');

/**
 * Encodes a text as one part of a buyer code, with only letters, digits, "_" and ".": "Zoë & Co" becomes
 * "Zo.C3.AB_.26_Co".
 */
export function escText(text: string): string {
  if (!text) return '.';
  return [...toUtf8(text)]
    .map((byte) => {
      const char = String.fromCharCode(byte);
      return /[A-Za-z0-9]/.test(char) ? char : char === ' ' ? '_' : `.${hex2(byte)}`;
    })
    .join('');
}

export function unescText(part: unknown): string | null {
  if (part === '.') return '';
  if (typeof part !== 'string' || part.length > 100 || !/^(?:[A-Za-z0-9_]|\.[0-9A-Fa-f]{2})+$/.test(part))
    return null;
  const pieces = part.match(/\.[0-9A-Fa-f]{2}|[^.]/g) ?? [];
  return fromUtf8(
    pieces.map((piece) =>
      piece[0] === '.' ? parseInt(piece.slice(1), 16) : piece === '_' ? 0x20 : piece.charCodeAt(0),
    ),
  );
}

export function b64enc(bytes: ArrayLike<number>): string {
  let out = '';
  for (let i = 0; i < bytes.length; i += 3) {
    const group = (bytes[i] << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
    const chars = Math.min(bytes.length - i, 3) + 1;
    for (let k = 0; k < chars; k++) out += B64[(group >> (18 - 6 * k)) & 63];
  }
  return out;
}

export function b64dec(text: unknown): number[] | null {
  if (typeof text !== 'string' || text.length % 4 === 1 || !/^[A-Za-z0-9_-]*$/.test(text)) return null;
  const out: number[] = [];
  let bits = 0;
  let held = 0;
  for (const char of text) {
    bits = (bits << 6) | B64.indexOf(char);
    held += 6;
    if (held >= 8) {
      held -= 8;
      out.push((bits >> held) & 255);
      bits &= (1 << held) - 1;
    }
  }
  return out;
}

/** 32-bit FNV-1a over the text's UTF-8 bytes. */
export function fnv1a(text: string): number {
  let hash = 0x811c9dc5;
  for (const byte of toUtf8(text)) hash = Math.imul(hash ^ byte, 0x01000193);
  return hash >>> 0;
}

/** The four characters that identify an offer in a buyer code. */
export function hash20(offerId: string): string {
  return toB32(fnv1a(`plm-offer:${offerId}`) >>> 12, 4);
}

/** CRC-10/ATM as two characters. */
export function crc10(text: string): string {
  let crc = 0;
  for (const byte of toUtf8(text)) {
    crc ^= byte << 2;
    for (let k = 0; k < 8; k++) crc = ((crc << 1) ^ (crc & 0x200 ? 0x233 : 0)) & 0x3ff;
  }
  return toB32(crc, 2);
}

/** CRC-16/CCITT-FALSE over the first n bytes. */
export function crc16(bytes: ArrayLike<number>, n: number): number {
  let crc = 0xffff;
  for (let i = 0; i < n; i++) {
    crc ^= bytes[i] << 8;
    for (let k = 0; k < 8; k++) crc = ((crc << 1) ^ (crc & 0x8000 ? 0x1021 : 0)) & 0xffff;
  }
  return crc;
}

function toB32(value: number, chars: number): string {
  return Array.from({ length: chars }, (_, i) => B32[(value >>> (5 * (chars - 1 - i))) & 31]).join('');
}

/** The number of bits that can store one of n choices. */
export function nbits(n: number): number {
  return n <= 1 ? 0 : 32 - Math.clz32(n - 1);
}

export function bitsTo32(bits: string): string {
  const full = (bits || '0').padEnd(Math.ceil((bits.length || 1) / 5) * 5, '0');
  return full.replace(/.{5}/g, (five) => B32[parseInt(five, 2)]);
}

/** The bits of a base32 text. Check the text with `isB32` first. */
export function bitsOf32(text: string): string {
  return [...text].map((char) => B32.indexOf(char).toString(2).padStart(5, '0')).join('');
}

/** Corrects letters that people confuse with digits: O becomes 0, and I and L become 1. */
export function b32norm(text: string): string {
  return text.toUpperCase().replaceAll('O', '0').replace(/[IL]/g, '1');
}

export function isB32(text: string, min: number, max = min): boolean {
  return text.length >= min && text.length <= max && [...text].every((char) => B32.includes(char));
}

/** WCAG contrast of two "#rrggbb" colours, 1 to 21. */
export function contrast(a: string, b: string): number {
  const [dark, light] = [luminance(a), luminance(b)].sort((x, y) => x - y);
  return (light + 0.05) / (dark + 0.05);
}

function luminance(hex: string): number {
  const [r, g, b] = [1, 3, 5].map((at) => {
    const c = parseInt(hex.slice(at, at + 2), 16) / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}
