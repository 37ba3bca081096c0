import { readdirSync, readFileSync } from 'node:fs';
import { availableParallelism, loadavg } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';

/** In vain, something is waited for this long, and on an overloaded computer in proportion. */
const LIMIT = 20_000;
/** Against hanging: engine work may take a busy computer minutes. */
const MOST = 240_000;
/** Seconds of computing within the limit, from which on the application isn't idle. */
const WORK = 1.5;
const TICKS = 100;

/**
 * Tries again as long as the application works, its engine or a slicer included: what is waited for may still come. A
 * button that isn't there is told soon.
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

/** Seconds that a process and its descendants have computed, but for browsers: those always do, for the office moves. */
function computed(pid: number | string = process.pid): number {
  const about = `/proc/${pid}`;
  try {
    const [name = '', numbers = ''] = readFileSync(`${about}/stat`, 'utf8').split(') ');
    if (/chrom/i.test(name)) return 0;
    // Its own time, and that of its children which have ended.
    const own = pid === process.pid ? [] : numbers.split(' ').slice(11, 15).map(Number);
    const children = readdirSync(`${about}/task`).flatMap((thread) =>
      readFileSync(`${about}/task/${thread}/children`, 'utf8').split(' ').filter(Boolean).map(computed),
    );
    return [...own.map((ticks) => ticks / TICKS), ...children].reduce((sum, one) => sum + one, 0);
  } catch {
    // It has ended meanwhile.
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

/** Every step first finds its element, for which it can wait again without clicking twice. */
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
    const own = steps[name]!;
    steps[name] = async function (...given) {
      const options = (given.at(-1) ?? {}) as { timeout?: number };
      if (options.timeout !== undefined) return own.apply(this, given);
      if (name === 'waitFor') return patiently((timeout) => own.call(this, { ...options, timeout }));
      await patiently((timeout) => waitFor!.call(this.first(), { state: 'attached', timeout }));
      return own.apply(this, given);
    };
  }
}
