import { closeSync, openSync, readFileSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { zip } from '../../base/back/zip.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { gcodeStats, parseDuration, plateToPrint, sliceStats } from './sliced_file.js';
import { cpuTime } from '../../base/fixtures/cpu_time.js';

test.each<[name: string, seconds: number | null, text?: string]>([
  ['1d 2h 3m 4s', 93_784],
  ['2h 5m 7s', 7507],
  ['soon', null],
  ['a number without an end', null, '7'.repeat(120_000)],
])('%s is %s seconds', (name, seconds, text = name) => {
  expect(parseDuration(text)).toBe(seconds);
});

const COMMENTS = `; filament used [mm] = 4123.6
; filament used [g] = 12.345
; estimated printing time (normal mode) = 2h 5m 7s
; estimated printing time (silent mode) = 3h 0m 0s
; filament_type = PETG`;

test('the time and the filament are read from the comments of every slicer', () => {
  expect(gcodeStats(COMMENTS)).toEqual({
    seconds: 7507,
    grams: 12.3,
    colors: [{ color: null, material: 'PETG', grams: 12.3 }],
  });
  const several = '; filament used [g] = 1.2, 0, 3.4\n; filament_colour = #FF0000;#00FF00;#0000ff';
  expect(gcodeStats(several)).toEqual({
    seconds: null,
    grams: 4.6,
    colors: [
      { color: '#ff0000', material: null, grams: 1.2 },
      { color: '#0000ff', material: null, grams: 3.4 },
    ],
  });
  const orca =
    '; model printing time: 40m; total estimated time: 45m 10s\n; total filament weight [g] : 7.25';
  expect(gcodeStats(orca)).toMatchObject({ seconds: 2710, grams: 7.3 });
  const ofThree = `; total filament weight [g] : 8.38,2.60\n; filament: 1,3\n; filament_type = PLA;PLA;PETG\n; filament_colour = #FF0000;#00FF00;#0000FF`;
  expect(gcodeStats(ofThree).colors).toEqual([
    { color: '#ff0000', material: 'PLA', grams: 8.4 },
    { color: '#0000ff', material: 'PETG', grams: 2.6 },
  ]);
  expect(gcodeStats('G28')).toEqual({ seconds: null, grams: null, colors: [] });
});

test('the time and the filament are read from the metadata of binary G-code', () => {
  const block = (type: number, text: string, packed = false) => {
    const data = packed ? deflateSync(text) : Buffer.from(text);
    const head = Buffer.alloc((packed ? 12 : 8) + (type === 5 ? 6 : 2));
    head.writeUInt16LE(type, 0);
    head.writeUInt16LE(packed ? 1 : 0, 2);
    head.writeUInt32LE(text.length, 4);
    if (packed) head.writeUInt32LE(data.length, 8);
    return Buffer.concat([head, data, Buffer.alloc(4)]);
  };
  const file = join(tempDir(), 'x.bgcode');
  const pieces = [
    Buffer.from('GCDE\x01\0\0\0\x01\0', 'latin1'),
    block(3, 'filament used [g]=12.345\nestimated printing time (normal mode)=2h 5m 7s\n'),
    block(5, 'picture'),
    block(2, 'filament_colour=#FF0000\nfilament_type=PETG\n', true),
    block(1, 'filament used [g]=99'),
  ];
  writeFileSync(file, Buffer.concat(pieces));
  expect(sliceStats(file)).toEqual({
    seconds: 7507,
    grams: 12.3,
    colors: [{ color: '#ff0000', material: 'PETG', grams: 12.3 }],
  });
});

test('a file of a gigabyte is read within a second', () => {
  const file = join(tempDir(), 'big.gcode');
  const fd = openSync(file, 'w');
  writeSync(fd, COMMENTS, 2 ** 30 - COMMENTS.length);
  closeSync(fd);
  const time = cpuTime(() => expect(sliceStats(file)).toMatchObject({ seconds: 7507, grams: 12.3 }));
  expect(time).toBeLessThan(1000);
});

describe('a sliced 3MF', () => {
  const INFO = `<config><plate><metadata key="prediction" value="7507"/><metadata key="weight" value="12.34"/>
    <filament id="1" type="PLA" color="#ABCDEFFF" used_m="1" used_g="10.0"/><filament id="2" used_g="0"/>
    <filament id="3" used_g="2.34" /></plate></config>`;
  const made = (entries: Record<string, string>) => {
    const file = join(tempDir(), 'x.gcode.3mf');
    writeFileSync(
      file,
      zip(Object.entries(entries).map(([name, text]) => ({ name, data: Buffer.from(text) }))),
    );
    return file;
  };
  const PLATE = { 'Metadata/plate_1.gcode': 'G28' };

  test('has its time, and each filament with its color', () => {
    expect(sliceStats(made({ ...PLATE, 'Metadata/slice_info.config': INFO }))).toEqual({
      seconds: 7507,
      grams: 12.3,
      colors: [
        { color: '#abcdef', material: 'PLA', grams: 10 },
        { color: null, material: null, grams: 2.3 },
      ],
    });
    expect(sliceStats(made(PLATE))).toEqual({ seconds: null, grams: null, colors: [] });
  });

  test('with several plates answers for the first one, which is printed', () => {
    const other = '<plate><metadata key="weight" value="99"/><filament id="1" used_g="99"/></plate></config>';
    const file = made({
      'Metadata/plate_10.gcode': 'G28',
      'Metadata/plate_2.gcode': 'G28',
      'Metadata/slice_info.config': INFO.replace('</config>', other),
    });
    expect(plateToPrint(file)).toBe('Metadata/plate_2.gcode');
    const { colors, ...others } = sliceStats(file);
    expect(others).toEqual({ seconds: 7507, grams: 12.3, plates: 2 });
    expect(colors).toHaveLength(2);
  });

  test.each([
    ['a model nobody sliced', { '3D/3dmodel.model': 'x' }, "didn't make a printable file"],
    [
      'one that unpacks to more than it may',
      { ...PLATE, 'Metadata/slice_info.config': ' '.repeat(2 ** 21) },
      'too big',
    ],
  ])('%s is refused', (_what, entries, sentence) => {
    expect(() => sliceStats(made(entries))).toThrow(sentence);
  });
  test('a damaged one is refused', () => {
    const file = made({ ...PLATE, 'Metadata/slice_info.config': 'x'.repeat(200) });
    const bytes = readFileSync(file);
    const packed = bytes.indexOf('slice_info.config') + 'slice_info.config'.length;
    writeFileSync(file, bytes.fill(0xff, packed, packed + 4));
    expect(() => sliceStats(file)).toThrow("The sliced file can't be read.");
  });
  test('a file that is no zip file is refused', () => {
    const file = join(tempDir(), 'x.3mf');
    for (const bytes of ['PK', 'x'.repeat(500), `${'x'.repeat(50)}PK\x05\x06${'\xff'.repeat(18)}`]) {
      writeFileSync(file, bytes, 'latin1');
      expect(() => sliceStats(file)).toThrow("The sliced file can't be read.");
    }
  });
});
