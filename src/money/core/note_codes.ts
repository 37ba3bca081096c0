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
  /** What its buyer wrote for it, in case that is no code. */
  words: string;
  /** The item's own codes, and those of the order's note that are likely for it: they came later. */
  own: StandingCode[];
  later: StandingCode[];
}

export const isRead = ({ asks }: StandingCode): boolean => asks !== null;
export const sum = (codes: readonly StandingCode[]): number =>
  codes.reduce((all, { times }) => all + times, 0);
export const isSame = (a: StandingCode, b: StandingCode): boolean =>
  (a.asks ?? a.code) === (b.asks ?? b.code);
export const codesOf = ({ own, later }: Line): StandingCode[] => [...own, ...later];

/**
 * Gives each of the note's codes to the item that it is most likely for, and answers those that seem to be for none.
 * It is a guess: among several items it only fills in the seller's question.
 */
export function giveOut(lines: readonly Line[], noted: readonly StandingCode[]): StandingCode[] {
  const fits = (code: StandingCode, { names, own }: Line) => isNamed(code.design, names) || isIn(code, own);
  const hasRoom = (line: Line) => codesOf(line).filter(isRead).length < line.item.qty;
  const isCoded = (line: Line) => codesOf(line).length > 0;
  const needs = (line: Line) =>
    hasRoom(line) && (isCoded(line) || !line.hasFile || line.habit === 'code' || line.words !== '');
  const alike = (code: StandingCode) => noted.filter((one) => isIn(code, [one])).length;
  /** The best reason first. */
  const reasons: ((code: StandingCode, line: Line) => boolean)[] = [
    (code, { own }) => own.some((one) => isSame(one, code)),
    (code, line) => fits(code, line) && hasRoom(line),
    (code, line) => fits(code, line) && line.later.length < line.item.qty,
    fits,
    (code, line) => needs(line) && (isCoded(line) ? isIn(code, line.later) : line.item.qty === alike(code)),
    (_, line) => needs(line),
    (code, { later }) => isIn(code, later),
    (_, line) => !isCoded(line) && line.habit !== 'file',
    (_, line) => isCoded(line),
  ];
  // Codes that name their item take their places before the others look for one.
  const isTold = (code: StandingCode) => Number(lines.some((line) => fits(code, line)));
  const left = noted
    .toSorted((a, b) => isTold(b) - isTold(a))
    .filter((code) => {
      const home = reasons.map((reason) => lines.find((line) => reason(code, line))).find(Boolean);
      home?.later.push(code);
      return !home;
    });
  for (const line of lines) line.later = noted.filter((code) => line.later.includes(code));
  return left;
}

/** Whether one of the codes is of the same design. */
const isIn = ({ design }: StandingCode, codes: readonly StandingCode[]): boolean =>
  design !== '' && codes.some((code) => code.design === design);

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
