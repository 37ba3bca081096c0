import { isMade, isOpen, STATUSES, type OrderStatus } from './orders.js';

/** One step that an order took. */
export interface Step {
  s: OrderStatus;
  at: number;
  /** An orders file told it. */
  file?: true;
  /** Another computer took it without knowing of the last one. */
  also?: true;
}

type History = readonly Step[];

export const stepKey = ({ s, at }: Step): string => `${s} ${at}`;

/** What an order stands on: its last step, and those that other computers took without knowing of it. */
const standing = (history: History): Step[] =>
  history.filter(({ also }, i) => also === true || i === history.length - 1);

const isSent = ({ s, file }: Step): boolean => s === 'shipped' && file === true;

/** How far it is. An orders file that has it as shipped may not know yet that the seller has canceled it. */
const placeOf = (step: Step): number =>
  STATUSES.indexOf(isSent(step) ? 'cancelled' : step.s) - Number(isSent(step)) / 2;

const furthest = (steps: History): Step | undefined => steps.toSorted((a, b) => placeOf(b) - placeOf(a))[0];

const isBegun = (step: Step): boolean =>
  placeOf(step) >= STATUSES.indexOf('printing') && step.s !== 'cancelled' && !step.file;

/** Whether one computer has canceled the order and another has made or sent it, neither knowing of the other. */
export function isCanceledAndMade(history: History): boolean {
  const steps = standing(history);
  return steps.some(({ s }) => s === 'cancelled') && steps.some(isBegun);
}

/** Whether the seller has canceled it, and not just a file. */
export const isCanceledByHand = (history: History): boolean =>
  standing(history).some(({ s, file }) => s === 'cancelled' && !file);

/** When its seller went on with an order that was printed, as to print a piece once more. */
export const reopenedAt = (history: History): number | undefined =>
  history.findLast(({ s }, i) => i > 0 && isOpen(s) && isMade(history[i - 1]!.s))?.at;

function alone(step: Step): Step {
  const { also: _, ...rest } = step;
  return rest;
}

/** The order with one step more. It is later than those before, whatever the clocks say, and decides what they left open. */
export const nextStep = (history: History, step: Step): Step[] => [
  ...history.map(alone),
  { ...step, at: Math.max(step.at, (history.at(-1)?.at ?? 0) + 1) },
];

/** The steps of both computers, and the furthest of those that nobody went on from. */
export function joinedSteps(a: History, b: History): { status: OrderStatus | undefined; history: Step[] } {
  const left = new Set(
    [a, b].flatMap((history) => {
      const on = new Set(standing(history));
      return history.filter((step) => !on.has(step)).map(stepKey);
    }),
  );
  const steps = [...new Map([...a, ...b].map((step) => [stepKey(step), step])).values()]
    .toSorted((x, y) => x.at - y.at || STATUSES.indexOf(x.s) - STATUSES.indexOf(y.s))
    .map((step, i, all) => ({
      ...alone(step),
      ...(i < all.length - 1 && !left.has(stepKey(step)) && { also: true as const }),
    }));
  return { status: furthest(standing(steps))?.s, history: steps };
}
