import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';
import { press } from './drawn.js';
import { findAgain } from './find_again.js';

/** A card with a title. `beside` is for buttons at the right of the title. */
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
    /** 'warn', 'good' or 'bad' tints the card. */
    look?: string;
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
  /** Without a state, the step is a numbered instruction. */
  state?: 'done' | 'now' | 'later';
  /** A button for this step, at the end of its line. */
  beside?: Drawn;
}

/** Steps in one line, or below each other with `down`. */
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
 * A panel over the right side of a full dialog, below the tabs. Whatever is under the panel can still be used. The
 * panel gets the focus when it opens, and returns it to the element that opened it. Draw it as the last part of the
 * tab's panel.
 */
export function sidePanel(parts: {
  /** Identifies what the panel shows. */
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

/**
 * Defined only once, because Preact calls a `ref` at every redraw if it is a new function. This one may only run when a
 * panel appears or disappears.
 */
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
    // Another panel may replace this one in the same redraw, and takes over `closing` then.
    queueMicrotask(() => {
      const back = closing && findAgain(closing);
      closing = null;
      back?.focus({ preventScroll: true });
    });
  }
  opened = null;
}
