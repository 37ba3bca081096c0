import { isRecord, type Fields } from '../../../base/core/result.js';

const UNREADABLE =
  "The AI's answer didn't contain a plan we could read. Try again, or pick a stronger AI model in Settings.";

/** What the AI services add to an answer that hit the length limit. */
const ADDED = /\n\n\[[A-Z][^[\]"]*\]$/;

/**
 * The JSON object in an AI's answer, also out of prose, damaged or cut off. All of it in single passes: an answer
 * may be long and of any shape, and nothing here may take more time than its length.
 */
export function extractJson(answer: unknown): Fields {
  if (isRecord(answer)) return answer;
  const text = String(answer ?? '').replace(ADDED, '');
  for (const candidate of [fenced(text), text]) {
    const object = firstObject(candidate);
    for (const repair of REPAIRS) {
      const found = parsed(repair(object));
      if (found) return found;
    }
  }
  throw new Error(UNREADABLE);
}

const straight = (text: string) => text.replace(/[“”]/g, '"');
const noLastCommas = (text: string) => text.replace(/,(?=\s*[}\]])/g, '');

const REPAIRS: readonly ((text: string) => string)[] = [
  (text) => text,
  (text) => straight(text).replace(/[‘’]/g, "'"),
  (text) => noLastCommas(closeBraces(noComments(straight(text)))),
];

function parsed(text: string): Fields | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

function fenced(text: string): string {
  const start = text.indexOf('```');
  const end = start < 0 ? -1 : text.indexOf('```', start + 3);
  return end < 0 ? '' : text.slice(start + 3, end);
}

/** From the first brace to the one that closes it; to the end when none does. */
function firstObject(text: string): string {
  const start = text.indexOf('{');
  if (start < 0) return '';
  let depth = 0;
  for (const { at, sign } of signs(text, start)) {
    if (sign === '{') depth++;
    else if (sign === '}' && --depth === 0) return text.slice(start, at + 1);
  }
  return text.slice(start);
}

/** The brackets and commas outside of strings. */
function* signs(text: string, from = 0): Generator<{ at: number; sign: string }> {
  let quoted = false;
  for (let at = from; at < text.length; at++) {
    const sign = text[at]!;
    if (quoted && sign === '\\') at++;
    else if (sign === '"') quoted = !quoted;
    else if (!quoted && '{}[],'.includes(sign)) yield { at, sign };
  }
}

/** Without what follows // on a line, unless a quote does: then it may be a link. */
function noComments(text: string): string {
  const lines = text.split('\n');
  const last = lines.pop()!;
  const kept = lines.map((line) => {
    const comment = line.indexOf('//', line.lastIndexOf('"') + 1);
    return comment < 0 ? line : line.slice(0, comment);
  });
  return [...kept, last].join('\n');
}

/** An object that was cut off, without what it broke off in and with all that was open closed. */
export function closeBraces(text: string): string {
  const open: string[] = [];
  let whole = { to: 0, depth: 0 };
  for (const { at, sign } of signs(text)) {
    if (sign === '{') open.push('}');
    else if (sign === '[') open.push(']');
    else if (sign !== ',') open.pop();
    // Of a thing that has just begun nothing is known.
    if (sign !== '{') whole = { to: sign === ',' ? at : at + 1, depth: open.length };
  }
  return text.slice(0, whole.to) + open.slice(0, whole.depth).reverse().join('');
}
