import type { Page } from 'playwright-core';

/** The Inbox searches once the owner has stopped typing for that long. */
const PAUSE = 150;

/** Clicks of an owner with a full Inbox, in milliseconds from each to the next picture on screen. */
export async function inboxClicks(page: Page): Promise<Record<string, number>> {
  // Without a saved key the start ends with Settings; what it does before that is not the Inbox's time.
  await page.locator('#settings').waitFor();
  await page.waitForTimeout(1000);
  // tsx wraps named functions in a helper that the page doesn't have.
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
