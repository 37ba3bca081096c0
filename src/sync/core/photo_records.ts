import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import type { Changes, Rec } from './records.js';

/**
 * Which models use which Library photos. Each use is a record of its own, so that a photo stays while a model on
 * any computer needs it.
 */
export function photoRecords(index: Fields): Map<string, Rec> {
  const records = new Map<string, Rec>();
  for (const [name, copy] of Object.entries(fields(index.copies)))
    if (isRecord(copy)) records.set(`copy/${name}`, copy as Rec);
  for (const [name, models] of Object.entries(fields(index.refs)))
    for (const model of list(models))
      if (text(model)) records.set(useKey(name, text(model)), { name, model: text(model) });
  return records;
}

export const useKey = (photo: string, model: string): string => `use/${photo}/${model.replace(/^\0/, '')}`;

export function changePhotos(index: Fields, changes: Changes): Fields {
  const copies = new Map(Object.entries(fields(index.copies)));
  const uses = new Map<string, { name: string; model: string }>();
  for (const [key, { name, model }] of photoRecords({ refs: index.refs }))
    uses.set(key, { name: text(name), model: text(model) });
  for (const [key, value] of changes) {
    const name = key.split('/')[1]!;
    if (key.startsWith('copy/') && value) copies.set(name, value);
    else if (key.startsWith('copy/')) copies.delete(name);
    else if (value && text(value.model)) uses.set(key, { name, model: text(value.model) });
    else uses.delete(key);
  }
  const refs = new Map<string, string[]>();
  for (const { name, model } of uses.values()) refs.set(name, [...(refs.get(name) ?? []), model]);
  return { ...index, v: 1, copies: Object.fromEntries(copies), refs: Object.fromEntries(refs) };
}
