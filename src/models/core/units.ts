import type { ImportQuestion, ImportUnit } from './channels.js';
import type { Size } from './model.js';

const IMPORT_UNITS: Record<Exclude<ImportUnit, 'fit'>, number> = { mm: 1, cm: 10, inch: 25.4, m: 1000 };
const ORDER = ['mm', 'cm', 'inch', 'm', 'fit'] as const;
/** The units that a file may be in if it doesn't say, the most likely one first. */
const LIKELY = ['mm', 'm', 'inch', 'cm'] as const;
const FIT = 150;

/**
 * Returns how many millimeters one unit of the file is. GLB is in meters, and all other formats are assumed to be in
 * millimeters.
 */
export const importBase = (fmt: string): number => (fmt === 'glb' || fmt === 'gltf' ? 1000 : 1);

/** Returns the model's size in each unit, and the unit in which it has a plausible size for a print. */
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

/** Returns how many millimeters one unit of the file is, by the owner's answer. */
export function scaleOf(unit: unknown, size: Size, fmt: string): number {
  if (unit === 'fit') return FIT / (Math.max(...size) || 1);
  return typeof unit === 'string' && Object.hasOwn(IMPORT_UNITS, unit)
    ? IMPORT_UNITS[unit as keyof typeof IMPORT_UNITS]
    : importBase(fmt);
}

/** Rounds to three significant digits, so that a tiny size isn't shown as 0. */
const scaled = (size: Size, by: number) => size.map((side) => Number((side * by).toPrecision(3))) as Size;
