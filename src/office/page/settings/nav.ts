import { fill, h } from '../../../base/page/dom.js';

const list = h('nav.side-list.set-nav', { 'aria-label': 'Sections' });
const page = h('div.set-page', { onscroll: () => mark() });

/** The sections under each other, with a list beside them that jumps to each. */
export function sections(parts: HTMLElement[], before: HTMLElement): HTMLElement {
  page.append(before, ...parts);
  return h('div.set-frame', list, page);
}

/** Which sections there are depends on the features that are there. */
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

/** The focus goes along: the next Tab is the section's first field. */
function goTo(part: HTMLElement): void {
  part.tabIndex = -1;
  part.focus({ preventScroll: true });
  part.scrollIntoView({ block: 'start' });
}

/** The last section that has begun is the current one; at the very end, the last one. */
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
