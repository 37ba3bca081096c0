import { isFinished, isOpen, STATUSES, type OrderStatus } from './orders.js';

export interface Step {
  s: OrderStatus;
  at: number;
  /** It came from an orders file. */
  file?: true;
  /** Another computer took this step without knowing the one before it. */
  also?: true;
}

type History = readonly Step[];

export const stepKey = ({ s, at }: Step): string => `${s} ${at}`;

/**
 * Returns the steps that no computer has gone on from: the last one, and those that other computers took without
 * knowing it.
 */
const openSteps = (history: History): Step[] =>
  history.filter(({ also }, i) => also === true || i === history.length - 1);

const isShippedByFile = ({ s, file }: Step): boolean => s === 'shipped' && file === true;

/**
 * Ranks a step. A "shipped" from an orders file ranks just below "canceled", because the marketplace may not know yet
 * that the seller has canceled the order.
 */
const rankOf = (step: Step): number =>
  STATUSES.indexOf(isShippedByFile(step) ? 'cancelled' : step.s) - Number(isShippedByFile(step)) / 2;

const furthest = (steps: History): Step | undefined => steps.toSorted((a, b) => rankOf(b) - rankOf(a))[0];

const isBegun = (step: Step): boolean =>
  rankOf(step) >= STATUSES.indexOf('printing') && step.s !== 'cancelled' && !step.file;

/** Whether one computer canceled the order while another made or sent it, and neither knew of the other. */
export function isCanceledAndMade(history: History): boolean {
  const steps = openSteps(history);
  return steps.some(({ s }) => s === 'cancelled') && steps.some(isBegun);
}

/** Whether the seller canceled the order, and not just an orders file. */
export const isCanceledByHand = (history: History): boolean =>
  openSteps(history).some(({ s, file }) => s === 'cancelled' && !file);

/** Returns when the seller last moved a finished order back to be printed, such as to print a piece once more. */
export const reopenedAt = (history: History): number | undefined =>
  history.findLast(({ s }, i) => i > 0 && isOpen(s) && isFinished(history[i - 1]!.s))?.at;

function withoutAlso(step: Step): Step {
  const { also: _, ...rest } = step;
  return rest;
}

/**
 * Returns the history with one more step. Its time is always later than those before, even if a clock is wrong. It
 * replaces all steps that other computers had left open.
 */
export const nextStep = (history: History, step: Step): Step[] => [
  ...history.map(withoutAlso),
  { ...step, at: Math.max(step.at, (history.at(-1)?.at ?? 0) + 1) },
];

/**
 * Returns the steps of both computers. The status is the one that is furthest among the steps that no computer has
 * gone on from.
 */
export function mergeSteps(a: History, b: History): { status: OrderStatus | undefined; history: Step[] } {
  const replaced = new Set(
    [a, b].flatMap((history) => {
      const open = new Set(openSteps(history));
      return history.filter((step) => !open.has(step)).map(stepKey);
    }),
  );
  const steps = [...new Map([...a, ...b].map((step) => [stepKey(step), step])).values()]
    .toSorted((x, y) => x.at - y.at || STATUSES.indexOf(x.s) - STATUSES.indexOf(y.s))
    .map((step, i, all) => ({
      ...withoutAlso(step),
      ...(i < all.length - 1 && !replaced.has(stepKey(step)) && { also: true as const }),
    }));
  return { status: furthest(openSteps(steps))?.s, history: steps };
}
