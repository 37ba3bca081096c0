import { isRecord, type Fields } from './result.js';

/** The one JSON object in an AI's answer, with code fences or sentences around it tolerated; else null. */
export function objectIn(answer: string): Fields | null {
  try {
    const value: unknown = JSON.parse(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** A record's own field; what it inherits is no answer. */
export function own(record: unknown, key: string): unknown {
  return isRecord(record) && Object.hasOwn(record, key) ? record[key] : undefined;
}
