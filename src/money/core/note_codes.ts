import type { StandingCode } from '../../personalize/core/order_row.js';
import type { OrderItem } from './orders.js';

/** What a product is mostly made from; null where nobody knows yet. */
export type Habit = 'code' | 'file' | null;

/** One item of an order with all that says how it is printed. */
export interface Line {
  item: OrderItem;
  /** What the order and the shop call it. */
  names: string;
  /** Its product has a 3D file. */
  hasFile: boolean;
  habit: Habit;
  /** The item's own codes, and those of the order's note that are for it: they came later. */
  codes: StandingCode[];
  later: StandingCode[];
  /** The note says one of its own codes again, after another one. */
  isBack: boolean;
  /** The note says some of its own codes again, and nothing else. */
  isPartly: boolean;
}

/** Codes that are all the pieces of these items together, whichever is whose. */
export interface Joint {
  lines: readonly Line[];
  codes: readonly StandingCode[];
  /** Those of the items that could as well be printed as they are. */
  plain: readonly Line[];
}

export const isRead = ({ asks }: StandingCode): boolean => asks !== null;
export const sum = (codes: readonly StandingCode[]): number =>
  codes.reduce((all, { times }) => all + times, 0);
export const sold = (lines: readonly Line[]): number => lines.reduce((all, { item }) => all + item.qty, 0);
/** Nothing says how to print it. */
export const isBare = ({ hasFile, codes, later }: Line): boolean =>
  !hasFile && codes.length + later.length === 0;
export const fits = ({ design }: StandingCode, { names }: Line): boolean => isNamed(design, names);

/**
 * Finds the items that the note's codes are for, and gives them to those. `left`: codes that could belong to any of
 * several items.
 */
export function giveOut(
  lines: readonly Line[],
  noted: readonly StandingCode[],
): { joint: Joint | null; left: readonly StandingCode[] } {
  const fresh = newCodes(lines, noted);
  const joint = jointOf(lines, fresh.filter(isRead));
  if (joint) return { joint, left: [] };
  const [only, another] = lines;
  if (!only || another) return { joint, left: giveEach(lines, fresh) };
  only.later = fresh;
  return { joint, left: [] };
}

/** The note's codes that no item has. An item's code that can't be read gives way to the first of them that can. */
function newCodes(lines: readonly Line[], noted: readonly StandingCode[]): StandingCode[] {
  const said = noted.map(keyOf);
  const carried = new Set(lines.flatMap(({ codes }) => codes.map(keyOf)));
  const isNew = (code: StandingCode) => !carried.has(keyOf(code));
  const fresh = noted.filter(isNew);
  const afterNew = said.slice(noted.findIndex(isNew) + 1);
  for (const line of lines) {
    const own = line.codes.map(keyOf);
    line.isBack = own.some((code) => afterNew.includes(code));
    line.isPartly = fresh.length === 0 && line.isBack && !own.every((code) => said.includes(code));
  }
  for (const line of lines)
    line.codes = line.codes.map((code) => {
      const place = isRead(code) ? -1 : fresh.findIndex(isRead);
      return place < 0 ? code : fresh.splice(place, 1)[0]!;
    });
  return fresh;
}

const keyOf = ({ asks, code }: StandingCode): string => asks ?? code;

function jointOf(lines: readonly Line[], codes: readonly StandingCode[]): Joint | null {
  if (codes.length === 0) return null;
  const [only, another] = lines;
  const open = lines.filter((line) => line.codes.length === 0);
  if (only && !another) {
    const isUsual = only.hasFile && only.habit === 'file' && open.length > 0;
    // An older order's code, perhaps.
    return isUsual && !codes.some((code) => fits(code, only)) ? { lines, codes, plain: lines } : null;
  }
  // New names for all of one product, of which each has a line of its own.
  const isOne = open.length === 0 && lines.every(({ item }) => item.name === only?.item.name);
  if (isOne && sum(codes) === sold(lines)) return { lines, codes, plain: [] };

  // A product that no code speaks of is printed as it is, when the codes name their own items.
  const named = open.filter((line) => !line.hasFile || codes.some((code) => fits(code, line)));
  const wanted = codes.every((code) => named.some((line) => fits(code, line))) ? named : open;
  const covered = [wanted, open].find((some) => sum(codes) === sold(some));
  return covered ? { lines: covered, codes, plain: covered.filter((line) => !wanted.includes(line)) } : null;
}

/** Gives each code to the item that it fits, and the others to the only one that needs a code. Answers what is left. */
function giveEach(lines: readonly Line[], codes: readonly StandingCode[]): StandingCode[] {
  const open = lines.filter((line) => line.codes.length === 0);
  const left = codes.filter((code) => {
    const homes = (open.length > 0 ? open : lines).filter((line) => fits(code, line));
    const home = homes.find((line) => sum(line.later) < line.item.qty) ?? homes[0];
    // Two items of that design have their codes already: either could be meant.
    if (!home || (open.length === 0 && homes.length > 1)) return true;
    home.later.push(code);
    return false;
  });
  const [bare, another] = open.filter(isBare);
  if (!bare || another) return left;
  bare.later = left;
  return [];
}

const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);

/** Whether all words of the design's name stand in the other: "Name keychain" in "Personalized name keychains, oak". */
export function isNamed(design: string, name: string): boolean {
  const words = wordsOf(name);
  const wanted = wordsOf(design);
  return wanted.length > 0 && wanted.every((word) => words.some((one) => one.startsWith(word)));
}
