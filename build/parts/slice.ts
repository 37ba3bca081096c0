/*
 * Runs the external slicer on one file with fixed print settings and picks the telling lines from
 * its output. A failed run doesn't reject, but comes back as text in the same list.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { realSlicer } from '../../src/engine/fixtures/real_slicer.js';

const run = promisify(execFile);

const COMMON = [
  ['--layer-height', '0.2'],
  ['--nozzle-diameter', '0.4'],
  ['--filament-diameter', '1.75'],
  ['--bed-shape', '0x0,256x0,256x256,0x256'],
  ['--center', '128,128'],
  ['--max-print-height', '256'],
].flat();

/**
 * Slices a file and returns the slicer's warnings: repaired meshes, floating pieces, walls that are too thin to
 * print.
 */
export async function slicedWithout(file: string): Promise<string[]> {
  const args = ['--export-gcode', ...COMMON, '--output', `${file}.gcode`, file];
  try {
    // Output beyond 64 MiB makes the run fail and ends in the catch.
    const { stdout, stderr } = await run(realSlicer(), args, { maxBuffer: 1 << 26 });
    const lines = `${stdout}\n${stderr}`.split('\n');
    return lines.filter((l) => /repair|issue|warning|floating|collaps|adhesion|outside|error/i.test(l));
  } catch (error) {
    // This is one entry, so a failure never looks like an empty list.
    return [error instanceof Error ? error.message.split('\n').slice(-3).join(' ') : String(error)];
  }
}
