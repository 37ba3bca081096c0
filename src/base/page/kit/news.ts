import type { VNode } from 'preact';
import { el, type Drawn } from '../draw.js';
import { h } from '../dom.js';

/**
 * A line for news. Always draw it, even without a text, because screen readers only read changes to an element that is
 * already there.
 */
export function news(text?: string | null | false, look: '' | 'good' | 'bad' | 'warn' = ''): VNode {
  const words = text || '';
  return el('p.message', { role: 'status', class: `${look} ${words.endsWith('…') ? 'spinner' : ''}` }, words);
}

/**
 * Shows the end of a job: a headline, which screen readers read out, and the result below it. Always draw it, without a
 * headline until the job has ended.
 */
export function done(headline?: string | null | false, ...made: Drawn[]): VNode {
  return el(
    'div.done',
    el('div', { key: 'line', role: 'status' }, headline && el('h3.message.good', `✓ ${headline}`)),
    headline ? made : null,
  );
}

/** Shown in place of an empty list. Say what will appear here, or what else to search for, and offer buttons for it. */
export function nothing(title: Drawn, about?: Drawn, ...buttons: Drawn[]): VNode {
  return el(
    'div.empty',
    { key: 'nothing' },
    el('p', title),
    about != null && el('p.hint', about),
    buttons.length > 0 && el('div.row', buttons),
  );
}

let reader: HTMLElement | undefined;

/** Tells screen readers about something that other people see, such as a card that moves. */
export function announce(text: string): void {
  if (!reader) {
    reader = h('div.sr-only', { role: 'status' });
    document.body.append(reader);
  }
  const line = reader;
  line.textContent = '';
  // The line is emptied first. Otherwise the same text would not be read a second time.
  setTimeout(() => (line.textContent = text), 50);
}
