import { fill, h } from '../../../base/page/dom.js';

const list = h('nav.side-list.set-nav', { 'aria-label': 'Sections' });
const page = h('div.set-page', { onscroll: () => mark() });

/** Puts all sections on one long page, beside a list that jumps to each. `before` is shown above them. */
export function sections(parts: HTMLElement[], before: HTMLElement): HTMLElement {
  page.append(before, ...parts);
  return h('div.set-frame', list, page);
}

/** Fills the list of sections. Called whenever Settings opens, because features may have added sections. */
export function readSections(): void {
  const parts = [...page.querySelectorAll<HTMLElement>('.set-part')].filter((part) => part.firstChild);
  fill(
    list,
    parts.map((part) =>
      h(
        'button',
        { type: 'button', 'data-for': part.id, onclick: () => goTo(part) },
        part.querySelector('legend')?.textContent ?? '',
      ),
    ),
  );
  page.scrollTop = 0;
  mark();
}

/** Scrolls to a section and moves the focus there, so that the next Tab reaches its first field. */
function goTo(part: HTMLElement): void {
  part.tabIndex = -1;
  part.focus({ preventScroll: true });
  part.scrollIntoView({ block: 'start' });
}

/**
 * Highlights the section at the top of the view. At the end of the page that is always the last section, even
 * if it is too short to reach the top.
 */
function mark(): void {
  const top = page.getBoundingClientRect().top + 40;
  const buttons = [...list.querySelectorAll('button')];
  let current: HTMLButtonElement | undefined = buttons[0];
  for (const one of buttons)
    if (document.getElementById(one.dataset.for!)!.getBoundingClientRect().top <= top) current = one;
  if (page.scrollTop > 0 && page.scrollTop + page.clientHeight >= page.scrollHeight - 2)
    current = buttons.at(-1);
  for (const one of buttons) one.ariaCurrent = one === current ? 'true' : null;
}
