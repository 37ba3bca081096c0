import { isRecord, type Fields } from './result.js';

/**
 * Returns the JSON object in an AI's answer, or null. Skips code fences and sentences around it and repairs common
 * mistakes, because the answer has been paid for.
 */
export function objectIn(answer: string): Fields | null {
  const json = answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1);
  for (const text of [json, repaired(json), repaired(firstCopy(json))])
    try {
      const value: unknown = JSON.parse(text);
      return isRecord(value) ? value : null;
    } catch {
      // Try the next, repaired version.
    }
  return null;
}

/** Gemini writes some answers twice. Returns the text up to where its first words appear again. */
function firstCopy(json: string): string {
  const again = json.indexOf(json.slice(0, 20), 1);
  return json.slice(0, json.lastIndexOf('}', again) + 1);
}

/** What follows a closing quote. If anything else follows a quote, as in 14" wide, it belongs to the text. */
const AFTER_TEXT = /\s*(?:[}\]:]|,\s*["}\]])/y;
const CLOSES = /\s*[}\]]/y;

/** Escapes line breaks and quotes inside the texts, and removes a comma after the last entry. */
function repaired(json: string): string {
  const follows = (what: RegExp, from: number) => {
    what.lastIndex = from;
    return what.test(json);
  };
  let text = '';
  let isInText = false;
  for (let i = 0; i < json.length; i++) {
    const sign = json[i]!;
    if (!isInText) {
      if (sign === '"') isInText = true;
      if (sign !== ',' || !follows(CLOSES, i + 1)) text += sign;
    } else if (sign === '\\') {
      const next = json[++i] ?? '';
      text += /["\\/bfnrtu]/.test(next) ? sign + next : next;
    } else if (sign === '"') {
      isInText = !follows(AFTER_TEXT, i + 1);
      text += isInText ? '\\"' : sign;
    } else text += sign < ' ' ? JSON.stringify(sign).slice(1, -1) : sign;
  }
  return text;
}

/** Returns a record's own member, never an inherited one such as `constructor`. */
export function own(record: unknown, key: string): unknown {
  return isRecord(record) && Object.hasOwn(record, key) ? record[key] : undefined;
}
