import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow } from '../../../personalize/core/order_row.js';
import { piecePicture } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import { own } from '../state.js';

const personalize = calls<PersonalizeCalls>('personalize');

/** What each code asks for; null while that is being read, and where it can't be. */
const read = new Map<string, OrderRow | null>();

function rowOf(code: string): OrderRow | null {
  if (!read.has(code)) {
    read.set(code, null);
    void attempt(personalize.decode(code)).then((answer) => {
      if (!answer.ok || !answer.rows[0]) return;
      read.set(code, answer.rows[0]);
      own.redraw();
    });
  }
  return read.get(code) ?? null;
}

/** The pieces that buyers have designed themselves, as they will look. */
export function buyerPieces({ codes }: OrderView): Drawn {
  if (codes.length === 0) return null;
  const one = codes.length === 1;
  return el(
    'div.stack',
    { key: 'codes' },
    el(
      'ul.buyer-pieces',
      codes.map((code, i) => {
        const row = rowOf(code);
        return (
          row?.preview &&
          el('li', { key: i }, piecePicture(row.preview), el('small', row.texts?.filter(Boolean).join(', ')))
        );
      }),
    ),
    codes.map((code, i) => {
      const row = rowOf(code);
      if (!row) return null;
      if (!row.ok) return el('p.message.bad', { key: `${i}` }, one ? row.error : `${code}: ${row.error}`);
      const words = row.texts.filter(Boolean).join(', ');
      return doubtsOf(row).map((doubt) =>
        el('p.message.warn', { key: `${i} ${doubt}` }, one ? doubt : `${words || code}: ${doubt}`),
      );
    }),
    el(
      'p.hint',
      `Personalization code${one ? '' : 's'}: ${codes.join(', ')}. Make the file reads ${one ? 'it' : 'them'} with your Sell personalized offers.`,
    ),
  );
}
