import { execFileSync } from 'node:child_process';
import {
  closeSync,
  existsSync,
  openSync,
  readdirSync,
  readFileSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { convert } from '../../src/editor/back/handoff.js';
import { inspect } from '../../src/models/back/import3d.js';
import type { Measured } from './cutlib.js';
import { pairs, timed } from './measure.js';

const RUNS = 3;
const MB = 1024 * 1024;
const FACET =
  'facet normal 0 0 1\nouter loop\nvertex 0.0 0.0 0.0\nvertex 1.0 0.0 0.0\nvertex 0.0 1.0 0.0\nendloop\nendfacet\n';

/**
 * Times the check of an STL file of nearly 300 MB, the largest size that can be opened. The file is written as text,
 * because only the first bytes of a binary file are checked.
 */
async function checked(dir: string): Promise<Measured> {
  const path = join(dir, 'large.stl');
  const piece = Buffer.from(FACET.repeat(Math.floor(MB / FACET.length)));
  const file = openSync(path, 'w');
  writeSync(file, 'solid large\n');
  for (let written = 0; written < 299 * MB; written += piece.length) writeSync(file, piece);
  closeSync(file);
  readFileSync(path);
  const pair = await pairs(RUNS, () => ({
    ms: timed(() => inspect(path)),
    bare: timed(() => readFileSync(path)),
  }));
  return { what: 'Check a 300 MB model', ...pair, than: 'reading the file' };
}

/** Writes a closed ring of 2 × sides × sides triangles as an STL file. */
export function ring(path: string, sides = 500): void {
  const [around, along] = [sides, sides];
  const place = (u: number, v: number) => {
    const [a, b] = [(2 * Math.PI * (u % around)) / around, (2 * Math.PI * (v % along)) / along];
    const r = 40 + 15 * Math.cos(b);
    return [r * Math.cos(a), r * Math.sin(a), 15 * Math.sin(b)];
  };
  const bytes = Buffer.alloc(84 + 50 * 2 * around * along);
  bytes.writeUInt32LE(2 * around * along, 80);
  let at = 84;
  const triangle = (...corners: number[][]) => {
    corners.flat().forEach((value, i) => bytes.writeFloatLE(value, at + 12 + 4 * i));
    at += 50;
  };
  for (let u = 0; u < around; u++)
    for (let v = 0; v < along; v++) {
      const [a, b, c, d] = [place(u, v), place(u + 1, v), place(u + 1, v + 1), place(u, v + 1)];
      triangle(a, b, c);
      triangle(a, c, d);
    }
  writeFileSync(path, bytes);
}

/** Where fetch_engine.sh installs the 3D engine and PrusaSlicer. */
const ENGINES = join(homedir(), '.cache', 'engine');

/** Converts STL to 3MF, compared with PrusaSlicer doing the same. Skipped without PrusaSlicer. */
async function converted(dir: string): Promise<Measured[]> {
  const slicerFolder =
    existsSync(ENGINES) && readdirSync(ENGINES).find((name) => name.startsWith('prusa-slicer'));
  if (!slicerFolder) {
    console.log("STL to 3MF: skipped, PrusaSlicer isn't installed");
    return [];
  }
  const slicer = join(ENGINES, slicerFolder, 'prusa-slicer');
  const stl = join(dir, 'ring.stl');
  ring(stl);
  const [ours, theirs] = ['ours.3mf', 'theirs.3mf'].map((name) => join(dir, name));
  const pair = await pairs(RUNS, () => ({
    ms: timed(() => convert({ stl, outPath: ours })),
    bare: timed(() => execFileSync(slicer, ['--export-3mf', '-o', theirs, stl], { stdio: 'ignore' })),
  }));
  return [{ what: 'STL of 25 MB to 3MF', ...pair, than: "PrusaSlicer's own" }];
}

export async function largeModels(dir: string): Promise<Measured[]> {
  return [await checked(dir), ...(await converted(dir))];
}
