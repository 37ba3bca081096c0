import { sameMarks, type Marks } from '../core/records.js';
import { readContent, type Compared, type Source } from './data_files.js';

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
