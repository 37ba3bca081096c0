import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { PersonalizeCalls } from '../../../personalize/core/channels.js';
import { doubtsOf } from '../../../personalize/core/doubts.js';
import type { OrderRow } from '../../../personalize/core/order_row.js';
import { piecePicture } from '../../../personalize/page/api.js';
import type { OrderView } from '../../core/channels.js';
import type { OrderPieces } from '../../core/order_pieces.js';
import { heldBy, isOutdated } from '../../core/made_for.js';
import { isBefore } from '../../core/orders.js';
import { back, own, shop } from '../state.js';

const personalize = calls<PersonalizeCalls>('personalize');

/** Answers for what is drawn; null while they are on their way. What failed is asked again with the next drawing. */
export function known<T>(ask: (about: string) => Promise<T | null>) {
  const answers = new Map<string, T | null>();
  const read = (about: string): T | null => {
    if (!answers.has(about)) {
      answers.set(about, null);
      void ask(about).then((answer) => {
        if (answer === null) return void answers.delete(about);
        answers.set(about, answer);
        own.redraw();
      });
    }
    return answers.get(about) ?? null;
  };
  return Object.assign(read, { forget: () => answers.clear() });
}

const rowOf = known(async (code): Promise<OrderRow | null> => {
  const answer = await attempt(personalize.decode(code));
  return (answer.ok && answer.rows[0]) || null;
});

/** By the order's id and what else decides: its note, its products' 3D files, and what was made of them before. */
const piecesOf = known(async (about): Promise<OrderPieces | null> => {
  const answer = await attempt(back.order_pieces((JSON.parse(about) as [string])[0]));
  return answer.ok ? answer : null;
});

/** Sell personalized may have other offers and blocked words by the time My shop is opened again. */
export function readCodesAgain(): void {
  rowOf.forget();
  piecesOf.forget();
}

/** The pieces that buyers have designed themselves, as they will look, and what has to be asked about the order. */
export function buyerPieces(order: OrderView): Drawn {
  const { id, items, note, codes, file, refunded, status } = order;
  const files = shop().products.map(({ model, nameOptional }) => [model !== null, nameOptional]);
  const made = shop().board.map((one) => one.file?.plates[0]?.id);
  const wanted = piecesOf(JSON.stringify([id, items, note, files, made, refunded]));
  if (!wanted) return null;
  const { doubt } = wanted;
  const isMade = file !== null && !isOutdated(order, shop());
  const isAsked = file ? !isMade : isBefore(status, 'printing');
  const held = heldBy(order, shop());
  const pieces = (held ?? wanted.pieces).flatMap(({ code, count }) =>
    code !== null && ((doubt && !held) || count > 0) ? [{ code, count, row: rowOf(code) }] : [],
  );
  if (codes.length === 0 && !(isAsked && doubt)) return null;
  const one = pieces.length === 1;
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
    isMade && doubt && el('p.hint', { key: 'chosen' }, 'Its file holds the pieces that you chose.'),
    isAsked && doubt && el('p.message.warn', { key: 'doubt' }, doubt),
    pieces.map(({ code, row }, i) => {
      if (!row) return null;
      // Another computer may have made what this one can't.
      if (!row.ok)
        return isMade
          ? null
          : el('p.message.bad', { key: `${i}` }, one ? row.error : `${code}: ${row.error}`);
      const words = row.texts.filter(Boolean).join(', ');
      return doubtsOf(row).map((doubt) =>
        el('p.message.warn', { key: `${i} ${doubt}` }, one ? doubt : `${words || code}: ${doubt}`),
      );
    }),
    codes.length > 0 &&
      el(
        'p.hint',
        `Personalization code${codes.length === 1 ? '' : 's'}: ${codes.join(', ')}. Make the file reads ${codes.length === 1 ? 'it' : 'them'} with your Sell personalized offers.`,
      ),
  );
}
