import type { ImportQuestion, ImportUnit } from './channels.js';
import type { Size } from './model.js';

const IMPORT_UNITS: Record<Exclude<ImportUnit, 'fit'>, number> = { mm: 1, cm: 10, inch: 25.4, m: 1000 };
const ORDER = ['mm', 'cm', 'inch', 'm', 'fit'] as const;
/** What a file without units most likely counts in comes first. */
const LIKELY = ['mm', 'm', 'inch', 'cm'] as const;
const FIT = 150;

/** Millimetres for one unit of the file: GLB counts in metres, all others are taken as millimetres. */
export const importBase = (fmt: string): number => (fmt === 'glb' || fmt === 'gltf' ? 1000 : 1);

/** The file's size by each unit, and the unit that makes a thing for a desk. */
export function importUnitChoices(size: Size, fmt: string): NonNullable<ImportQuestion['units']> {
  const longest = Math.max(...size);
  const within = (low: number, high: number) =>
    LIKELY.find((unit) => longest * IMPORT_UNITS[unit] >= low && longest * IMPORT_UNITS[unit] <= high);
  return {
    choices: ORDER.map((id) => ({ id, size: scaled(size, scaleOf(id, size, fmt)) })),
    def: within(5, 1000) ?? within(1, 5000) ?? 'fit',
    now: scaled(size, importBase(fmt)),
  };
}

/** The owner's answer as millimetres for one unit of the file. */
export function scaleOf(unit: unknown, size: Size, fmt: string): number {
  if (unit === 'fit') return FIT / (Math.max(...size) || 1);
  return typeof unit === 'string' && Object.hasOwn(IMPORT_UNITS, unit)
    ? IMPORT_UNITS[unit as keyof typeof IMPORT_UNITS]
    : importBase(fmt);
}

/** Three digits that count, so that a tiny size doesn't read 0. */
const scaled = (size: Size, by: number) => size.map((side) => Number((side * by).toPrecision(3))) as Size;
