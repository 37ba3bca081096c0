/**
 * How values are sent to a page that shares no memory with this process: as JSON, followed by whatever would make JSON
 * slow, which is byte arrays and long texts. The first line has the lengths of these parts.
 *
 *     17 6⏎["x","\u0000s0"]abcdef
 */
const LONG = 20_000;
/** Byte arrays of at least this length may be sent separately, without Base64. */
const RAW = 100_000;

export interface Base64 {
  from(text: string): Uint8Array;
  to(bytes: Uint8Array): string;
}

/**
 * Encodes a value as one text. If `raw` is given, large byte arrays are put there instead, and decode() needs them in
 * the same order.
 */
export function encode(value: unknown, base64: Base64, raw?: Uint8Array[]): string {
  return encodeParts(value, base64, raw).join('');
}

/** Like `encode`, but without joining the parts: copying a large office into one text would freeze the page. */
export function encodeParts(value: unknown, base64: Base64, raw?: Uint8Array[]): string[] {
  const parts: string[] = [];
  const json =
    JSON.stringify(value, function (this: Record<string, unknown>, key, converted: unknown) {
      // JSON.stringify has already turned a Buffer into a plain object, so look at the original.
      const original = this[key];
      if (original instanceof Uint8Array) {
        if (raw && original.length >= RAW) return `\0r${raw.push(original) - 1}`;
        return `\0b${parts.push(base64.to(original)) - 1}`;
      }
      if (typeof converted === 'string' && (converted.length > LONG || converted.startsWith('\0')))
        return `\0s${parts.push(converted) - 1}`;
      if (converted === undefined && Array.isArray(this)) return '\0u';
      return converted;
    }) ?? '"\\u0000u"';
  return [`${[json, ...parts].map((p) => p.length).join(' ')}\n`, json, ...parts];
}

/** Decodes a message, given as one text or in the pieces in which it arrived. */
export function decode(message: string | readonly string[], base64: Base64, raw: Uint8Array[] = []): unknown {
  const take = reader(typeof message === 'string' ? [message] : message);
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

/** Returns a function that reads the next `length` characters. It joins pieces only as far as needed. */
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

/** Prefix of a piece that isn't the last one. */
export const MORE = '+';
/** Prefix of the last piece. It is always there, because a text may itself begin with a plus. */
const LAST = '.';
/** Prefix of a whole message that is sent between the pieces of another one. */
export const ALONE = '!';

/** Length of the pieces in which the page sends its messages. For larger ones, Chromium takes three times as long. */
export const PAGE_PIECE = 1 << 16;

/** Splits a long text into pieces, so that both sides can do other work in between. */
export function* inPieces(parts: readonly string[], length: number): Generator<string> {
  let text = '';
  for (const part of parts) {
    text += part;
    let at = 0;
    while (text.length - at > length) {
      let end = at + length;
      // Half of a surrogate pair would be lost.
      if (/[\uD800-\uDBFF]/.test(text[end - 1])) end--;
      yield MORE + text.slice(at, end);
      at = end;
    }
    text = text.slice(at);
  }
  yield LAST + text;
}

/**
 * If the piece is a whole message, returns it with the prefix for sending it between the pieces of another one.
 * Otherwise returns undefined.
 */
export const alone = (piece: string): string | undefined =>
  piece.startsWith(LAST) ? ALONE + piece.slice(1) : undefined;
