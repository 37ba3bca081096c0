/**
 * How values travel to a page that shares no memory with this process: JSON, followed by everything that JSON
 * would make slow, byte arrays and long texts, as it is. The first line tells the lengths.
 *
 *     17 6⏎["x","\u0000s0"]abcdef
 */
const LONG = 20_000;
/** Byte arrays from here on may travel beside the text, as they are. */
const RAW = 100_000;

export interface Base64 {
  from(text: string): Uint8Array;
  to(bytes: Uint8Array): string;
}

/** Large byte arrays go into `raw`, when it is given: whoever decodes needs them in the same order. */
export function encode(value: unknown, base64: Base64, raw?: Uint8Array[]): string {
  return encodeParts(value, base64, raw).join('');
}

/** The same, not yet put together: copying a large office into one text would freeze the page. */
export function encodeParts(value: unknown, base64: Base64, raw?: Uint8Array[]): string[] {
  const parts: string[] = [];
  const json =
    JSON.stringify(value, function (this: Record<string, unknown>, key, made: unknown) {
      // A Buffer has already become a record here: look at what it was.
      const was = this[key];
      if (was instanceof Uint8Array) {
        if (raw && was.length >= RAW) return `\0r${raw.push(was) - 1}`;
        return `\0b${parts.push(base64.to(was)) - 1}`;
      }
      if (typeof made === 'string' && (made.length > LONG || made.startsWith('\0')))
        return `\0s${parts.push(made) - 1}`;
      if (made === undefined && Array.isArray(this)) return '\0u';
      return made;
    }) ?? '"\\u0000u"';
  return [`${[json, ...parts].map((p) => p.length).join(' ')}\n`, json, ...parts];
}

/** Takes a message whole or in the pieces that it came in. */
export function decode(said: string | readonly string[], base64: Base64, raw: Uint8Array[] = []): unknown {
  const take = reader(typeof said === 'string' ? [said] : said);
  let head = '';
  for (let next = take(1); next && next !== '\n'; next = take(1)) head += next;
  const [json, ...parts] = head.split(' ').map((length) => take(Number(length)));
  if (!json.includes('"\\u0000')) return JSON.parse(json);

  const restore = (value: unknown): unknown => {
    if (typeof value === 'string' && value.startsWith('\0')) {
      if (value === '\0u') return undefined;
      const index = Number(value.slice(2));
      if (value[1] === 'r') return raw[index];
      const part = parts[index];
      return value[1] === 'b' ? base64.from(part) : part;
    }
    if (Array.isArray(value)) return value.map(restore);
    if (typeof value === 'object' && value !== null) {
      for (const [key, v] of Object.entries(value)) {
        const now = restore(v);
        if (now !== v) (value as Record<string, unknown>)[key] = now;
      }
    }
    return value;
  };
  return restore(JSON.parse(json));
}

/** Gives the next so many characters; what lies in several pieces is put together only as far as asked for. */
function reader(pieces: readonly string[]): (length: number) => string {
  let [piece, at] = [0, 0];
  return (length) => {
    let text = '';
    while (text.length < length && piece < pieces.length) {
      const found = pieces[piece].slice(at, at + length - text.length);
      text += found;
      at += found.length;
      if (at === pieces[piece].length) [piece, at] = [piece + 1, 0];
    }
    return text;
  };
}

/** In front of a piece that others follow. */
export const MORE = '+';
/** In front of the last one: a piece may begin with any character, also with a plus. */
const LAST = '.';
/** In front of a whole message that came while the pieces of another are on their way. */
export const ALONE = '!';

/** What the page says travels in small pieces: Chromium takes three times as long for larger ones. */
export const SAID = 1 << 16;

/** Long texts travel in pieces, so that both sides work on meanwhile. */
export function* inPieces(parts: readonly string[], length: number): Generator<string> {
  let text = '';
  for (const part of parts) {
    text += part;
    let at = 0;
    while (text.length - at > length) {
      let end = at + length;
      // Half of a character on its own would not arrive.
      if (/[\uD800-\uDBFF]/.test(text[end - 1])) end--;
      yield MORE + text.slice(at, end);
      at = end;
    }
    text = text.slice(at);
  }
  yield LAST + text;
}

/** The message that this piece is all of, marked to stand between the pieces of another; else nothing. */
export const alone = (piece: string): string | undefined =>
  piece.startsWith(LAST) ? ALONE + piece.slice(1) : undefined;
