import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Size } from '../../models/core/model.js';
import type { PrintPreset } from '../core/channels.js';
import {
  MATERIALS,
  PRINTERS,
  QUALITIES,
  STRENGTH,
  type BambuModel,
  type FffModel,
  type MaterialType,
} from '../core/tables.js';

/**
 * Marlin's start and end lines. They begin with a prime line, which fills the nozzle. It has to stay on small plates, and
 * beside a model that nearly fills its plate.
 */
function marlin([, depth]: Size, room: number) {
  // The line is nearly 1 mm wide. A narrow free strip has it in the middle. In a wider one, the skirt may run there.
  const x = room < EDGE_ROOM + 1 ? Math.round(5 * room) / 10 : 5;
  const back = Math.min(120, depth - 20);
  const start = [
    'M140 S[first_layer_bed_temperature]',
    'M104 S[first_layer_temperature]',
    'G28 ; home',
    'M190 S[first_layer_bed_temperature]',
    'M109 S[first_layer_temperature]',
    'G92 E0',
    'G1 Z2 F3000',
    `G1 X${x} Y20 Z0.3 F5000`,
    `G1 X${x} Y${back} E${(back - 20) / 10} F1500 ; prime line`,
    'G92 E0',
  ].join('\n');
  return { start, end: MARLIN_END };
}
const MARLIN_END = ['M104 S0', 'M140 S0', 'G91', 'G1 Z5 F600', 'G90', 'G28 X0', 'M84'].join('\n');
const KLIPPER = {
  start: 'PRINT_START EXTRUDER=[first_layer_temperature] BED=[first_layer_bed_temperature]',
  end: 'PRINT_END',
};

const oneLine = (lines: string) => lines.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');

const BRIM = 5;
const SKIRT_DISTANCE = 4;
/** The space in mm that a brim or a skirt needs around the model. */
export const EDGE_ROOM = 5;

/**
 * All settings that PrusaSlicer needs, so that none of the owner's own profiles matters. `room` is the free space in mm
 * between the model and the edge of the plate.
 */
export function prusaIni(
  preset: PrintPreset,
  room = Infinity,
  printer = PRINTERS[preset.printer] as FffModel,
): string {
  const material = MATERIALS[preset.material];
  const { layer } = QUALITIES[preset.quality];
  const { fill, walls } = STRENGTH[preset.strength];
  const [width, depth, height] = printer.bed;
  const { start, end } =
    printer.macros ?? (printer.flavor === 'klipper' ? KLIPPER : marlin(printer.bed, room));
  const fine = layer < 0.15;
  const cooled = Number(material.isCooled);
  const settings: Record<string, string | number> = {
    printer_technology: 'FFF',
    bed_shape: `0x0,${width}x0,${width}x${depth},0x${depth}`,
    max_print_height: height,
    nozzle_diameter: 0.4,
    gcode_flavor: printer.flavor,
    layer_height: layer,
    first_layer_height: Math.max(0.2, layer),
    perimeters: walls,
    top_solid_layers: fine ? 7 : 5,
    bottom_solid_layers: fine ? 5 : 4,
    fill_density: `${fill}%`,
    fill_pattern: 'gyroid',
    infill_every_layers: 1,
    support_material: preset.supports === 'off' ? 0 : 1,
    support_material_auto: 1,
    support_material_style: preset.supports === 'tree' ? 'organic' : 'grid',
    support_material_threshold: 50,
    brim_width: preset.brim ? brimWidth(room) : 0,
    skirts: preset.brim || room < EDGE_ROOM ? 0 : 1,
    skirt_distance: SKIRT_DISTANCE,
    filament_diameter: 1.75,
    filament_type: material.type,
    filament_density: material.density,
    temperature: material.nozzle,
    first_layer_temperature: material.nozzle + 5,
    bed_temperature: material.bed,
    first_layer_bed_temperature: material.bed,
    retract_length: printer.retract,
    retract_speed: 40,
    travel_speed: 150,
    // The slicer prints outer walls, which are seen, at half this speed. Its own profiles have 25 mm/s there.
    perimeter_speed: 45,
    infill_speed: 80,
    // By default this is a quarter of `infill_speed`, and flat models take twice as long.
    solid_infill_speed: 80,
    top_solid_infill_speed: 40,
    first_layer_speed: 20,
    cooling: cooled,
    fan_always_on: cooled,
    min_fan_speed: material.fan[0],
    max_fan_speed: material.fan[1],
    use_relative_e_distances: 1,
    // The start lines heat the printer. Without this, the slicer adds lines that wait for the same heat once more.
    ...(printer.flavor === 'klipper' && { autoemit_temperature_commands: 0 }),
    start_gcode: oneLine(start),
    // Without this, the slicer refuses relative distances for Marlin.
    ...(printer.flavor === 'marlin2' && { layer_gcode: 'G92 E0' }),
    end_gcode: oneLine(end),
    gcode_comments: 0,
    binary_gcode: 0,
    // No program ever runs after slicing.
    post_process: '',
  };
  const lines = Object.entries(settings).map(([key, value]) => `${key} = ${value}`);
  return ['# Pelmora print settings', ...lines, ''].join('\n');
}

const brimWidth = (room: number) => Math.max(0, Math.min(BRIM, Math.floor(room)));

export function bambuFilament({ fil, tag }: BambuModel, type: MaterialType): string {
  return fil?.[type] ?? `Generic ${type} @BBL ${tag}`;
}

/** Small presets that inherit from the ones that Bambu Studio and OrcaSlicer have for the printer. */
export function bambuJson(preset: PrintPreset, room = EDGE_ROOM) {
  const printer = PRINTERS[preset.printer] as BambuModel;
  const { type } = MATERIALS[preset.material];
  const { fill, walls } = STRENGTH[preset.strength];
  return {
    machine: {
      type: 'machine',
      name: 'Pelmora printer',
      from: 'User',
      inherits: printer.machine,
      printer_settings_id: 'Pelmora printer',
    },
    process: {
      type: 'process',
      name: 'Pelmora quality',
      from: 'User',
      inherits: `0.20mm Standard @BBL ${printer.tag}`,
      print_settings_id: 'Pelmora quality',
      layer_height: String(QUALITIES[preset.quality].layer),
      sparse_infill_density: `${fill}%`,
      wall_loops: String(walls),
      enable_support: preset.supports === 'off' ? '0' : '1',
      support_type: preset.supports === 'tree' ? 'tree(auto)' : 'normal(auto)',
      brim_type: preset.brim ? 'outer_only' : 'no_brim',
      ...(preset.brim && room < BRIM && { brim_width: String(brimWidth(room)) }),
      compatible_printers: [printer.machine],
      post_process: [],
    },
    filament: {
      type: 'filament',
      name: 'Pelmora filament',
      from: 'User',
      inherits: bambuFilament(printer, type),
      filament_settings_id: ['Pelmora filament'],
      compatible_printers: [printer.machine],
    },
    note: printer.filNote?.[type] ?? null,
  };
}

/** A sentence for the owner if their slicer is older than the printer. Null if it isn't, or if nobody can tell. */
export function slicerLacksPrinter(
  slicer: { id: string; name: string; exe: string },
  printer: { name: string; machine?: string },
): string | null {
  if (!printer.machine) return null;
  const profile = `${printer.machine}.json`;
  const folder = join('profiles', 'BBL', 'machine');
  const beside = dirname(slicer.exe);
  const own = [join(beside, 'resources', folder), join(beside, '..', 'Resources', folder)].filter(existsSync);
  const settings = process.env.APPDATA ?? join(homedir(), 'Library', 'Application Support');
  const updated = join(
    settings,
    slicer.id === 'orca' ? 'OrcaSlicer' : 'BambuStudio',
    'system',
    'BBL',
    'machine',
  );
  if (!own.length || [...own, updated].some((dir) => existsSync(join(dir, profile)))) return null;
  const { name } = slicer;
  return `Your ${name} is older than the ${printer.name.split(' (')[0]}, so it can't slice for it yet. Update ${name} (it's free: in ${name}, Help > Check for updates), then try again.`;
}
