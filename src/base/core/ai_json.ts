import { isRecord, type Fields } from './result.js';

/**
 * The one JSON object in an AI's answer, with code fences or sentences around it tolerated, and what models get wrong
 * in it: the answer is paid for. Else null.
 */
export function objectIn(answer: string): Fields | null {
  const json = answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1);
  for (const text of [json, mended(json), mended(once(json))])
    try {
      const value: unknown = JSON.parse(text);
      return isRecord(value) ? value : null;
    } catch {
      // not as it stands
    }
  return null;
}

/** Gemini writes some answers twice: up to where the same words begin again. */
function once(json: string): string {
  const again = json.indexOf(json.slice(0, 20), 1);
  return json.slice(0, json.lastIndexOf('}', again) + 1);
}

/** What follows the end of a text. After any other quote, as in 14" wide, the text goes on. */
const AFTER_TEXT = /\s*(?:[}\]:]|,\s*["}\]])/y;
const CLOSES = /\s*[}\]]/y;

/** With the line breaks and quotes within its texts escaped, and without a comma after the last entry. */
function mended(json: string): string {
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

/** A record's own field; what it inherits is no answer. */
export function own(record: unknown, key: string): unknown {
  return isRecord(record) && Object.hasOwn(record, key) ? record[key] : undefined;
}
