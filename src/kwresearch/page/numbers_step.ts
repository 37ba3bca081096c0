import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { steps } from '../../base/page/kit/places.js';
import { LIM, per100Text, rank } from '../core/kwrules.js';
import {
  countsOf,
  isUnreadable,
  tableRow,
  formatted,
  withPasted,
  withRows,
  type Column,
  type TableRow,
} from '../core/table.js';
import { levelTag } from './level.js';
import { own, ST } from './state.js';

const HELP = 'https://help.etsy.com/hc/en-us/search?query=marketplace+insights';
const UNREADABLE = "Some numbers can't be read. Type them like 1,240 or 3.4k, or leave the box empty.";

const paste = { open: false, text: '' };
const plural = (n: number, word: string): string => `${n} ${word}${n === 1 ? '' : 's'}`;

/** The step in which sellers copy their search numbers from Etsy by hand, with instructions beside the table. */
export function numbersStep(): Drawn {
  return el(
    'div.kw-numbers',
    el(
      'div.stack',
      el(
        'div.notice',
        el('b', 'Why type them in?'),
        el(
          'p',
          'Etsy keeps these numbers inside Shop Manager, so you copy them here. Pelmora never signs in to Etsy or reads its pages.',
        ),
      ),
      steps(
        'How to get the numbers',
        [
          { label: 'On etsy.com, open Shop Manager, then Stats, then Marketplace Insights.' },
          { label: "Search each phrase below. It's free for 15 searches a week." },
          {
            label:
              'Copy the searches and listings numbers (last 30 days) into the table. Add related searches Etsy shows as new rows.',
          },
        ],
        { down: true },
      ),
      el(
        'button.link.kw-help',
        { type: 'button', 'data-web': HELP },
        'How Marketplace Insights works (Etsy Help, opens in your browser)',
      ),
    ),
    el(
      'div.stack',
      table(),
      el('div.row', tableButtons(), el('span.hint', counted())),
      paste.open && pasteBox(),
    ),
  );
}

function table(): Drawn {
  const head = [
    'Search phrase',
    ['Searches', '30 days'],
    ['Listings', 'competing'],
    'Searches per 100 listings',
  ];
  return el(
    'div.kw-table',
    el(
      'table.table',
      el(
        'thead',
        el(
          'tr',
          head.map((words) =>
            Array.isArray(words) ? el('th', words[0], el('small', words[1])) : el('th', words),
          ),
          el('th', el('span.sr-only', 'Remove')),
        ),
      ),
      el(
        'tbody',
        { onkeydown: nextRow },
        ST.rows.length === 0 &&
          el(
            'tr',
            { key: 'none' },
            el('td', { colspan: 5 }, 'No phrases yet. Click "Add a row" or paste from Insights.'),
          ),
        ST.rows.map(tableLine),
      ),
    ),
  );
}

function tableLine(row: TableRow, i: number): Drawn {
  const counts = countsOf(row);
  // `rank` skips rows without a phrase. The "x" lets the numbers be rated before a phrase is typed.
  const [ranked] = rank([{ ...counts, keyword: counts.keyword || 'x' }]);
  const phrase = counts.keyword || `phrase ${i + 1}`;
  return el(
    'tr',
    { key: row.id },
    el('td', cell(row, 'phrase', `Search phrase ${i + 1}`)),
    el('td', cell(row, 'searches', `Searches for ${phrase}`)),
    el('td', cell(row, 'listings', `Listings for ${phrase}`)),
    el(
      'td.kw-ratio',
      ranked?.per100 == null
        ? '-'
        : [el('b', per100Text(ranked.per100)), ' ', levelTag(ranked, ranked.label)],
    ),
    el(
      'td',
      press('×', () => remove(row), 'quiet sign small', {
        title: 'Remove this row',
        'aria-label': `Remove ${phrase}`,
      }),
    ),
  );
}

function cell(row: TableRow, column: Column, name: string): Drawn {
  const isNumber = column !== 'phrase';
  const wrong = isNumber && isUnreadable(row[column]);
  return el('input.input', {
    'aria-label': name,
    'data-column': column,
    class: isNumber ? 'num' : '',
    maxlength: isNumber ? 12 : 60,
    inputmode: isNumber ? 'decimal' : undefined,
    placeholder: isNumber ? '0' : undefined,
    'aria-invalid': wrong ? 'true' : undefined,
    title: wrong ? 'Type a number, like 1,240 or 3.4k' : undefined,
    value: row[column],
    oninput(event: Event) {
      row[column] = (event.target as HTMLInputElement).value;
      if (!wrongNumbers()) own.say();
      own.redraw();
    },
    onchange() {
      if (isNumber) row[column] = formatted(row[column]);
      own.redraw();
    },
  });
}

const wrongNumbers = (): boolean =>
  ST.rows.some((row) => isUnreadable(row.searches) || isUnreadable(row.listings));

/** Enter goes to the same column of the next row, as in a spreadsheet. */
function nextRow(event: KeyboardEvent): void {
  const at = event.target as HTMLElement;
  const { column } = at.dataset;
  if (event.key !== 'Enter' || !column) return;
  event.preventDefault();
  at.closest('tr')?.nextElementSibling?.querySelector<HTMLElement>(`[data-column=${column}]`)?.focus();
}

function remove(row: TableRow): void {
  ST.rows = ST.rows.filter((other) => other !== row);
  own.redraw();
}

function tableButtons(): Drawn {
  return [
    press('Add a row', () => {
      if (ST.rows.length >= LIM.rows) return own.say(`Up to ${LIM.rows} phrases.`, 'bad');
      ST.rows.push(tableRow({}, true));
      own.redraw();
      document.querySelector<HTMLElement>('.kw-table tr:last-child input')?.focus();
    }),
    press(
      'Paste from Insights',
      () => {
        paste.open = !paste.open;
        own.redraw();
        if (paste.open) document.getElementById('kwPaste')?.focus();
      },
      '',
      { 'aria-expanded': String(paste.open) },
    ),
    ST.before && press(`Bring back the numbers for "${ST.before.product}"`, bringBack),
  ];
}

function bringBack(): void {
  ST.rows = withRows(ST.rows, ST.before?.rows ?? []);
  ST.before = null;
  own.redraw();
}

function counted(): string {
  const all = ST.rows.length;
  const full = ST.rows
    .map(countsOf)
    .filter(({ searches, listings }) => searches !== null && listings !== null);
  return all ? `${full.length} of ${plural(all, 'phrase')} ${all === 1 ? 'has' : 'have'} both numbers.` : '';
}

function pasteBox(): Drawn {
  return el(
    'div.stack',
    { key: 'paste' },
    fieldOf(
      'Paste rows: a phrase, then its searches and listings (tabs, commas or one value per line all work)',
      el('textarea#kwPaste', {
        rows: 4,
        maxlength: LIM.paste,
        placeholder: 'dragon fidget toy\t1,240\t18,300\nflexi dragon\t3.4k\t12k',
        value: paste.text,
        oninput: (event: Event) => (paste.text = (event.target as HTMLTextAreaElement).value),
      }),
    ),
    el('div', press('Add these rows', addPasted)),
  );
}

function addPasted(): void {
  const { rows, added, updated } = withPasted(ST.rows, paste.text);
  if (!added && !updated)
    return own.say('Nothing to add. Paste a phrase with its two numbers on each line.', 'bad');
  ST.rows = rows;
  Object.assign(paste, { open: false, text: '' });
  own.redraw();
  own.say(`Added ${plural(added, 'row')}${updated ? `, updated ${updated}` : ''}.`, 'good');
}

/** Returns whether the table can be used. If not, this shows a message and focuses the first invalid field. */
export function readNumbers(): boolean {
  ST.rows = ST.rows.filter((row) => countsOf(row).keyword);
  own.redraw();
  if (!wrongNumbers()) return true;
  own.say(UNREADABLE, 'bad');
  document.querySelector<HTMLElement>('.kw-table [aria-invalid]')?.focus();
  return false;
}
