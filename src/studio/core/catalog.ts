import { isRecord } from '../../base/core/result.js';
import type { MakerDescriptor } from './channels.js';

/** The groups of makers, in the order of the catalog. */
export const GROUPS = ['print', 'logo', 'tools', 'scenes', 'photo'] as const;

const NEEDS = ['none', 'image', 'model', 'models'];
const ID = /^[a-z0-9_]{2,30}$/;
const KEY = /^[a-z0-9_]{1,40}$/i;

/** Returns the makers of all tables. Leaves out invalid ones, and the second of two with the same id. */
export function catalogOf(tables: readonly unknown[]): MakerDescriptor[] {
  const makers = new Map<string, MakerDescriptor>();
  for (const entry of tables.flatMap((table) => (Array.isArray(table) ? (table as unknown[]) : []))) {
    if (!isRecord(entry)) continue;
    const { id, title, group, needs, fields } = entry;
    if (typeof id !== 'string' || !ID.test(id) || makers.has(id)) continue;
    if (typeof title !== 'string' || !GROUPS.some((known) => known === group)) continue;
    const kept = Array.isArray(fields) ? fields.filter(isField) : [];
    makers.set(id, {
      ...entry,
      needs: NEEDS.includes(needs as string) ? needs : 'none',
      fields: kept,
    } as unknown as MakerDescriptor);
  }
  return [...makers.values()];
}

function isField(field: unknown): boolean {
  return isRecord(field) && typeof field.key === 'string' && KEY.test(field.key);
}
