import type { Page } from 'playwright-core';

/** The Inbox searches after the owner has stopped typing for this many milliseconds. */
const PAUSE = 150;

/**
 * Returns how long an owner with a full Inbox waits after each kind of click until the screen changes, in
 * milliseconds.
 */
export async function inboxClicks(page: Page): Promise<Record<string, number>> {
  // Without a saved key, Settings opens at the end of the start. Waiting for it keeps the rest of the start out of
  // the measurement.
  await page.locator('#settings').waitFor();
  await page.waitForTimeout(1000);
  // tsx compiles named functions to calls of `__name`, which the page doesn't have.
  await page.evaluate('globalThis.__name = (f) => f');
  return page.evaluate(async (pause) => {
    const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
    const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
    const timed = async (act: () => void, until = () => true) => {
      await frame();
      const from = performance.now();
      act();
      do await frame();
      while (!until());
      return performance.now() - from;
    };
    const search = find<HTMLInputElement>('#tab-inbox [type=search]');
    const type = (words: string) => () => {
      search.value = words;
      search.dispatchEvent(new Event('input'));
    };
    const nothing = () => !find('#tab-inbox .empty').hidden;
    return {
      'Show the Inbox': await timed(() => find('[data-tab=inbox]').click()),
      'Search it, nothing found': (await timed(type('no such words'), nothing)) - pause,
      'Search it, all found': (await timed(type('planter'), () => !nothing())) - pause,
      'Open a result': await timed(() => find('#tab-inbox [data-act=view]').click()),
    };
  }, PAUSE);
}
