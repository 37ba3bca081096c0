import { fields, list } from '../../base/core/read.js';
import { stepKey, type Step } from './history.js';
import { isBefore } from './orders.js';

const stepsOf = (order: object | null): Step[] => list(fields(order).history) as Step[];

/**
 * Returns why an order must not be printed on this computer, or an empty string if it may. `there` is the order as
 * another computer has it.
 */
export function progressElsewhere(here: object, there: object | null): string {
  const known = new Set(stepsOf(here).map(stepKey));
  const newSteps = stepsOf(there).filter((step) => !known.has(stepKey(step)));
  const step = newSteps.findLast(({ s }) => s === fields(there).status)?.s;
  if (!step || isBefore(step, 'printing')) return '';
  const what =
    step === 'cancelled' ? 'was canceled' : step === 'printing' ? 'is being printed' : 'is finished';
  return `This order ${what} on another computer. In a moment you see it here, too.`;
}
