import { sysText } from '../../base/core/system_words.js';
import { existsSync } from 'node:fs';
import { copyFile, readFile, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { answerPage, type ModuleContext } from '../../base/back/context.js';
import { isFile } from '../../base/back/is_file.js';
import { failure, plain, userErr, WHERE } from '../../base/back/plain_errors.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { piecesBeside } from '../../models/back/api.js';
import type { Size } from '../../models/core/model.js';
import { slicerBed } from '../../printer/back/api.js';
import { needsOfStl, type SliceNeed } from '../../printer/core/needs.js';
import { checkPlate } from '../../printer/core/tables.js';
import { whyMissing } from '../../sync/back/api.js';
import { SLICER, type SlicerAnswer } from '../core/channels.js';
import { isSpread } from '../core/on_plate.js';
import { readStl } from '../core/stl.js';
import type { Form } from '../core/threemf.js';
import { mtlOf, objColorCount, to3mfFile, type HandoffJob } from './handoff.js';
import { keepPrintFile, markFinished, PRINTABLE, slicerFile } from './handoff_files.js';
import { launchSlicer } from './launch.js';
import { sessionOf } from './open_sessions.js';
import { detectSlicers, SLICERS, slicersOf, type FoundSlicer, type SlicerIO } from './slicers.js';
import { PREFS_FILE } from '../../shell/core/data.js';

const CACHE_MS = 60_000;

type Context = Pick<ModuleContext, 'handle' | 'app' | 'edits' | 'inModels' | 'log' | 'prefs' | 'writeJSON'>;

/** Opens models in the owner's slicer. If none is installed, saves the print file in Documents instead. */
export function registerSlicers(ctx: Context, io: SlicerIO = slicersOf(ctx)): void {
  const converting = new Set<AbortController>();
  let slicerCache: { at: number; found: FoundSlicer[] } | null = null;

  async function slicerList(fresh: boolean): Promise<FoundSlicer[]> {
    if (!fresh && slicerCache && Math.abs(Date.now() - slicerCache.at) < CACHE_MS) return slicerCache.found;
    const found = await detectSlicers(io).catch((error: unknown) => {
      ctx.log('slicers', error);
      return [];
    });
    slicerCache = { at: Date.now(), found };
    return found;
  }

  /** Finds a slicer by its id. Uses the last search as long as the program is still there. */
  async function findSlicer(id: string): Promise<FoundSlicer | undefined> {
    const byId = (found: FoundSlicer[]) => found.find((slicer) => slicer.id === id);
    const known = byId(slicerCache?.found ?? []);
    return known && isFile(known.exe) ? known : byId(await slicerList(true));
  }

  answerPage(ctx, SLICER, {
    async list(fresh) {
      const found = await slicerList(Boolean(fresh));
      const pick = text(ctx.prefs().slicer);
      return {
        list: found.map(({ id, name, prefers }) => ({ id, name, prefers })),
        pick: found.some(({ id }) => id === pick) ? pick : null,
      };
    },
    pick(id) {
      if (!SLICERS.some((slicer) => slicer.id === id)) return { ok: false };
      try {
        ctx.writeJSON(PREFS_FILE, { ...ctx.prefs(), slicer: id });
        return { ok: true };
      } catch (error) {
        const sorry = "Your choice couldn't be kept. Try again, or restart Pelmora.";
        return { ok: false, error: userErr(ctx.log, 'slicer:pick', error, sorry, "the app's data folder") };
      }
    },
    open: async (given): Promise<SlicerAnswer> => {
      const request = fields(given);
      const slicer = request.slicer ? await findSlicer(text(request.slicer)) : undefined;
      if (request.slicer && !slicer)
        return { ok: false, error: sysText`That slicer isn't on this PC anymore. Pick another one.` };
      const title = (text(request.title) || 'model').slice(0, 80);
      const stop = new AbortController();
      converting.add(stop);
      let handedOver: PrintFile;
      try {
        handedOver = await (request.sid == null
          ? fromFiles(ctx, request, title, slicer, stop.signal)
          : fromEditor(ctx, request, title, slicer));
        // The owner may have pressed Stop before or after the conversion, which only notices it while it runs.
        stop.signal.throwIfAborted();
        markFinished(handedOver.file);
      } catch (error) {
        if (stop.signal.aborted) return { ok: false, stopped: true };
        const sorry = "The print file couldn't be made. Try again.";
        return failure(ctx.log, 'slicer file', error, { sorry, folder: WHERE });
      } finally {
        converting.delete(stop);
      }
      const { file, plates = 1, needs = [] } = handedOver;
      const more = { ...(plates > 1 && { plates }), ...(needs.length > 0 && { needs }) };
      if (!slicer) {
        const folder = join(ctx.app.path('documents'), 'Pelmora', 'Print files');
        const kept = await keepPrintFile(file, folder, title, {
          shared: ctx.prefs().sync === true,
          log: ctx.log,
        });
        const error = sysText`No slicer was found on this PC.`;
        return { ok: false, none: true, kept: kept.ok, file: kept.ok ? kept.file : file, error, ...more };
      }
      try {
        await launchSlicer(slicer, file);
      } catch (error) {
        ctx.log('slicer', error);
        return { ok: false, file, error: plain(error) };
      }
      ctx.log('slicer', 'opened in', slicer.id);
      return { ok: true, name: slicer.name, file, ...more };
    },
    stop() {
      for (const making of converting) making.abort();
    },
  });
}

/**
 * Returns the form of 3MF that the slicer reads best. Without a slicer, that is `ranges`: the owner may later open the
 * file in any slicer, and all of them can read this form.
 */
const formFor = (slicer?: FoundSlicer): Form => SLICERS.find(({ id }) => id === slicer?.id)?.form ?? 'ranges';

interface PrintFile {
  file: string;
  plates?: number;
  needs?: SliceNeed[];
}

const needsOf = (stl: string) =>
  readFile(stl)
    .then(needsOfStl)
    .catch((): SliceNeed[] => []);

const bedOf = (given: unknown): Size => (given ? checkPlate(given) : slicerBed());

/**
 * Whether Bambu Studio gets this STL instead of a 3MF. It warns about a 3MF without printer settings, and if we
 * included some, they would replace the owner's. So a model of one color stays an STL. If its loose things need
 * several plates, it has to be a 3MF, because an STL would keep them together as one object.
 */
async function isSentAsStl(stl: string, bed: Size, slicer?: FoundSlicer): Promise<boolean> {
  if (slicer?.id !== 'bambu') return false;
  try {
    return !isSpread(readStl(await readFile(stl)), bed);
  } catch {
    // The STL can't be read. The slicer will tell the owner why.
    return true;
  }
}

async function fromEditor(
  ctx: Context,
  { sid, base, ops = [], only, bed: given }: Fields,
  title: string,
  slicer?: FoundSlicer,
): Promise<PrintFile> {
  const bed = bedOf(given);
  const session = sessionOf(ctx, sid);
  const stl = slicerFile(title, 'stl');
  if (slicer?.prefers === 'stl') {
    await session.exportStl(base, ops, stl, only);
    return { file: stl, needs: await needsOf(stl) };
  }
  const { parts, apart } = await session.exportStl(base, ops, stl, only, { colors: true });
  const needs = await needsOf(stl);
  if (!parts && !apart && (await isSentAsStl(stl, bed, slicer))) return { file: stl, needs };
  const file = stl.replace(/stl$/, '3mf');
  const job = { ...(parts ? { parts } : { stl }), apart, bed, title, form: formFor(slicer) };
  try {
    // Runs as a step of the editor, so that the editor's Stop button ends the conversion, too.
    return { file, needs, plates: await session.stoppable((signal) => to3mfFile(job, file, signal)) };
  } finally {
    for (const left of [...(parts ?? []).map((part) => part.file), stl])
      await rm(left, { force: true }).catch(() => {});
  }
}

async function fromFiles(
  ctx: Context,
  { files, bed: given }: Fields,
  title: string,
  slicer: FoundSlicer | undefined,
  signal: AbortSignal,
): Promise<PrintFile> {
  const usable = list(files)
    .slice(0, 20)
    .map(ctx.inModels)
    .filter((file) => file !== null)
    // `original.*` is a copy of the file that the owner imported, which may be in another unit. The slicer gets the
    // saved model instead.
    .filter((file) => PRINTABLE.test(file) && !/^original\./i.test(basename(file)) && isFile(file));
  const first = (kind: string) => usable.find((file) => extname(file).toLowerCase() === `.${kind}`);
  const found = { threemf: first('3mf'), stl: first('stl'), obj: first('obj') };
  const source = found.stl ?? found.threemf ?? found.obj;
  if (!source)
    throw new PlainError(whyMissing(list(files)[0], 'This model has no printable file yet. Save it first.'));
  const bed = bedOf(given);
  const job = slicer?.prefers === 'stl' ? null : await jobOf(found, bed, slicer);
  if (job) {
    const file = slicerFile(title, '3mf');
    return { file, plates: await to3mfFile({ ...job, bed, title, form: formFor(slicer) }, file, signal) };
  }
  const file = slicerFile(title, extname(source).slice(1).toLowerCase());
  await copyFile(source, file);
  return { file };
}

/** Returns what to convert to 3MF, or null if the model's file can be used as it is. */
async function jobOf(
  { threemf, stl, obj }: { threemf?: string; stl?: string; obj?: string },
  bed: Size,
  slicer?: FoundSlicer,
): Promise<HandoffJob | null> {
  if (threemf) return { threemf };
  // If this folder exists, the model was cut into pieces: saving writes them there.
  const apart = existsSync(piecesBeside((stl ?? obj)!));
  if (obj !== undefined && objColorCount(obj) > 1) return { obj, mtl: mtlOf(obj), apart };
  return stl && (apart || !(await isSentAsStl(stl, bed, slicer))) ? { stl, apart } : null;
}
