import { h } from '../../../base/page/dom.js';
import { draw, el } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { numberIn, tickOf } from '../../../base/page/kit/form.js';
import type { PreviewOf } from '../../../personalize/core/order_row.js';
import { piecePicture } from '../../../personalize/page/api.js';
import type { OrderPieces } from '../../core/order_pieces.js';
import { openSheet } from '../sheet.js';
import { orderNote } from './order_note.js';
import { count } from '../words.js';

export interface Choice {
  label: string;
  /** The order's item that the piece is for, or how the piece is made. */
  about: string;
  picture: PreviewOf | undefined;
  count: number;
}

/**
 * Asks the seller how many of each piece to make, if the order doesn't make that clear. `settled` has the ids of
 * products that the seller doesn't want to be asked about again. Returns null if the seller cancels.
 */
export function choosePieces(
  { doubt = '', optional = [] }: OrderPieces,
  note: string,
  choices: readonly Choice[],
): Promise<{ counts: number[]; settled: string[] } | null> {
  return new Promise((resolve) => {
    const isPictured = choices.some(({ picture }) => picture);
    const counts = choices.map((choice) => choice.count);
    const settled = new Set<string>();
    const body = h('div.stack');
    const foot = h('div.kept');
    const show = () => {
      const all = counts.reduce((sum, one) => sum + one, 0);
      draw(
        body,
        el('p.notice', doubt),
        orderNote(note),
        el(
          'ul.piece-choices',
          choices.map(({ label, about, picture }, i) =>
            el(
              'li',
              { key: i, class: counts[i] === 0 ? 'none' : '' },
              isPictured && el('span.piece-look', picture && piecePicture(picture)),
              el('div.grow', el('b', label), el('p.hint', about)),
              numberIn({
                label: `How many of ${label}`,
                value: counts[i]!,
                max: 999,
                decimals: 0,
                unit: '×',
                onvalue(value) {
                  counts[i] = Math.round(value ?? 0);
                  show();
                },
              }),
            ),
          ),
        ),
        optional.map(({ id, name }) =>
          tickOf(
            `Don't ask again for "${name}"`,
            settled.has(id),
            (on) => (on ? settled.add(id) : settled.delete(id)),
            'Without a code or a message, it is printed as it is, without a name.',
            { key: id },
          ),
        ),
      );
      draw(
        foot,
        press(
          `Make ${count(all, 'piece')}`,
          () => (resolve({ counts, settled: [...settled] }), close()),
          'primary',
          {
            disabled: all === 0,
          },
        ),
      );
    };
    show();
    const close = openSheet({
      id: 'shopPieces',
      title: 'Which pieces does this order need?',
      body,
      foot,
      onclose: () => resolve(null),
    });
  });
}
