import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press, running } from '../../base/page/kit/drawn.js';
import { news, nothing } from '../../base/page/kit/news.js';
import { card } from '../../base/page/kit/places.js';
import type { MoneyCalls } from '../../money/core/channels.js';
import { isReady, makeFiles, recallMade, renewMade, tally } from './make.js';
import { orderRow } from './order_row.js';
import { back, count, own, ST } from './state.js';

const money = calls<MoneyCalls>('money');
const EXAMPLE = 'Paste codes like QX1-7KQ2-B3F9M-Ava_Rose-X4, or whole Etsy order emails. One or many.';

export function makeOrders(): Drawn {
  const { rows, noneFound, truncated, offers, ordersError } = ST;
  const isRead = rows.length > 0 && ST.read === ST.paste;
  const good = rows.filter((row) => row.ok);
  const ready = good.filter(isReady);
  return el(
    'div.shelf.stack.orders',
    card(
      { title: 'Codes from your orders' },
      el('textarea.input.codes', {
        rows: 5,
        spellcheck: false,
        placeholder: EXAMPLE,
        'aria-label': 'Codes from your orders',
        value: ST.paste,
        ref: focusOnce,
        oninput: ({ target }: Event) => {
          ST.paste = (target as HTMLTextAreaElement).value;
          own.redraw();
        },
      }),
      el(
        'div.row',
        press('Check codes', checkCodes, isRead ? '' : 'primary'),
        press('Clear', clear, 'quiet', { disabled: ST.making !== null }),
        rows.length > 0 && el('span.hint', { role: 'status' }, tally(rows)),
        isRead &&
          ready.length > 1 &&
          !ST.making &&
          press(`Make all ${ready.length} files`, () => void makeFiles(ready), 'primary big push'),
      ),
      progress(),
      news(ordersError, 'bad'),
      news(noneFound && 'No codes found. A code starts with QX1- and has no spaces.', 'bad'),
      news(truncated && 'Only the first 200 codes were read. Paste the rest after these are made.', 'bad'),
    ),
    rows.map((row, i) => orderRow(row, `${i}`, isRead && ready.length === 1)),
    rows.length === 0 &&
      nothing(
        offers.length > 0
          ? 'Paste codes above and press Check codes.'
          : sysText`Build an offer first (My offers): codes can only be read for offers saved on this PC.`,
      ),
    blockedWords(),
  );
}

const focusOnce = (input: HTMLElement | null) => input?.focus();

/** Shows how many files are finished, with a Stop button. */
export function progress(): Drawn {
  const { making } = ST;
  if (!making) return null;
  const { total, done, stop } = making;
  return running({
    part: done / total,
    line:
      total > 1
        ? `Making file ${done + 1} of ${total}. You can close this window meanwhile.`
        : 'Making the file…',
    stopping: stop.signal.aborted,
    onstop: () => {
      stop.abort();
      own.redraw();
    },
  });
}

async function checkCodes(): Promise<void> {
  ST.busy = true;
  const { paste } = ST;
  const [answer] = await Promise.all([attempt(back.decode(paste)), renewMade()]);
  ST.busy = false;
  ST.ordersError = answer.ok ? '' : (answer.error ?? 'Something went wrong. Try again.');
  if (answer.ok) {
    ST.read = paste;
    ST.rows = answer.rows;
    ST.noneFound = answer.none;
    ST.truncated = answer.truncated;
    recallMade(ST.rows);
    void findOrders();
  }
  own.redraw();
}

/**
 * Loads the orders of My shop, so that rows can link to them. An error is ignored, because the pieces can be made
 * without them.
 */
async function findOrders(): Promise<void> {
  const answer = await attempt(money.orders());
  if (!answer.ok) return;
  ST.orders = answer.orders.filter(({ status }) => status !== 'cancelled');
  own.redraw();
}

function clear(): void {
  Object.assign(ST, { paste: '', rows: [], noneFound: false, truncated: false, ordersError: '' });
  own.redraw();
}

/** The blocked words as they are being typed, or null while the saved list is shown. */
let typedWords: string | null = null;
let savedWords: { text: string; bad: boolean } = { text: '', bad: false };

function blockedWords(): Drawn {
  const { blocked } = ST;
  return el(
    'details.card.fold',
    { key: 'blocked' },
    el('summary', `Blocked words (optional)${blocked.length > 0 ? ` · ${blocked.length}` : ''}`),
    el(
      'div.stack',
      el(
        'p.hint',
        sysText`Codes whose text contains one of these words are held back, so you can look before making the file. Kept on this PC only.`,
      ),
      el('textarea.input', {
        rows: 3,
        spellcheck: false,
        'aria-label': 'Blocked words',
        placeholder: 'One word per line',
        value: typedWords ?? blocked.join('\n'),
        oninput: ({ target }: Event) => {
          typedWords = (target as HTMLTextAreaElement).value;
        },
      }),
      el(
        'div.row',
        press('Save the list', saveWords),
        news(savedWords.text, savedWords.bad ? 'bad' : 'good'),
      ),
    ),
  );
}

async function saveWords(): Promise<void> {
  const answer = await attempt(back.blocked(typedWords ?? ST.blocked));
  if (answer.ok) {
    ST.blocked = answer.blocked;
    typedWords = null;
    savedWords = { text: `Saved (${count(answer.blocked.length, 'word')}).`, bad: false };
    if (ST.paste.trim()) return checkCodes();
  } else savedWords = { text: answer.error ?? 'Something went wrong. Try again.', bad: true };
  own.redraw();
}
