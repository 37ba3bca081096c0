import { isRecord, type Fields } from '../../../base/core/result.js';

const UNREADABLE =
  "The AI's answer didn't contain a plan we could read. Try again, or pick a stronger AI model in Settings.";

/** The note that Pelmora adds to an answer that hit the length limit. */
const LENGTH_NOTE = /\n\n\[[A-Z][^[\]"]*\]$/;

/**
 * Returns the JSON object in an AI's answer, even if the answer contains other text, or if the object is damaged or
 * cut off. Every step takes linear time, because an answer can be long and of any shape.
 */
export function extractJson(answer: unknown): Fields {
  if (isRecord(answer)) return answer;
  const text = String(answer ?? '').replace(LENGTH_NOTE, '');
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

/** Returns the text from the first brace to the one that closes it, or to the end if none does. */
function firstObject(text: string): string {
  const start = text.indexOf('{');
  if (start < 0) return '';
  let depth = 0;
  for (const { at, sign } of brackets(text, start)) {
    if (sign === '{') depth++;
    else if (sign === '}' && --depth === 0) return text.slice(start, at + 1);
  }
  return text.slice(start);
}

/** Finds the braces, brackets and commas outside of strings. */
function* brackets(text: string, from = 0): Generator<{ at: number; sign: string }> {
  let quoted = false;
  for (let at = from; at < text.length; at++) {
    const sign = text[at]!;
    if (quoted && sign === '\\') at++;
    else if (sign === '"') quoted = !quoted;
    else if (!quoted && '{}[],'.includes(sign)) yield { at, sign };
  }
}

/** Removes comments at the ends of lines. If a quote follows the "//", it stays, because it may be part of a link. */
function noComments(text: string): string {
  const lines = text.split('\n');
  const last = lines.pop()!;
  const kept = lines.map((line) => {
    const comment = line.indexOf('//', line.lastIndexOf('"') + 1);
    return comment < 0 ? line : line.slice(0, comment);
  });
  return [...kept, last].join('\n');
}

/** Repairs an object that was cut off: removes the incomplete entry at the end and closes all open brackets. */
export function closeBraces(text: string): string {
  const open: string[] = [];
  let complete = { to: 0, depth: 0 };
  for (const { at, sign } of brackets(text)) {
    if (sign === '{') open.push('}');
    else if (sign === '[') open.push(']');
    else if (sign !== ',') open.pop();
    // An object that has only just begun is removed, because it contains nothing yet.
    if (sign !== '{') complete = { to: sign === ',' ? at : at + 1, depth: open.length };
  }
  return text.slice(0, complete.to) + open.slice(0, complete.depth).reverse().join('');
}
