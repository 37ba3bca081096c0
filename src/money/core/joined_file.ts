import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields, type Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import type { Plate } from './book.js';
import { isAgain, rootOf } from './plate_id.js';
import { unseenOf, withUnseen } from './plates.js';
import { goingOf, printOf, unfinished } from './used.js';

const platesOf = (file: unknown): Plate[] => list(fields(file).plates) as Plate[];
const firstOf = (file: unknown): string => rootOf(platesOf(file)[0]?.id ?? '');

/**
 * An order's print file as two computers have it, with what either has printed of it. Of two files the one stands that was
 * begun first, or was made in place of that one. `used`: the entries of both. `isOther`: the other file was printed
 * too, without knowing of the first.
 */
export function joinedFile(a: Fields, b: Fields, used: Fields): { file: unknown; isOther: boolean } {
  if (!isRecord(a.file) || !isRecord(b.file)) return { file: a.file ?? b.file ?? null, isOther: false };
  const [first, second] = isBetter(b.file, a.file) ? [b, a] : [a, b];
  const { again, ...file } = fields(first.file);
  // One that is made once more for a parcel that was sent is so until a step is taken.
  const isOnceMore = again === true && (firstOf(a.file) !== firstOf(b.file) || a.file.again === b.file.again);
  const theirs = platesOf(second.file);
  const going = (plate: Plate) => goingOf(plate, used);
  /** The plate, or the same of the other computer where that is further, with all that either still prints of it. */
  const best = (plate: Plate, rival = plate): Plate => {
    const { alsoPrints: _, extra: __, unseen: ___, ...one } = isFurther(rival, plate, going) ? rival : plate;
    const also = new Set([...going(plate), ...going(rival)]);
    // A print that is over speaks for no plate that is still printed.
    const last = [...also].sort().at(-1);
    if (one.state === 'printing' && last && !also.has(printOf(one))) one.print = last;
    also.delete(one.print ?? '');
    const joined: Plate = {
      ...one,
      ...(also.size > 0 && { alsoPrints: [...also].sort() }),
      ...(plate.extra && { extra: true }),
    };
    const unseen = [plate, rival].flatMap((side) => (side.id === one.id && unseenOf(side)) || []);
    return withUnseen(joined, unseen.sort()[0]);
  };
  const plates = platesOf(file).map((plate) =>
    best(
      plate,
      theirs.find(({ id }) => rootOf(id) === rootOf(plate.id)),
    ),
  );
  const known = new Set(plates.map(({ id }) => rootOf(id)));
  const others = theirs.filter(({ id }) => !known.has(rootOf(id)));
  const isSame = theirs.some(({ id, extra }) => !extra && known.has(rootOf(id)));
  const theirPrints = [...Object.keys(fields(unfinished(second).used)), ...others.flatMap(going)];
  return {
    file: {
      ...file,
      ...(isOnceMore && { again }),
      plates: [
        ...plates.filter(({ extra }) => !extra),
        // They are followed to their end: nobody else knows what they take.
        ...[...plates.filter(({ extra }) => extra), ...others.map((plate) => best({ ...plate, extra: true }))]
          .filter((plate) => going(plate).length > 0)
          .sort((x, y) => (x.id < y.id ? -1 : 1)),
      ],
    },
    isOther: !isSame && theirPrints.some((print) => !(print in fields(first.used))),
  };
}

/** What was made in place of another file counts as begun when that was. */
function isBetter(a: Fields, b: Fields): boolean {
  const worth = (file: Fields) => {
    const before = list(file.earlier).map((one) => text(fields(one).id));
    return [
      Number(file.begun ?? Infinity),
      before[0] ?? firstOf(file),
      -before.length,
      firstOf(file),
      canonical(file as Json),
    ];
  };
  const [x, y] = [worth(a), worth(b)];
  const i = x.findIndex((part, place) => part !== y[place]);
  return i >= 0 && x[i]! < y[i]!;
}

function isFurther(a: Plate, b: Plate, going: (plate: Plate) => string[]): boolean {
  if (a.id !== b.id) return isAgain(a.id, b.id);
  const far = (plate: Plate): number => {
    if (plate.state === 'printing') return going(plate).length > 0 ? 3 : 1;
    if (plate.state === 'todo') return Number(plate.sliced !== null) / 2;
    return plate.state === 'printed' ? 4 : 2 + Number(plate.state === 'unknown') / 2;
  };
  const all = (plate: Plate) =>
    canonical({ ...plate, alsoPrints: undefined, unseen: undefined, extra: undefined } as unknown as Json);
  return far(a) !== far(b) ? far(a) > far(b) : all(a) > all(b);
}
