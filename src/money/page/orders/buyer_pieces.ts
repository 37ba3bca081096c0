import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow } from '../../../personalize/core/order_row.js';
import { piecePicture } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import type { OrderPieces } from '../../core/order_pieces.js';
import { piecesInFile, isOutdated } from '../../core/made_for.js';
import { isBefore } from '../../core/orders.js';
import { back, own, shop } from '../state.js';

const personalize = calls<PersonalizeCalls>('personalize');

/**
 * Wraps a request so that it can be used while drawing. The returned function gives the cached answer, or null while
 * it is loading, and redraws when it arrives. A failed request is repeated at the next redraw.
 */
export function cached<T>(load: (key: string) => Promise<T | null>) {
  const answers = new Map<string, T | null>();
  const get = (key: string): T | null => {
    if (!answers.has(key)) {
      answers.set(key, null);
      void load(key).then((answer) => {
        if (answer === null) return void answers.delete(key);
        answers.set(key, answer);
        own.redraw();
      });
    }
    return answers.get(key) ?? null;
  };
  return Object.assign(get, { forget: () => answers.clear() });
}

const rowOf = cached(async (code): Promise<OrderRow | null> => {
  const answer = await attempt(personalize.decode(code));
  return (answer.ok && answer.rows[0]) || null;
});

/**
 * The key is a JSON list: the order's id, and everything else that the answer depends on. So a change loads it again.
 */
const piecesOf = cached(async (key): Promise<OrderPieces | null> => {
  const answer = await attempt(back.order_pieces((JSON.parse(key) as [string])[0]));
  return answer.ok ? answer : null;
});

/**
 * Clears the decoded codes when My shop opens, because offers and blocked words may have changed in Sell
 * personalized.
 */
export function forgetCodes(): void {
  rowOf.forget();
  piecesOf.forget();
}

/**
 * Pictures of an order's personalized pieces, with warnings about their texts and about what isn't clear in the
 * order.
 */
export function buyerPieces(order: OrderView): Drawn {
  const { id, items, note, codes, file, refunded, status } = order;
  const products = shop().products.map(({ model, nameOptional }) => [model !== null, nameOptional]);
  const plateIds = shop().board.map((one) => one.file?.plates[0]?.id);
  const needed = piecesOf(JSON.stringify([id, items, note, products, plateIds, refunded]));
  if (!needed) return null;
  const { doubt } = needed;
  const isUpToDate = file !== null && !isOutdated(order, shop());
  const needsAnswer = file ? !isUpToDate : isBefore(status, 'printing');
  const inFile = piecesInFile(order, shop());
  const pieces = (inFile ?? needed.pieces).flatMap(({ code, count }) =>
    code !== null && ((doubt && !inFile) || count > 0) ? [{ code, count, row: rowOf(code) }] : [],
  );
  if (codes.length === 0 && !(needsAnswer && doubt)) return null;
  const isSingle = pieces.length === 1;
  return el(
    'div.stack',
    { key: 'codes' },
    el(
      'ul.buyer-pieces',
      pieces.map(
        ({ row, count }, i) =>
          row?.preview &&
          el(
            'li',
            { key: i },
            piecePicture(row.preview),
            el('small', count > 1 && `${count} × `, row.texts?.filter(Boolean).join(', ') || row.designName),
          ),
      ),
    ),
    isUpToDate && doubt && el('p.hint', { key: 'chosen' }, 'Its file holds the pieces that you chose.'),
    needsAnswer && doubt && el('p.message.warn', { key: 'doubt' }, doubt),
    pieces.map(({ code, row }, i) => {
      if (!row) return null;
      // If the file exists, another computer has made it and could read the code. An error on this computer doesn't
      // matter then.
      if (!row.ok)
        return isUpToDate
          ? null
          : el('p.message.bad', { key: `${i}` }, isSingle ? row.error : `${code}: ${row.error}`);
      const words = row.texts.filter(Boolean).join(', ');
      return doubtsOf(row).map((doubt) =>
        el('p.message.warn', { key: `${i} ${doubt}` }, isSingle ? doubt : `${words || code}: ${doubt}`),
      );
    }),
    codes.length > 0 &&
      el(
        'p.hint',
        `Personalization code${codes.length === 1 ? '' : 's'}: ${codes.join(', ')}. Make the file reads ${codes.length === 1 ? 'it' : 'them'} with your Sell personalized offers.`,
      ),
  );
}
