import type { Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import type { OrderFile, Plate, ShopOrder } from './book.js';
import { isReprintOf, rootOf } from './plate_id.js';
import { unseenOf, withUnseen } from './plates.js';
import { lastPrintOf, runningPrints, withoutFinishing } from './stock_entries.js';

type Entries = ShopOrder['used'];

const firstPlateId = ({ plates }: OrderFile): string => rootOf(plates[0]?.id ?? '');
const byId = (a: Plate, b: Plate): number => (a.id < b.id ? -1 : 1);

/**
 * Merges the print files of one order on two computers. If these are two different files, the one stays that was
 * begun first, or that was made to replace that one. Plates of the other file stay as `extra` while they are being
 * printed: their prints still have to enter what they use.
 *
 * `entries`: what the prints of both computers used. `isOther`: the other file was printed too, by a computer that
 * didn't know the one that stays.
 */
export function mergePrintFiles(
  a: ShopOrder,
  b: ShopOrder,
  entries: Entries,
): { file: OrderFile | null; isOther: boolean } {
  if (!a.file || !b.file) return { file: a.file ?? b.file, isOther: false };
  const [winner, loser] = isBetter(b.file, a.file) ? [b, a] : [a, b];
  const { again, ...file } = winner.file!;
  // `again` is set while something is printed once more for a sent order. The order's next step removes it. So if only
  // one computer has it for the same file, the order has taken that step on the other one.
  const isStillAgain =
    again === true && (firstPlateId(a.file) !== firstPlateId(b.file) || a.file.again === b.file.again);
  const isRunning = (plate: Plate) => runningPrints(plate, entries).length > 0;
  const othersPlates = loser.file!.plates;
  const plates = file.plates.map((plate) => {
    const rival = othersPlates.find(({ id }) => rootOf(id) === rootOf(plate.id));
    return mergedPlate(plate, rival ?? plate, entries);
  });
  const roots = new Set(plates.map(({ id }) => rootOf(id)));
  const isSameFile = othersPlates.some(({ id, extra }) => !extra && roots.has(rootOf(id)));
  const onlyOthers = othersPlates.filter(({ id }) => !roots.has(rootOf(id)));
  const othersPrints = [
    ...Object.keys(withoutFinishing(loser).used),
    ...onlyOthers.flatMap((plate) => runningPrints(plate, entries)),
  ];
  const extras = [
    ...plates.filter(({ extra }) => extra),
    ...onlyOthers.map((plate) => mergedPlate({ ...plate, extra: true }, plate, entries)),
  ];
  return {
    file: {
      ...file,
      ...(isStillAgain && { again }),
      plates: [...plates.filter(({ extra }) => !extra), ...extras.filter(isRunning).sort(byId)],
    },
    isOther: !isSameFile && othersPrints.some((print) => !(print in winner.used)),
  };
}

/** Returns the plate from the computer that is further with it, and adds all of its prints that are still running. */
function mergedPlate(plate: Plate, rival: Plate, entries: Entries): Plate {
  const { alsoPrints: _, extra: __, unseen: ___, ...best } = isFurther(rival, plate, entries) ? rival : plate;
  const running = new Set([...runningPrints(plate, entries), ...runningPrints(rival, entries)]);
  // While a plate is being printed, its `print` must be one that hasn't ended.
  const last = [...running].sort().at(-1);
  if (best.state === 'printing' && last && !running.has(lastPrintOf(best))) best.print = last;
  running.delete(best.print ?? '');
  const merged: Plate = {
    ...best,
    ...(running.size > 0 && { alsoPrints: [...running].sort() }),
    ...(plate.extra && { extra: true }),
  };
  const unseen = [plate, rival].flatMap((side) => (side.id === best.id && unseenOf(side)) || []);
  return withUnseen(merged, unseen.sort()[0]);
}

/** Whether the first file stays, and not the second. A file keeps the `begun` of the one that it replaced. */
function isBetter(a: OrderFile, b: OrderFile): boolean {
  const ranks = (file: OrderFile) => {
    const { begun = Infinity, earlier } = file;
    return [
      begun,
      earlier?.[0]?.id ?? firstPlateId(file),
      -(earlier?.length ?? 0),
      firstPlateId(file),
      canonical(file as unknown as Json),
    ];
  };
  const [x, y] = [ranks(a), ranks(b)];
  const i = x.findIndex((part, place) => part !== y[place]);
  return i >= 0 && x[i]! < y[i]!;
}

/** Whether the first of two records of a plate is the one to keep. */
function isFurther(a: Plate, b: Plate, entries: Entries): boolean {
  if (a.id !== b.id) return isReprintOf(a.id, b.id);
  const progress = (plate: Plate): number => {
    if (plate.state === 'printing') return runningPrints(plate, entries).length > 0 ? 3 : 1;
    if (plate.state === 'todo') return Number(plate.sliced !== null) / 2;
    return plate.state === 'printed' ? 4 : 2 + Number(plate.state === 'unknown') / 2;
  };
  const content = (plate: Plate) =>
    canonical({ ...plate, alsoPrints: undefined, unseen: undefined, extra: undefined } as unknown as Json);
  return progress(a) !== progress(b) ? progress(a) > progress(b) : content(a) > content(b);
}
