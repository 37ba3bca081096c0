import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';
import { h } from '../dom.js';

/** A line that speaks. Draw it always, empty while there is nothing to say: screen readers then read what comes. */
export function news(text?: string | null | false, look: '' | 'good' | 'bad' | 'warn' = ''): VNode {
  const words = text || '';
  return el('p.message', { role: 'status', class: `${look} ${words.endsWith('…') ? 'spinner' : ''}` }, words);
}

/**
 * The end of a job: its headline is read out when it comes, and what was made stands under it. Draw it always, without a
 * headline until there is one.
 */
export function done(headline?: string | null | false, ...made: Drawn[]): VNode {
  return el(
    'div.done',
    el('div', { key: 'line', role: 'status' }, headline && el('h3.message.good', `✓ ${headline}`)),
    headline ? made : null,
  );
}

/** What a list shows while it has nothing: say what will come here, or what else to look for, and give the way to it. */
export function nothing(title: Drawn, about?: Drawn, ...ways: Drawn[]): VNode {
  return el(
    'div.empty',
    { key: 'nothing' },
    el('p', title),
    about != null && el('p.hint', about),
    ways.length > 0 && el('div.row', ways),
  );
}

let reader: HTMLElement | undefined;

/** For screen readers only: what everybody else sees happen, such as a card that moves. */
export function announce(text: string): void {
  if (!reader) {
    reader = h('div.sr-only', { role: 'status' });
    document.body.append(reader);
  }
  const line = reader;
  line.textContent = '';
  // The same words twice are news twice.
  setTimeout(() => (line.textContent = text), 50);
}
