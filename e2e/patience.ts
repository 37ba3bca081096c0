import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism, loadavg } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';

/**
 * How long to wait for something before checking whether the application is still working, in milliseconds. It is
 * longer on an overloaded computer.
 */
const LIMIT = 20_000;
/** The longest wait in all, in milliseconds. The 3D engine may need minutes on a busy computer. */
const MOST = 240_000;
/** The application counts as working if it used at least this much processor time during the wait, in seconds. */
const WORK = 1.5;
const TICKS = 100;

/**
 * Repeats a step as long as the application is working, including its 3D engine and slicer: the expected result may
 * still come. If the application is idle, the step fails soon, for example because a button doesn't exist.
 */
export async function patiently<T>(step: (limit: number) => Promise<T>): Promise<T> {
  for (const end = Date.now() + MOST; ;) {
    const before = computed();
    try {
      return await step(Math.min(MOST, LIMIT * Math.max(1, loadavg()[0]! / availableParallelism())));
    } catch (error) {
      if (Date.now() > end || computed() - before < WORK) throw error;
    }
  }
}

/**
 * Returns the processor time in seconds that a process and its descendants have used. Browsers don't count, because
 * the animated office keeps them busy all the time.
 */
function computed(pid: number | string = process.pid): number {
  const about = `/proc/${pid}`;
  try {
    const [name = '', numbers = ''] = readFileSync(`${about}/stat`, 'utf8').split(') ');
    if (/chrom/i.test(name)) return 0;
    // The time of the process itself and of its children that have ended.
    const ownTimes = pid === process.pid ? [] : numbers.split(' ').slice(11, 15).map(Number);
    const children = readdirSync(`${about}/task`).flatMap((thread) =>
      readFileSync(`${about}/task/${thread}/children`, 'utf8').split(' ').filter(Boolean).map(computed),
    );
    return [...ownTimes.map((ticks) => ticks / TICKS), ...children].reduce((sum, one) => sum + one, 0);
  } catch {
    // The process has just ended.
    return 0;
  }
}

const STEPS = [
  'boundingBox',
  'check',
  'click',
  'dblclick',
  'dispatchEvent',
  'dragTo',
  'evaluate',
  'fill',
  'focus',
  'getAttribute',
  'hover',
  'innerText',
  'inputValue',
  'isChecked',
  'isDisabled',
  'isEnabled',
  'press',
  'pressSequentially',
  'screenshot',
  'scrollIntoViewIfNeeded',
  'selectOption',
  'setChecked',
  'setInputFiles',
  'textContent',
  'uncheck',
  'waitFor',
] as const satisfies readonly (keyof Locator)[];

let patient = false;

/**
 * Makes all steps of Playwright wait with `patiently`. Only the search for the element is repeated, never the step
 * itself: otherwise a button might be clicked twice.
 */
export function makePatient(page: Page): void {
  page.setDefaultTimeout(MOST);
  if (patient) return;
  patient = true;
  const proto = Object.getPrototypeOf(page) as Record<'evaluate', (...given: unknown[]) => Promise<unknown>>;
  const { evaluate } = proto;
  proto.evaluate = function (...given) {
    const answer = evaluate.apply(this, given);
    const late = async (limit: number) => {
      await wait(limit, undefined, { ref: false });
      throw new Error('The page does not answer.');
    };
    return patiently((limit) => Promise.race([answer, late(limit)]));
  };
  const steps = Object.getPrototypeOf(page.locator('body')) as Record<
    string,
    (this: Locator, ...given: unknown[]) => Promise<unknown>
  >;
  const { waitFor } = steps;
  for (const name of STEPS) {
    const original = steps[name]!;
    steps[name] = async function (...given) {
      const options = (given.at(-1) ?? {}) as { timeout?: number };
      if (options.timeout !== undefined) return original.apply(this, given);
      if (name === 'waitFor') return patiently((timeout) => original.call(this, { ...options, timeout }));
      await patiently((timeout) => waitFor!.call(this.first(), { state: 'attached', timeout }));
      return original.apply(this, given);
    };
  }
}
