import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';
import { press } from './drawn.js';
import { findAgain } from './find_again.js';

/** A card with a title; what can be done with it stands at the right of that. */
export function card(
  {
    key,
    title,
    about,
    beside,
    look,
  }: {
    key?: string | number;
    title: Drawn;
    about?: Drawn;
    beside?: Drawn;
    /** 'warn' | 'good' | 'bad' tint it. */ look?: string;
  },
  ...content: Drawn[]
): VNode {
  return el(
    'section.card.stack',
    { key, class: look },
    el('div.card-head', el('div.grow', el('h3', title), about != null && el('p.hint', about)), beside),
    content,
  );
}

export interface Step {
  label: Drawn;
  about?: Drawn;
  /** Left out: a numbered instruction. */
  state?: 'done' | 'now' | 'later';
  /** At the end of its line: the button that does it. */
  beside?: Drawn;
}

/** Steps in one line, or with `down` one under the other. */
export function steps(label: string, all: readonly Step[], { down = false } = {}): VNode {
  return el(
    'ol.steps',
    { class: down ? 'down' : '', 'aria-label': label },
    all.map(({ label: words, about, state, beside }, i) =>
      el(
        'li',
        { key: i, class: state, 'aria-current': state === 'now' ? 'step' : undefined },
        el('i', { 'aria-hidden': 'true' }, state === 'done' ? '✓' : i + 1),
        el(
          'div.grow',
          el('b', words),
          state === 'done' && el('span.sr-only', ' (done)'),
          about != null && el('small', about),
        ),
        beside,
      ),
    ),
  );
}

/**
 * One thing opened over the right side of a full dialog, from the tabs down; what lies under it can still be used. It
 * takes the focus when it opens, and gives it back to what opened it. Draw it as the last part of the tab's panel.
 */
export function sidePanel(parts: {
  /** Which thing it shows. */
  key: string | number;
  title: string;
  about?: Drawn;
  onclose: () => void;
  content: Drawn;
  foot?: Drawn;
}): VNode {
  const { key, title, about, onclose, content, foot } = parts;
  return el(
    'aside.side-panel',
    { key: `panel ${key}`, role: 'region', 'aria-label': title, tabindex: -1, ref: enter },
    el(
      'div.card-head',
      el('div.grow', el('h3', title), about != null && el('p.hint', about)),
      press('Close', onclose, '', { 'data-escape': '' }),
    ),
    el('div.stack.scroll.grow', content),
    foot != null && el('div.modal-foot', foot),
  );
}

let opened: { panel: HTMLElement; by: HTMLElement | null } | null = null;
let closing: HTMLElement | null = null;

/** Stays the same function, so it is called only when a panel comes or goes. */
function enter(panel: HTMLElement | null): void {
  if (panel) {
    const by = closing ?? (document.activeElement as HTMLElement | null);
    closing = null;
    opened = { panel, by };
    panel.focus({ preventScroll: true });
    return;
  }
  if (opened?.panel.contains(document.activeElement)) {
    closing = opened.by;
    // Unless another one takes its place in the same drawing.
    queueMicrotask(() => {
      const back = closing && findAgain(closing);
      closing = null;
      back?.focus({ preventScroll: true });
    });
  }
  opened = null;
}
