import type { Size } from '../../models/core/model.js';
import { fields, list } from '../../base/core/read.js';
import { DENSITY } from '../../money/core/moneycalc.js';
import type { Named, PlateOf, PrinterKind, PrintPreset } from './channels.js';

interface Model {
  name: string;
  /** Width, depth and height that can be printed, in mm. With two nozzles, it is what one of them reaches. */
  bed: Size;
}

/** Sliced by PrusaSlicer, from settings that Pelmora writes. */
export interface FffModel extends Model {
  family: 'fff';
  flavor: 'marlin2' | 'klipper';
  retract: number;
  /** Lines that start and end a print, for Klipper printers that don't use PRINT_START and PRINT_END. */
  macros?: { start: string; end: string };
}

/** Sliced by Bambu Studio or OrcaSlicer, from the profiles that come with them. */
export interface BambuModel extends Model {
  family: 'bambu';
  machine: string;
  /** The end of its quality and filament profiles' names: "X1C" for "0.20mm Standard @BBL X1C". */
  tag: string;
  /** Whether its camera sends single pictures over the home network. The others only stream, to Bambu's own apps. */
  cam: boolean;
  /** Filament profiles whose names don't end in `tag`. */
  fil?: Partial<Record<MaterialType, string>>;
  /** What to tell the owner when another printer's filament profile is used. */
  filNote?: Partial<Record<MaterialType, string>>;
}

export type PrinterModel = FffModel | BambuModel;
export type MaterialType = 'PLA' | 'PETG' | 'ABS';

const fff = (
  name: string,
  bed: Size,
  flavor: FffModel['flavor'],
  retract: number,
  macros?: FffModel['macros'],
): FffModel => ({ name, bed, family: 'fff', flavor, retract, ...(macros && { macros }) });

const bambu = (
  name: string,
  bed: Size,
  tag: string,
  cam: boolean,
  more?: Pick<BambuModel, 'fil' | 'filNote'>,
): BambuModel => ({
  name: `Bambu Lab ${name}`,
  bed,
  family: 'bambu',
  machine: `Bambu Lab ${name} 0.4 nozzle`,
  tag,
  cam,
  ...more,
});

const PLAIN: Record<MaterialType, string> = { PLA: 'Generic PLA', PETG: 'Generic PETG', ABS: 'Generic ABS' };
const nozzle = (tag: string): Record<MaterialType, string> => ({
  PLA: `Generic PLA @BBL ${tag} 0.4 nozzle`,
  PETG: `Generic PETG @BBL ${tag} 0.4 nozzle`,
  ABS: `Generic ABS @BBL ${tag} 0.4 nozzle`,
});
const absOfA1 = (name: string) => ({
  fil: { ABS: 'Generic ABS @BBL A1' },
  filNote: {
    ABS: `Bambu Studio has no ABS setting for the ${name}, so the A1's ABS setting is used. ABS curls up on open printers: PLA or PETG print better.`,
  },
});

/** Every list shows the printers in this order. Never change an id: saved printers and presets refer to it. */
export const PRINTERS: Readonly<Record<string, PrinterModel>> = {
  ender3: fff('Creality Ender-3 (V2, S1, V3 SE)', [220, 220, 250], 'marlin2', 4),
  k1: fff('Creality K1 / K1C', [220, 220, 250], 'klipper', 0.8, {
    start: 'START_PRINT EXTRUDER_TEMP=[first_layer_temperature] BED_TEMP=[first_layer_bed_temperature]',
    end: 'END_PRINT',
  }),
  mk4: fff('Prusa MK4 / MK3S', [250, 210, 220], 'marlin2', 0.8),
  mini: fff('Prusa MINI', [180, 180, 180], 'marlin2', 3.2),
  voron: fff('Voron / other Klipper printer (300 mm)', [300, 300, 300], 'klipper', 0.8),
  generic: fff('Other printer (220 × 220 mm)', [220, 220, 250], 'marlin2', 2),
  bambu_p2s: bambu('P2S', [256, 256, 256], 'P2S', false),
  bambu_a1: bambu('A1', [256, 256, 256], 'A1', true),
  bambu_a1m: bambu('A1 mini', [180, 180, 180], 'A1M', true, absOfA1('A1 mini')),
  bambu_p1s: bambu('P1S', [256, 256, 256], 'X1C', true, { fil: PLAIN }),
  bambu_h2s: bambu('H2S', [340, 320, 340], 'H2S', false, { fil: { ABS: nozzle('H2S').ABS } }),
  bambu_h2d: bambu('H2D', [325, 320, 320], 'H2D', false),
  bambu_h2c: bambu('H2C', [305, 320, 320], 'H2C', false, { fil: nozzle('H2C') }),
  bambu_x2d: bambu('X2D', [256, 256, 256], 'X2D', false, { fil: nozzle('X2D') }),
  bambu_a2l: bambu('A2L', [330, 320, 325], 'A2L', true, absOfA1('A2L')),
  bambu_h2dp: bambu('H2D Pro', [325, 320, 320], 'H2DP', false),
  bambu_x1c: bambu('X1 Carbon', [256, 256, 256], 'X1C', false, { fil: PLAIN }),
  bambu_p1p: bambu('P1P', [256, 256, 256], 'P1P', true),
};

/** Stands for every printer that isn't in the table. The owner types the size of its plate. */
export const OTHER = 'generic';

/** Printers without a filament changer by their maker. */
export const ONE_ROLL: readonly string[] = ['ender3', 'mini'];

/** `plate` matters only for OTHER. */
export function printerModel(id: string, plate: Size): PrinterModel {
  if (id !== OTHER) return PRINTERS[id];
  const [width, depth] = plate;
  return { ...PRINTERS[id], name: `Other printer (${width} × ${depth} mm)`, bed: plate };
}

/** Whether a file that was sliced for one of them can be printed on the other. */
export const isAlike = (a: PlateOf, b: PlateOf): boolean =>
  a.printer === b.printer && String(a.bed) === String(b.bed);

/** "Prusa MK4" for "Prusa MK4 / MK3S". */
export const shortName = (name: string): string => name.split(' (')[0].split(' / ')[0];

/** The free slicer by the printer's own maker, if there is one. */
export function slicerFor(printer: string): string | undefined {
  const model = isIn(PRINTERS, printer) && PRINTERS[printer];
  if (!model) return undefined;
  return model.family === 'bambu'
    ? 'Bambu Studio'
    : model.name.startsWith('Prusa ')
      ? 'PrusaSlicer'
      : undefined;
}

/** The slicer to offer first. Bambu Studio comes first in every list, but hardly knows other makers' printers. */
export function likeliest<S extends Named>(slicers: readonly S[], printer: string): S {
  const byItsMaker = slicers.find(({ name }) => name === slicerFor(printer));
  return byItsMaker ?? slicers.find(({ id }) => !printer || id !== 'bambu') ?? slicers[0];
}

export function checkPlate(value: unknown): Size {
  const sides = list(value).map(Number);
  return sides.length === 3 && sides.every((mm) => mm >= 50 && mm <= 1000)
    ? (sides as unknown as Size)
    : PRINTERS[OTHER].bed;
}

interface Material {
  name: string;
  type: MaterialType;
  nozzle: number;
  bed: number;
  /** Grams per cubic centimeter. Without it, the slicer reports that a print weighs 0 g. */
  density: number;
  /** Whether the print is cooled, and PrusaSlicer's `min_fan_speed` and `max_fan_speed` in percent. */
  isCooled: boolean;
  fan: readonly [least: number, most: number];
}

export const MATERIALS: Readonly<Record<string, Material>> = {
  pla: {
    name: 'PLA',
    type: 'PLA',
    nozzle: 210,
    bed: 60,
    density: DENSITY.PLA,
    isCooled: true,
    fan: [100, 100],
  },
  petg: {
    name: 'PETG',
    type: 'PETG',
    nozzle: 240,
    bed: 80,
    density: DENSITY.PETG,
    isCooled: false,
    fan: [30, 100],
  },
  abs: {
    name: 'ABS / ASA',
    type: 'ABS',
    nozzle: 250,
    bed: 100,
    density: DENSITY.ABS,
    isCooled: false,
    fan: [100, 15],
  },
};

export const QUALITIES: Readonly<Record<string, { name: string; layer: number }>> = {
  draft: { name: 'Fast (0.28 mm)', layer: 0.28 },
  normal: { name: 'Normal (0.20 mm)', layer: 0.2 },
  fine: { name: 'Fine (0.12 mm)', layer: 0.12 },
};

export const SUPPORTS: Readonly<Record<string, { name: string }>> = {
  off: { name: 'No supports' },
  auto: { name: 'Supports where needed' },
  tree: { name: 'Tree supports where needed' },
};

export const STRENGTH: Readonly<Record<string, { name: string; fill: number; walls: number }>> = {
  light: { name: 'Light (10% fill)', fill: 10, walls: 2 },
  normal: { name: 'Normal (15% fill)', fill: 15, walls: 2 },
  strong: { name: 'Strong (40% fill)', fill: 40, walls: 4 },
};

/** A printer that the owner didn't name is called by the first word here: "OctoPrint", "Klipper" or "Bambu". */
export const KINDS: Readonly<Record<PrinterKind, { name: string }>> = {
  octoprint: { name: 'OctoPrint' },
  moonraker: { name: 'Klipper (Moonraker / Mainsail / Fluidd)' },
  bambu: { name: 'Bambu Lab (LAN mode)' },
};

export function named(table: Readonly<Record<string, { name: string }>>): Named[] {
  return Object.entries(table).map(([id, { name }]) => ({ id, name }));
}

/** Unlike `in`, says no to "constructor", which every object inherits. */
export function isIn<T extends object>(table: T, id: unknown): id is keyof T & string {
  return typeof id === 'string' && Object.hasOwn(table, id);
}

export function checkPreset(value: unknown): PrintPreset {
  const given = fields(value);
  const pick = (table: object, id: unknown, otherwise: string) => (isIn(table, id) ? String(id) : otherwise);
  return {
    printer: pick(PRINTERS, given.printer, OTHER),
    material: pick(MATERIALS, given.material, 'pla'),
    quality: pick(QUALITIES, given.quality, 'normal'),
    supports: pick(SUPPORTS, given.supports, 'off'),
    strength: pick(STRENGTH, given.strength, 'normal'),
    brim: given.brim === true,
  };
}
