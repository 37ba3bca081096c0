import { sameMarks, type Marks, type Rec } from '../core/records.js';
import { readContent, type Source } from './data_files.js';

/** A data file's records: the marks of all, and the values of those that the head doesn't hold alike. */
export interface Compared {
  isNew: boolean;
  isGone: boolean;
  marks: Map<string, Marks>;
  values: Map<string, Rec>;
}

/** `size`: the file's length in bytes. */
export type Compare = (
  source: Source,
  there: ReadonlyMap<string, Marks>,
  size: number,
) => Promise<Compared | null>;

export function compareNow(source: Source, there: ReadonlyMap<string, Marks>): Compared | null {
  const content = readContent(source);
  if (!content) return null;
  const all = [...content.items];
  return {
    isNew: content.isNew,
    isGone: content.isGone,
    marks: new Map(all.map(([key, { marks }]) => [key, marks])),
    values: new Map(
      all.flatMap(([key, { marks, value }]) => (sameMarks(marks, there.get(key)) ? [] : [[key, value]])),
    ),
  };
}
