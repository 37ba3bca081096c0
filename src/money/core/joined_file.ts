import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields, type Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import { isAgain, rootOf } from './plate_id.js';

const idOf = ({ id }: Fields): string => text(id);
const rootIn = (plate: Fields): string => rootOf(idOf(plate));
const platesOf = (file: unknown): Fields[] => list(fields(file).plates).map(fields);

/**
 * An order's print file as two computers have it, with what either has printed of it. Of two files the one stands that was
 * begun first, or was made in place of that one. `prints`: those of both that are over. `isOther`: the other file was printed
 * too, without knowing of the first.
 */
export function joinedFile(a: Fields, b: Fields, prints: Fields): { file: unknown; isOther: boolean } {
  if (!isRecord(a.file) || !isRecord(b.file)) return { file: a.file ?? b.file, isOther: false };
  const [first, second] = isBetter(b.file, a.file) ? [b, a] : [a, b];
  const [file, theirs] = [fields(first.file), platesOf(second.file)];
  const plates = platesOf(file).map((plate) => {
    const rival = theirs.find((one) => rootIn(one) === rootIn(plate));
    return rival && isFurther(rival, plate, prints)
      ? { ...rival, ...(plate.extra === true && { extra: true }) }
      : plate;
  });
  const known = new Set(plates.map(rootIn));
  const others = theirs.filter((plate) => !known.has(rootIn(plate)));
  const isSame = theirs.some((plate) => !plate.extra && known.has(rootIn(plate)));
  const theirPrints = [
    ...Object.keys(fields(second.prints)),
    ...others.filter(isPrinting).map(({ print }) => text(print)),
  ];
  return {
    file: {
      ...file,
      plates: [
        ...plates.filter((plate) => !plate.extra || isGoing(plate, prints)),
        // They are followed to their end: nobody else knows what they take.
        ...others.filter((plate) => isGoing(plate, prints)).map((plate) => ({ ...plate, extra: true })),
      ],
    },
    isOther: !isSame && theirPrints.some((print) => !(print in fields(first.prints))),
  };
}

const isPrinting = ({ state }: Fields): boolean => state === 'printing';
const isGoing = (plate: Fields, prints: Fields): boolean =>
  isPrinting(plate) && !(text(plate.print) in prints);

/** What was made in place of another file counts as begun when that was. */
function isBetter(a: Fields, b: Fields): boolean {
  const worth = (file: Fields) => {
    const own = rootIn(platesOf(file)[0] ?? {});
    const before = list(file.instead).map(text);
    return [Number(file.begun ?? Infinity), before[0] ?? own, -before.length, own, canonical(file as Json)];
  };
  const [x, y] = [worth(a), worth(b)];
  const i = x.findIndex((part, place) => part !== y[place]);
  return i >= 0 && x[i]! < y[i]!;
}

function isFurther(a: Fields, b: Fields, prints: Fields): boolean {
  if (idOf(a) !== idOf(b)) return isAgain(idOf(a), idOf(b));
  const far = (plate: Fields): number => {
    if (isPrinting(plate)) return isGoing(plate, prints) ? 3 : 1;
    return plate.state === 'printed' ? 4 : plate.state === 'todo' ? 0 : 2;
  };
  return far(a) !== far(b) ? far(a) > far(b) : canonical(a as Json) > canonical(b as Json);
}
