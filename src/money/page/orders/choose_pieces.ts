import { h } from '../../../base/page/dom.js';
import { draw, el } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { numberIn } from '../../../base/page/kit/form.js';
import type { PreviewOf } from '../../../personalize/core/order_row.js';
import { piecePicture } from '../../../personalize/page/api.js';
import { openSheet } from '../sheet.js';
import { orderNote } from './order_note.js';
import { count } from '../words.js';

export interface Choice {
  label: string;
  /** The item that it stands for, or how it is made. */
  about: string;
  picture: PreviewOf | undefined;
  count: number;
}

/** Asks how many of each piece an order needs, where that isn't sure. Null when the seller leaves. */
export function choosePieces(
  doubt: string,
  note: string,
  choices: readonly Choice[],
): Promise<number[] | null> {
  return new Promise((resolve) => {
    const isPictured = choices.some(({ picture }) => picture);
    const counts = choices.map((choice) => choice.count);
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
      );
      draw(
        foot,
        press(`Make ${count(all, 'piece')}`, () => (resolve(counts), close()), 'primary', {
          disabled: all === 0,
        }),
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
