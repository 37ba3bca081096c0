import { sysText } from '../../base/core/system_words.js';
import { chmod, copyFile, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ModuleContext } from '../../base/back/context.js';
import { isFile } from '../../base/back/is_file.js';
import { fsPlain } from '../../base/back/plain_errors.js';
import { wasStopped } from '../../base/back/stopped.js';
import { OWNER } from '../../base/back/work_folder.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { detectSlicers, fileSlug, sessionOf, slicersOf } from '../../editor/back/api.js';
import { isSpread } from '../../editor/core/on_plate.js';
import { readStl } from '../../editor/core/stl.js';
import { whyMissing } from '../../sync/back/api.js';
import { laidOf, tooLarge } from '../../workshop/core/fit.js';
import {
  PRINTER_PROGRESS,
  type Family,
  type Named,
  type PrintPreset,
  type Sliced,
} from '../core/channels.js';
import { hasJoints } from '../core/joints.js';
import { needsOfStl, type SliceNeed } from '../core/needs.js';
import type { Printable } from '../core/printable.js';
import { checkPlate, checkPreset, type PrinterModel } from '../core/tables.js';
import type { SliceStats } from './api.js';
import { LIM } from './limits.js';
import { beginsInMidAir } from './mid_air.js';
import { ontoPlate } from './one_plate.js';
import type { PrintJobs } from './print_jobs.js';
import { runSlicer, slicingStopped } from './run_slicer.js';
import type { SavedPrinters } from './saved_printers.js';
import { bambuStats, endsOf, gcodeStats, sliceStats } from './sliced_file.js';
import { EDGE_ROOM, bambuJson, prusaIni, slicerLacksPrinter } from './slicer_settings.js';
import { UserError } from './user_error.js';

type Context = Pick<ModuleContext, 'app' | 'edits' | 'inModels' | 'log' | 'toWin'>;

interface CliSlicer extends Named {
  family: Family;
  exe: string;
  /** The program and its first arguments. `dir` is the folder that it has to read and write. */
  start: (dir: string) => [program: string, ...args: string[]];
}

interface SliceAnswer extends Sliced, Omit<SliceStats, 'colors'> {
  needs: SliceNeed[];
  unsupported: boolean;
  gap?: string;
  slicer: string;
  printer: string;
  note: string | null;
}

const FRESH = 60_000;
const FAMILIES: Record<string, Family | undefined> = { prusa: 'fff', bambu: 'bambu', orca: 'bambu' };

/** Makes print files with a slicer that the owner has installed, one at a time. */
export class Slicing {
  private running: AbortController | null = null;
  private found: { at: number; list: CliSlicer[] } | null = null;

  constructor(
    private readonly ctx: Context,
    private readonly saved: SavedPrinters,
    private readonly jobs: PrintJobs,
  ) {}

  async slicers(fresh = false): Promise<CliSlicer[]> {
    if (!fresh && this.found && Math.abs(Date.now() - this.found.at) < FRESH) return this.found.list;
    const found = await detectSlicers(slicersOf(this.ctx)).catch(() => []);
    const list = found.flatMap(({ id, name, exe, how }) => {
      const family = FAMILIES[id];
      if (!family) return [];
      const start: CliSlicer['start'] = (dir) =>
        how === 'flatpak'
          ? // A Flatpak sees only the folders that are passed in, and would go on running after Pelmora is gone.
            ['flatpak', 'run', '--die-with-parent', `--filesystem=${dir}`, basename(exe)]
          : [id === 'prusa' ? consoleOf(exe) : exe];
      return [{ id, name, family, exe, start }];
    });
    this.found = { at: Date.now(), list };
    return list;
  }

  /** False when nothing is being sliced. */
  stop(): boolean {
    this.running?.abort(slicingStopped());
    return this.running !== null;
  }

  async slice(request: unknown): Promise<SliceAnswer> {
    if (this.running) throw new UserError('A slice is already running.', { code: 'BUSY' });
    this.running = new AbortController();
    try {
      return await this.sliceNow(fields(request), this.running.signal);
    } finally {
      this.running = null;
    }
  }

  async about(stl: unknown, plate: unknown): Promise<Printable> {
    const bytes = await readFile(await this.stlOf([stl]));
    const { last, saved } = this.saved.preset();
    const bed = plate ? checkPlate(plate) : saved && this.saved.model(last.printer).bed;
    const needs = needsOfStl(bytes);
    if (!bed) return { needs, over: '' };
    const model = readStl(bytes);
    const over = tooLarge(bed, [laidOf(model)]);
    return { needs, over, ...(!over && isSpread(model, bed) && { spread: true }) };
  }

  private async sliceNow(request: Fields, signal: AbortSignal): Promise<SliceAnswer> {
    const preset = checkPreset(request.preset);
    const printer = this.saved.model(preset.printer, request.plate ? checkPlate(request.plate) : undefined);
    const slicer = await this.slicerFor(printer.family, request.slicer);
    const old = slicerLacksPrinter(slicer, printer);
    if (old) throw new UserError(old, { code: 'OLD_SLICER' });
    if (request.once !== true) this.saved.keepPreset(preset);

    const dir = await this.jobs.newFolder();
    try {
      // The owner may have clicked Stop while Pelmora looked for slicers.
      signal.throwIfAborted();
      const model = join(dir, 'model.stl');
      this.showProgress('Getting the model ready...');
      const ready = request.sid == null ? this.fromFiles(request, model) : this.fromEditor(request, model);
      await unlessStopped(ready, signal, () => dropFolder(dir));
      if ((await stat(model)).size > LIM.model) throw new UserError('The model is too big to slice here.');
      // If the model can't be read, the slicer says what is wrong with it.
      const needs = await readFile(model)
        .then(needsOfStl)
        .catch((): SliceNeed[] => []);
      const room = await ontoPlate(model, printer.bed, EDGE_ROOM);

      const kind = printer.family === 'bambu' ? '3mf' : 'gcode';
      const name = `${fileSlug(text(request.title), 40)}.${kind === '3mf' ? 'gcode.3mf' : 'gcode'}`;
      const { args, note } = await settingsFor(preset, printer, dir, name, model, room);
      signal.throwIfAborted();
      this.showProgress(`Slicing with ${slicer.name}...`);
      const [program, ...first] = slicer.start(dir);
      const ended = await runSlicer(program, [...first, ...args], dir, signal, (percent) =>
        this.showProgress(`Slicing with ${slicer.name}... ${percent}%`, percent),
      );
      const file = join(dir, name);
      const { seconds, grams } = await resultOf(file, ended, slicer.name);
      const gap = gapIn(ended.output);
      // Supports help neither against a gap nor if nothing holds the part.
      const mayHelp = preset.supports === 'off' && !gap && !needs.includes('hold');
      const unsupported = mayHelp && (await lacksSupports(ended.output, model, file));
      for (const leftover of await readdir(dir))
        if (leftover !== name && leftover !== OWNER)
          // A file that an antivirus still reads can't be deleted now. It is deleted with the folder.
          await rm(join(dir, leftover), { recursive: true, force: true }).catch(() => {});
      signal.throwIfAborted();
      const madeFor = { printer: preset.printer, bed: printer.bed };
      const job = this.jobs.add({ file, dir, kind, name, ...madeFor, gap, unsupported });
      const notes = { needs, unsupported, gap, note };
      return { ...job, slicer: slicer.name, printer: printer.name, seconds, grams, ...notes };
    } catch (error) {
      await dropFolder(dir);
      throw error;
    }
  }

  private async slicerFor(family: Family, wanted: unknown): Promise<CliSlicer> {
    const able = (await this.slicers()).filter((slicer) => slicer.family === family);
    const slicer = able.find(({ id }) => id === wanted) ?? able[0];
    if (slicer) return slicer;
    throw new UserError(
      family === 'bambu'
        ? sysText`Slicing for Bambu Lab printers here needs Bambu Studio or OrcaSlicer on this PC (both are free).`
        : sysText`Slicing here needs PrusaSlicer on this PC (it's free). Or use "Open in my slicer".`,
      { code: 'NO_SLICER' },
    );
  }

  private async fromEditor({ sid, base, ops, only }: Fields, model: string): Promise<void> {
    try {
      const session = sessionOf(this.ctx, sid);
      await session.exportStl(base, list(ops), model, Array.isArray(only) ? only : undefined);
    } catch (error) {
      if (error instanceof PlainError) throw error;
      if (wasStopped(error)) throw slicingStopped();
      this.ctx.log('slicing: model', error);
      throw new UserError(fsPlain(error) ?? "The model couldn't be made ready for slicing. Try again.");
    }
  }

  private async fromFiles({ files }: Fields, model: string): Promise<void> {
    await copyFile(await this.stlOf(files), model);
    // The copy of a read-only file is read-only too, but Pelmora may have to lay out its pieces anew.
    await chmod(model, 0o600);
  }

  /** Only accepts STL files, which hold just triangles. A 3MF can hold settings, even a program to run after slicing. */
  private async stlOf(files: unknown): Promise<string> {
    const paths = list(files).slice(0, 20);
    const usable = paths
      .map((file) => this.ctx.inModels(file))
      .filter((file) => file !== null && /\.stl$/i.test(file) && isFile(file)) as string[];
    if (!usable.length)
      throw new UserError(
        paths.some((file) => /\.3mf$/i.test(text(file)))
          ? 'This model has no STL file. Click Edit model, then make the print file from there.'
          : whyMissing(paths[0], 'This model has no printable file yet. Save it first.'),
      );
    if ((await stat(usable[0])).size > LIM.model)
      throw new UserError('The model file is too big to slice here.');
    return usable[0];
  }

  private showProgress(words: string, pct?: number): void {
    this.ctx.toWin(PRINTER_PROGRESS, { what: 'slice', text: words.slice(0, 120), pct });
  }
}

const dropFolder = (dir: string) => rm(dir, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});

/**
 * Waits for the engine's work, or until the owner clicks Stop. The engine itself can't be interrupted, so `clear` deletes
 * what it still makes after that.
 */
async function unlessStopped(work: Promise<void>, signal: AbortSignal, clear: () => unknown): Promise<void> {
  const stopped = new Promise<never>((_, fail) => {
    signal.addEventListener('abort', () => {
      fail(signal.reason as Error);
      void work.catch(() => {}).then(clear);
    });
  });
  await Promise.race([work, stopped]);
}

/** On Windows, PrusaSlicer has a second program without a window. Only that one reports its progress. */
function consoleOf(exe: string): string {
  const beside = join(dirname(exe), 'prusa-slicer-console.exe');
  return isFile(beside) ? beside : exe;
}

async function settingsFor(
  preset: PrintPreset,
  printer: PrinterModel,
  dir: string,
  result: string,
  model: string,
  room: number,
): Promise<{ args: string[]; note: string | null }> {
  if (printer.family === 'fff') {
    const ini = join(dir, 'settings.ini');
    await writeFile(ini, prusaIni(preset, room, printer));
    const [width, depth] = printer.bed;
    const place = ['--center', `${width / 2},${depth / 2}`, '--ensure-on-bed'];
    return {
      args: ['--export-gcode', '--load', ini, ...place, '--output', join(dir, result), model],
      note: null,
    };
  }
  const { note, ...presets } = bambuJson(preset, room);
  const path = (name: keyof typeof presets) => join(dir, `${name}.json`);
  for (const name of Object.keys(presets) as (keyof typeof presets)[])
    await writeFile(path(name), JSON.stringify(presets[name]));
  const args = [
    // Level 2 makes these slicers print their warnings.
    ['--debug', '2', '--slice', '0', '--arrange', '1'],
    ['--load-settings', `${path('machine')};${path('process')}`],
    ['--load-filaments', path('filament')],
    ['--outputdir', dir, '--export-3mf', result, model],
  ].flat();
  return { args, note };
}

/** A warning if the slicer left layers empty. The usual reason is a hole in the model's surface at that height. */
function gapIn(output: string): string | undefined {
  const [, from, to] = /Empty layer between (\d+)[\d.]* and (\d+)/.exec(output) ?? [];
  if (!from) return undefined;
  return (
    `Look at this before you print: between ${from} and ${to} mm up there is nothing to print, and what is above would hang in the air. ` +
    'If the model has holes there, click "Edit model", pick "Sculpt", then "Close holes", and make the file again.'
  );
}

/**
 * The slicers' warnings about parts with nothing below them: first PrusaSlicer's, then the others'. Their other warnings,
 * such as "Low bed adhesion", come for many models that print well.
 */
const FLOATING_PARTS =
  /Floating object part|Floating bridge anchors|Collapsing overhang|has floating (?:regions|cantilever)/;

/** Whether the model needs supports. Joints that print in place float too, but supports would lock them. */
async function lacksSupports(output: string, model: string, file: string): Promise<boolean> {
  const isJointed = () => readFile(model).then((bytes) => hasJoints(readStl(bytes)));
  if (FLOATING_PARTS.test(output) && !(await isJointed().catch(() => false))) return true;
  // PrusaSlicer doesn't warn about small parts. The other slicers do. The print file is good even if it can't be checked.
  return file.endsWith('.gcode') && beginsInMidAir(file).catch(() => false);
}

/** Looks at the file, not the exit code: slicers exit with 0 without a file, and with other codes after a good one. */
async function resultOf(
  file: string,
  { code, output }: { code: number | null; output: string },
  slicer: string,
): Promise<SliceStats> {
  const size = isFile(file) ? (await stat(file)).size : 0;
  if (size > LIM.upload) throw new UserError('The sliced file is too big.');
  // After a crash, the file breaks off before the print time and the weight, which come last.
  const whole = () => {
    if (code === 0 || file.endsWith('.3mf')) return true;
    const { seconds, grams } = gcodeStats(endsOf(file).tail);
    return seconds !== null || grams !== null;
  };
  if (size >= 20 && whole()) return file.endsWith('.3mf') ? bambuStats(file) : sliceStats(file);
  throw new UserError(
    /outside|print volume/i.test(output)
      ? "The model doesn't fit on this printer's plate. Make it smaller, or pick your printer."
      : `${slicer} couldn't slice this model. Use "Open in my slicer" to slice it there.`,
    { code: 'SLICE_FAILED' },
  );
}
