import './tools_menu.css';
import { h } from '../../../base/page/dom.js';
import { neighbours } from '../neighbours.js';
import { makeDots } from './dots.js';
import { focusOpened } from './focus_opened.js';
import { SECTIONS, SLOTS } from './sections.js';

declare global {
  var PLM_TOOLS: { open(): void; close(): void; isOpen(): boolean; ids: string[] };
}

/**
 * Builds the header's Tools menu. Each tool's page script creates its own header button, sometimes late, and
 * the menu moves that button into itself. This way the tool still controls its clicks, its dot and whether it
 * is hidden.
 */
function build(studio: HTMLButtonElement): void {
  const button = h(
    'button.btn#toolsBtn',
    { type: 'button', 'aria-haspopup': 'menu', 'aria-expanded': 'false', 'aria-controls': 'toolsMenu' },
    'Tools ',
    h('span.caret', { 'aria-hidden': 'true' }, '▾'),
  );
  const menu = h(
    'div#toolsMenu',
    { role: 'menu', 'aria-label': 'Tools for selling', hidden: true },
    h('p.hint', 'Tools for your shop'),
    SECTIONS.map(({ title, slots }) =>
      h(
        'div.tools-group',
        { role: 'group', 'aria-label': title },
        h('h4', { 'aria-hidden': 'true' }, title),
        slots.map(({ id }) => h('div.tools-slot', { 'data-for': id, role: 'none' })),
      ),
    ),
  );
  const wrap = h('div#toolsWrap', { hidden: studio.hidden }, button, menu);
  studio.after(wrap);
  const mirrorDots = makeDots(button);

  const photos = h('button#photoToolBtn', { type: 'button', hidden: studio.hidden }, 'Product photos');
  photos.addEventListener('click', () => {
    if (neighbours.studio) void neighbours.studio.open({ recipe: 'photo_studio' });
    else studio.click();
  });
  slot('photoToolBtn')?.append(photos);

  function slot(id: string): HTMLElement | null {
    return menu.querySelector(`[data-for="${id}"]`);
  }

  function takeTools(): void {
    for (const { id, about } of SLOTS) {
      const tool = document.getElementById(id);
      const place = slot(id);
      if (!tool || !place) continue;
      if (tool.parentElement !== place) place.append(tool);
      if (tool.classList.contains('tools-item')) continue;
      tool.classList.remove('icon', 'btn');
      tool.classList.add('tools-item');
      tool.setAttribute('role', 'menuitem');
      tool.tabIndex = -1;
      tool.append(h('small', about));
    }
    mirrorDots();
    showMenu();
  }

  /** Hides the menu while it has no tool to open. */
  function showMenu(): void {
    const none = !menu.querySelector('.tools-item:not([hidden])');
    // Write only a changed value. Every change of the header calls this function again, so it would never stop.
    if (wrap.hidden === none) return;
    wrap.hidden = none;
    if (none) close();
  }

  const items = () =>
    [...menu.querySelectorAll<HTMLButtonElement>('.tools-item')].filter(
      (tool) => !tool.hidden && !tool.disabled,
    );

  function open(focus?: 'first' | 'last'): void {
    if (wrap.hidden || button.hidden) return;
    menu.hidden = false;
    button.setAttribute('aria-expanded', 'true');
    wrap.classList.add('open');
    if (focus)
      items()
        .at(focus === 'first' ? 0 : -1)
        ?.focus();
  }

  function close(refocus = false): void {
    menu.hidden = true;
    button.setAttribute('aria-expanded', 'false');
    wrap.classList.remove('open');
    if (refocus) button.focus();
  }

  /** Handles a key press. Returns false if the menu doesn't use that key. */
  function handleKey(name: string, onButton: boolean): boolean {
    if (menu.hidden) {
      if (!onButton || (name !== 'ArrowDown' && name !== 'ArrowUp')) return false;
      open(name === 'ArrowDown' ? 'first' : 'last');
      return true;
    }
    if (name === 'Tab') close();
    if (name === 'Escape') {
      close(true);
      return true;
    }
    const all = items();
    const at = all.indexOf(document.activeElement as HTMLButtonElement);
    const to = {
      ArrowDown: (at + 1) % all.length,
      ArrowUp: at <= 0 ? all.length - 1 : at - 1,
      Home: 0,
      End: all.length - 1,
    }[name];
    if (to === undefined) return false;
    all[to]?.focus();
    return true;
  }

  wrap.addEventListener('keydown', (event) => {
    if (!handleKey(event.key, event.target === button)) return;
    event.preventDefault();
    event.stopPropagation();
  });
  button.addEventListener('click', (event) => {
    // `detail` is 0 when the click came from Enter or Space. Keyboard users then start at the first tool.
    if (menu.hidden) open(event.detail === 0 ? 'first' : undefined);
    else close();
  });
  menu.addEventListener('click', (event) => {
    if (!(event.target as Element).closest('.tools-item')) return;
    // Focus the Tools button first. The tool's window may open later, and returns the focus there when it
    // closes.
    close(true);
    focusOpened(wrap);
  });
  document.addEventListener(
    'pointerdown',
    (event) => {
      if (!menu.hidden && !wrap.contains(event.target as Node)) close();
    },
    true,
  );
  addEventListener('blur', () => close());
  addEventListener('resize', () => close());

  new MutationObserver(() => {
    photos.hidden = studio.hidden;
  }).observe(studio, { attributes: true, attributeFilter: ['hidden'] });
  new MutationObserver(() => {
    const outside = SLOTS.some(({ id }) => {
      const tool = document.getElementById(id);
      return tool !== null && !menu.contains(tool);
    });
    if (outside) takeTools();
    else {
      mirrorDots();
      showMenu();
    }
  }).observe(studio.parentElement!, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ['hidden', 'class'],
  });

  takeTools();
  setTimeout(takeTools, 0);
  globalThis.PLM_TOOLS = {
    open: () => open('first'),
    close: () => close(),
    isOpen: () => !menu.hidden,
    ids: SLOTS.map(({ id }) => id),
  };
}

const studio = document.querySelector<HTMLButtonElement>('#studioBtn');
if (studio && !document.querySelector('#toolsBtn')) build(studio);
