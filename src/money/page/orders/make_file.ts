import { inside, listed } from '../../../base/core/listed.js';
import { PlainError } from '../../../base/core/plain_error.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import type { PrinterCalls, PrintPreset } from '../../../printer/core/channels.js';
import { checkPreset, MATERIALS, QUALITIES, STRENGTH, SUPPORTS } from '../../../printer/core/tables.js';
import { UNSUPPORTED } from '../../../printer/core/words.js';
import { onPlates } from '../../../studio/page/api.js';
import { filamentFor, layoutOf, nextPlate, withMaterials } from '../../core/plates.js';
import { madeOf, materialsOf } from '../../core/made_for.js';
import { back, orderOf, printerOf, reload, settled, shop, ST } from '../state.js';
import { piecesOf } from './order_pieces.js';
import { wanted } from './wanted.js';
import { work, type Tell } from './work.js';

const printer = calls<PrinterCalls>('printer');

/** Between two tries while the slicer has other work, in milliseconds. */
const TURN = 2000;

/** Makes everything that the order needs into its print file, whose first plate is sliced where the printer is known. */
export async function makeFile(id: string): Promise<void> {
  if (!orderOf(id) || ST.work.get(id)?.is === 'busy') return;
  await work(id, 'Getting the designs ready…', "The file couldn't be made.", async (tell) => {
    await settled();
    const order = orderOf(id);
    if (!order) throw new PlainError("That order isn't in your list anymore.");
    const { pieces, doubts } = await piecesOf(order, tell);
    // Chosen while the pieces were made, perhaps.
    const layout = layoutOf(orderOf(id) ?? order, shop().printers);
    const named = withMaterials(pieces, shop()).map(({ title, ...piece }) => ({ ...piece, name: title }));
    const { plates } = wanted(
      await onPlates(named, layout, tell),
      "The pieces couldn't be arranged on the plate.",
    );
    // Not as the products are by now: another 3D file may have been picked while the plates were laid out.
    const used = pieces.flatMap(({ code, productId, stl }) =>
      code === null && productId !== null ? { id: productId, model: stl } : [],
    );
    const made = madeOf(order, pieces, used);
    wanted(await attempt(back.order_file(id, plates, made, order.status)), "The file couldn't be made.");
    await reload();
    return [...doubts, (await sliceNext(id, tell)).note].filter(Boolean).join(' ');
  });
}

/** Slices the next plate for the order's printer, which was chosen later or changed. */
export async function sliceFile(id: string): Promise<void> {
  const plate = nextPlate(orderOf(id)?.file ?? null);
  if (!plate || ST.work.get(id)?.is === 'busy') return;
  const sorry = "Slicing didn't work.";
  await work(id, 'Slicing…', sorry, async (tell) => {
    wanted(await attempt(back.plate_job(id, plate.id)), sorry);
    return (await sliceNext(id, tell)).note;
  });
}

interface Slice {
  sliced?: true;
  /** What the seller should know, as why it couldn't be sliced: their own slicer can open the file still. */
  note: string;
}

export async function sliceNext(id: string, tell: Tell): Promise<Slice> {
  await settled();
  // Chosen while the pieces were made, perhaps.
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
  const presets = wanted(await attempt(printer.presets()), "Slicing didn't work.");
  // A recipe may have come after the file.
  const [only = '', ...others] = materialsOf(order.items, shop());
  const needed = plate.material || (others.length === 0 ? only : '');
  const filament = needed ? filamentFor(needed, presets.materials) : presets.last.material;
  if (!filament)
    return {
      note: `Pelmora has no slicer settings for ${needed}. The print file is ready: open it in your slicer.`,
    };
  const about = await attempt(printer.about(plate.stl, bed));
  if (about.ok && about.over)
    return {
      note: `It's ${about.over} for ${chosen.name}. To split it, make the file again. Or pick a larger printer.`,
    };
  tell(`Slicing for ${chosen.name}…`);
  const preset = { ...presets.last, printer: model, material: filament };
  const request = {
    files: [plate.stl],
    preset,
    ...(bed && { plate: bed }),
    title: `order-${order.ref || 'file'}`,
    once: true,
  };
  let answer = await attempt(printer.slice(request));
  while (!answer.ok && 'code' in answer && answer.code === 'BUSY') {
    tell('Waiting for another file to be sliced…');
    await new Promise((done) => setTimeout(done, TURN));
    answer = await attempt(printer.slice(request));
  }
  if (answer.ok) {
    const { job, grams, seconds, unsupported, gap, note } = answer;
    const material = needed || (presets.materials.find(({ id }) => id === filament)?.name ?? '');
    const sliced = { job, grams, seconds, material };
    wanted(await attempt(back.plate_sliced(id, plate.id, sliced)), "Slicing didn't work.");
    const choices = unusual(presets.last, needed);
    const how = choices && `Sliced as last chosen in the 3D Workshop: ${choices}.`;
    const warning =
      gap ?? (unsupported && `${UNSUPPORTED}: open it in your slicer to print it with supports.`);
    return { sliced: true, note: [warning, note, how].filter(Boolean).join(' ') };
  }
  const why = answer.error || 'Something went wrong.';
  const code = 'code' in answer ? answer.code : undefined;
  if (code === 'TOO_MANY')
    return {
      note: `These pieces need more than one plate on ${chosen.name}. Make the file again: it is laid out for ${chosen.name} then. Or pick a larger printer.`,
    };
  const none = code === 'NO_SLICER' || code === 'OLD_SLICER';
  return {
    note: `${none ? '' : "Slicing didn't work: "}${why} The print file is ready: open it in your slicer.`,
  };
}

/** What orders are sliced with because it was last chosen in the 3D Workshop: perhaps for a quick trial. */
function unusual({ material, quality, supports, strength, brim }: PrintPreset, needed: string): string {
  const usual = checkPreset(null);
  const names = [
    !needed && material !== usual.material && MATERIALS[material]!.name,
    quality !== usual.quality && QUALITIES[quality]!.name,
    supports !== usual.supports && SUPPORTS[supports]!.name,
    strength !== usual.strength && STRENGTH[strength]!.name,
    brim && 'Brim',
  ];
  return listed(names.filter((name) => name !== false).map(inside));
}
