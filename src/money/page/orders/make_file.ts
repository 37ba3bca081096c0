import { inside, listed } from '../../../base/core/listed.js';
import { PlainError } from '../../../base/core/plain_error.js';
import type { Failure } from '../../../base/core/result.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import type { PrinterCalls, PrintPreset } from '../../../printer/core/channels.js';
import { checkPreset, MATERIALS, QUALITIES, STRENGTH, SUPPORTS } from '../../../printer/core/tables.js';
import { UNSUPPORTED } from '../../../printer/core/words.js';
import { onPlates } from '../../../studio/page/api.js';
import { filamentFor, layoutOf, nextPlate } from '../../core/plates.js';
import { madeForPieces, materialsOf } from '../../core/made_for.js';
import { back, changesSaved, orderOf, printerOf, reload, shop, ST } from '../state.js';
import { makePieces } from './make_pieces.js';
import { orThrow } from './or_throw.js';
import { runJob, type OnProgress } from './work.js';

const printer = calls<PrinterCalls>('printer');

/** Time between two attempts while the slicer is busy with another file. */
const RETRY_MS = 2000;

/**
 * Makes the order's print file: all its pieces, laid out on plates. If the order's printer is known, the first plate
 * is also sliced.
 */
export async function makeFile(id: string): Promise<void> {
  if (!orderOf(id) || ST.work.get(id)?.is === 'busy') return;
  await runJob(id, 'Getting the designs ready…', "The file couldn't be made.", async (onProgress) => {
    await changesSaved();
    const order = orderOf(id);
    if (!order) throw new PlainError("That order isn't in your list anymore.");
    const { pieces, doubts } = await makePieces(order, onProgress);
    // The seller may have picked another printer while the pieces were made.
    const layout = layoutOf(orderOf(id) ?? order, shop().printers);
    const notArranged = "The pieces couldn't be arranged on the plate.";
    const { filaments } = orThrow(await attempt(back.order_filaments(id, pieces)), notArranged);
    const toArrange = filaments.map(({ piece, ...filament }) => {
      const { stl, colored, title } = pieces[piece]!;
      return { stl, colored, name: title, ...filament };
    });
    const { plates } = orThrow(await onPlates(toArrange, layout, onProgress), notArranged);
    // Records the 3D files that the plates were made from. `shop()` may already have newer ones, if the seller picked
    // another file while the plates were laid out. The order must then count as outdated.
    const used = pieces.flatMap(({ code, productId, stl }) =>
      code === null && productId !== null ? { id: productId, model: stl } : [],
    );
    const madeFor = madeForPieces(order, pieces, used);
    orThrow(await attempt(back.order_file(id, plates, madeFor, order.status)), "The file couldn't be made.");
    await reload();
    return [...doubts, (await sliceNext(id, onProgress)).note].filter(Boolean).join(' ');
  });
}

/** Slices the next plate of an existing print file, e.g. after the seller has picked another printer. */
export async function sliceFile(id: string): Promise<void> {
  const plate = nextPlate(orderOf(id)?.file ?? null);
  if (!plate || ST.work.get(id)?.is === 'busy') return;
  const defaultError = "Slicing didn't work.";
  await runJob(id, 'Slicing…', defaultError, async (onProgress) => {
    orThrow(await attempt(back.plate_job(id, plate.id)), defaultError);
    return (await sliceNext(id, onProgress)).note;
  });
}

interface Slice {
  sliced?: true;
  /** Why the print may fail. The note begins with it. */
  risk?: string;
  /** A message for the seller, e.g. why the file couldn't be sliced. The seller's own slicer can still open it. */
  note: string;
}

/** Returns the reason why a sliced file's print may fail. Empty if the slicer gave no such warning. */
export const riskOf = ({ gap, unsupported }: { gap?: string; unsupported?: boolean }): string =>
  gap ?? (unsupported ? `${UNSUPPORTED}: open it in your slicer to print it with supports.` : '');

export async function sliceNext(id: string, onProgress: OnProgress): Promise<Slice> {
  await changesSaved();
  const order = orderOf(id);
  const plate = nextPlate(order?.file ?? null);
  if (!order || !plate?.stl) throw new PlainError("That order isn't in your list anymore.");
  const chosen = printerOf(order);
  const { printer: model, bed } = chosen?.preset ?? {};
  if (!chosen || !model)
    return {
      note:
        shop().printers.length > 0
          ? 'Pick a printer for this order to slice it too.'
          : 'The print file is ready: open it in your slicer, or save a printer in 3D Workshop > Print to send files from here.',
    };
  const presets = orThrow(await attempt(printer.presets()), "Slicing didn't work.");
  // A plate has no material if its product had no recipe when the file was made. The recipe may have been added
  // since.
  const [orderMaterial = '', ...others] = materialsOf(order.items, shop());
  const needed = plate.material || (others.length === 0 ? orderMaterial : '');
  const filament = needed ? filamentFor(needed, presets.materials) : presets.last.material;
  if (!filament)
    return {
      note: `Pelmora has no slicer settings for ${needed}. The print file is ready: open it in your slicer.`,
    };
  const fit = await attempt(printer.about(plate.stl, bed));
  if (fit.ok && fit.over)
    return {
      note: `It's ${fit.over} for ${chosen.name}. To split it, make the file again. Or pick a larger printer.`,
    };
  onProgress(`Slicing for ${chosen.name}…`);
  const preset = { ...presets.last, printer: model, material: filament };
  const request = {
    files: [plate.stl],
    preset,
    ...(bed && { plate: bed }),
    title: `order-${order.ref || 'file'}`,
    once: true,
  };
  const answer = await sliceWhenFree(request, onProgress);
  if (!answer.ok) return { note: whyNotSliced(answer, chosen.name) };
  const { job, grams, seconds, note } = answer;
  const material = needed || (presets.materials.find(({ id }) => id === filament)?.name ?? '');
  const sliced = { job, grams, seconds, material };
  orThrow(await attempt(back.plate_sliced(id, plate.id, sliced)), "Slicing didn't work.");
  const settings = unusualSettings(presets.last, needed);
  const settingsNote = settings && `Sliced as last chosen in the 3D Workshop: ${settings}.`;
  const risk = riskOf(answer);
  return { sliced: true, risk, note: [risk, note, settingsNote].filter(Boolean).join(' ') };
}

/** Slices a file. If the slicer is busy with another one, this waits for its end. */
async function sliceWhenFree(request: Parameters<typeof printer.slice>[0], onProgress: OnProgress) {
  for (;;) {
    const answer = await attempt(printer.slice(request));
    if (answer.ok || !('code' in answer) || answer.code !== 'BUSY') return answer;
    onProgress('Waiting for another file to be sliced…');
    await new Promise((done) => setTimeout(done, RETRY_MS));
  }
}

function whyNotSliced({ error, code }: Failure & { code?: string }, printerName: string): string {
  if (code === 'TOO_MANY')
    return `These pieces need more than one plate on ${printerName}. Make the file again: it is laid out for ${printerName} then. Or pick a larger printer.`;
  const hasNoSlicer = code === 'NO_SLICER' || code === 'OLD_SLICER';
  const reason = error || 'Something went wrong.';
  return `${hasNoSlicer ? '' : "Slicing didn't work: "}${reason} The print file is ready: open it in your slicer.`;
}

/**
 * Returns the unusual slicer settings that were last chosen in the 3D Workshop, e.g. "fast and brim". This print uses
 * them too, although the owner may have chosen them only for a quick test.
 */
function unusualSettings(
  { material, quality, supports, strength, brim }: PrintPreset,
  needed: string,
): string {
  const defaults = checkPreset(null);
  const names = [
    !needed && material !== defaults.material && MATERIALS[material]!.name,
    quality !== defaults.quality && QUALITIES[quality]!.name,
    supports !== defaults.supports && SUPPORTS[supports]!.name,
    strength !== defaults.strength && STRENGTH[strength]!.name,
    brim && 'Brim',
  ];
  return listed(names.filter((name) => name !== false).map(inside));
}
