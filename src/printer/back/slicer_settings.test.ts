import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { checkPreset, PRINTERS } from '../core/tables.js';
import { bambuJson, prusaIni, slicerLacksPrinter } from './slicer_settings.js';

test('six choices make up all settings that PrusaSlicer needs', () => {
  const chosen = { material: 'petg', quality: 'fine', supports: 'tree', strength: 'strong', brim: true };
  const ini = prusaIni(checkPreset({ ...chosen, printer: 'mk4' }));
  expect(ini).toBe(`# Pelmora print settings
printer_technology = FFF
bed_shape = 0x0,250x0,250x210,0x210
max_print_height = 220
nozzle_diameter = 0.4
gcode_flavor = marlin2
layer_height = 0.12
first_layer_height = 0.2
perimeters = 4
top_solid_layers = 7
bottom_solid_layers = 5
fill_density = 40%
fill_pattern = gyroid
infill_every_layers = 1
support_material = 1
support_material_auto = 1
support_material_style = organic
support_material_threshold = 50
brim_width = 5
skirts = 0
skirt_distance = 4
filament_diameter = 1.75
filament_type = PETG
filament_density = 1.27
temperature = 240
first_layer_temperature = 245
bed_temperature = 80
first_layer_bed_temperature = 80
retract_length = 0.8
retract_speed = 40
travel_speed = 150
perimeter_speed = 45
infill_speed = 80
solid_infill_speed = 80
top_solid_infill_speed = 40
first_layer_speed = 20
cooling = 0
fan_always_on = 0
min_fan_speed = 30
max_fan_speed = 100
use_relative_e_distances = 1
start_gcode = M140 S[first_layer_bed_temperature]\\nM104 S[first_layer_temperature]\\nG28 ; home\\nM190 S[first_layer_bed_temperature]\\nM109 S[first_layer_temperature]\\nG92 E0\\nG1 Z2 F3000\\nG1 X5 Y20 Z0.3 F5000\\nG1 X5 Y120 E10 F1500 ; prime line\\nG92 E0
layer_gcode = G92 E0
end_gcode = M104 S0\\nM140 S0\\nG91\\nG1 Z5 F600\\nG90\\nG28 X0\\nM84
gcode_comments = 0
binary_gcode = 0
post_process = 
`);
});

test('the prime line runs beside a model that nearly fills the plate, not under its brim or its skirt', () => {
  const x = (room: number) => Number(/G1 X(\S+) Y20 /.exec(prusaIni(checkPreset({}), room))![1]);
  expect(x(5)).toBeLessThan(4);
  expect(x(8)).toBeGreaterThan(4.5);
});

test.each([
  ['bambu_p1s', 'pla', '0.20mm Standard @BBL X1C', 'Generic PLA', null],
  ['bambu_a1', 'petg', '0.20mm Standard @BBL A1', 'Generic PETG @BBL A1', null],
  ['bambu_a1m', 'abs', '0.20mm Standard @BBL A1M', 'Generic ABS @BBL A1', /no ABS setting for the A1 mini/],
])('%s with %s uses profiles that the slicer has', (printer, material, quality, filament, note) => {
  const presets = bambuJson(checkPreset({ printer, material }));
  expect(presets.process.inherits).toBe(quality);
  expect(presets.filament.inherits).toBe(filament);
  if (note) expect(presets.note).toMatch(note);
  else expect(presets.note).toBeNull();
});

test('a slicer that is older than the printer is recognized by its missing profile', () => {
  const exe = join(tempDir(), 'Bambu Studio', 'bambu-studio.exe');
  const slicer = { id: 'bambu', name: 'Bambu Studio', exe };
  const lacks = () => slicerLacksPrinter(slicer, PRINTERS.bambu_h2d);
  expect(lacks()).toBeNull();
  const profiles = join(dirname(exe), 'resources', 'profiles', 'BBL', 'machine');
  mkdirSync(profiles, { recursive: true });
  expect(lacks()).toBe(
    "Your Bambu Studio is older than the Bambu Lab H2D, so it can't slice for it yet. Update Bambu Studio (it's free: in Bambu Studio, Help > Check for updates), then try again.",
  );
  writeFileSync(join(profiles, 'Bambu Lab H2D 0.4 nozzle.json'), '{}');
  expect(lacks()).toBeNull();
});
