/**
 * How values travel to a page that shares no memory with this process: JSON, followed by everything that JSON
 * would make slow, byte arrays and long texts, as it is. The first line tells the lengths.
 *
 *     17 6⏎["x","\u0000s0"]abcdef
 */
const LONG = 20_000;

export interface Base64 {
  from(text: string): Uint8Array;
  to(bytes: Uint8Array): string;
}

export function encode(value: unknown, base64: Base64): string {
  const parts: string[] = [];
  const json =
    JSON.stringify(value, function (this: Record<string, unknown>, key, made: unknown) {
      // A Buffer has already become a record here: look at what it was.
      const was = this[key];
      if (was instanceof Uint8Array) return `\0b${parts.push(base64.to(was)) - 1}`;
      if (typeof made === 'string' && (made.length > LONG || made.startsWith('\0')))
        return `\0s${parts.push(made) - 1}`;
      if (made === undefined && Array.isArray(this)) return '\0u';
      return made;
    }) ?? '"\\u0000u"';
  return `${[json, ...parts].map((p) => p.length).join(' ')}\n${json}${parts.join('')}`;
}

export function decode(text: string, base64: Base64): unknown {
  let at = text.indexOf('\n') + 1;
  const [json, ...parts] = text
    .slice(0, at)
    .split(' ')
    .map((length) => text.slice(at, (at += Number(length))));
  if (!json.includes('"\\u0000')) return JSON.parse(json);

  const restore = (value: unknown): unknown => {
    if (typeof value === 'string' && value.startsWith('\0')) {
      if (value === '\0u') return undefined;
      const part = parts[Number(value.slice(2))];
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

/** In front of a piece that others follow; an encoded value itself begins with a number. */
export const MORE = '+';

const PIECE = 1 << 18;

/** Long texts travel in pieces: Chromium takes ever longer for longer ones, and both sides work on meanwhile. */
export function* inPieces(text: string): Generator<string> {
  let at = 0;
  while (text.length - at > PIECE) {
    let end = at + PIECE;
    // Half of a character on its own would not arrive.
    if (/[\uD800-\uDBFF]/.test(text[end - 1])) end--;
    yield MORE + text.slice(at, end);
    at = end;
  }
  yield text.slice(at);
}
