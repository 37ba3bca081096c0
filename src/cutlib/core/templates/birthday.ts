import { shapesOf } from '../../../base/core/lettering.js';
import type { TemplateKit } from '../helpers.js';
import { letters, number, template, text, type TemplateRecord } from '../template.js';
import { stacked, topper } from './topper.js';

const AGE = (def: number) => number('age', 'Age', def, 0, 120);

export function birthday(kit: TemplateKit): TemplateRecord[] {
  const { G, T, A, C, fit, on, clear, under, L, grid } = kit;

  return [
    template({
      id: 'bday-happy-birthday-topper',
      name: 'Happy Birthday cake topper',
      tags: ['cake topper', 'happy birthday', 'stars'],
      use: 'paper',
      pieces: 1,
      size: 160,
      fields: [
        text('line1', 'Top words', 'Happy', 12),
        text('line2', 'Big words', 'Birthday', 12),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) =>
        topper(kit, stacked(kit, fit(line1, font, -40, -42, 80, 32), fit(line2, 'bebas', -70, -6, 140, 34)), {
          top: C.white,
          back: C.gold,
          extras: [A.star5(-56, -30, 7), A.star5(56, -30, 7)],
        }),
    }),
    template({
      id: 'bday-name-age-topper',
      name: 'Name and age cake topper',
      tags: ['cake topper', 'name', 'age', 'number'],
      use: 'paper',
      pieces: 1,
      size: 150,
      fields: [text('name', 'Name', 'Lily', 12), AGE(5), letters('pacifico')],
      build({ name, age, font }) {
        const words = fit(name, font, -70, -24, 88, 36, { ax: 1 });
        const number = fit(String(age), 'luckiest-guy', 8, -36, 40, 52, { ax: 0 });
        return topper(kit, G.union(words, clear(number, words, [1, 0])), { top: C.white, back: C.pink });
      },
    }),
    template({
      id: 'bday-big-number-topper',
      name: 'Big number cake topper',
      tags: ['cake topper', 'number', 'age', 'stars'],
      use: 'paper',
      pieces: 1,
      size: 130,
      fields: [AGE(30), letters('luckiest-guy')],
      build: ({ age, font }) =>
        topper(kit, fit(String(age), font, -40, -50, 80, 80), {
          top: C.gold,
          back: C.white,
          extras: [A.star5(-48, -40, 8), A.star5(46, -46, 6), A.star5(52, -26, 4)],
          n: age < 10 ? 1 : 2,
        }),
    }),
    template({
      id: 'bday-letter-banner',
      name: 'Birthday banner, one letter per flag',
      tags: ['banner', 'bunting', 'pennant', 'letters', 'happy birthday'],
      use: 'layered',
      size: 400,
      fields: [text('words', 'Words', 'Happy Birthday', 16), letters('luckiest-guy')],
      build: ({ words, font }) => {
        // Split the text into letters, not characters. The letter "ọ́" has two characters, and its accent would get a
        // flag of its own.
        const chars = shapesOf(T.clean(words, font).replace(/\s/g, '')).slice(0, 16);
        if (chars.length === 0) return [];
        const flags = grid(
          chars.map(() => A.pennant(0, 0, 60, 80)),
          Math.min(6, chars.length),
          6,
        );
        // All letters have the same font size and baseline, however far they reach up or down.
        const boxes = chars.map((char) => G.bbox(T.line(char, font, 100).shape));
        const [top, foot] = [Math.min(...boxes.map(({ y }) => y)), Math.max(...boxes.map(({ y1 }) => y1))];
        const k = Math.min(40 / Math.max(...boxes.map(({ w }) => w)), 36 / (foot - top));
        const marks = chars.map((char, i) => {
          const { cx, y } = G.bbox(flags[i]);
          return on(char, font, 100 * k, cx, y + 32 - (k * (top + foot)) / 2);
        });
        return [L('Flags', C.pink, G.union(...flags)), L('Letters', C.white, G.union(...marks))];
      },
    }),
    template({
      id: 'bday-balloon-name',
      name: 'Balloon with a name',
      tags: ['balloon', 'name', 'party', 'decal'],
      use: 'vinyl',
      size: 140,
      fields: [text('name', 'Name', 'Max', 10), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { balloon, string } = A.balloon(0, 0, 80, 96);
        return [
          L('Balloon', C.sky, balloon),
          L('Name', C.white, fit(name, font, -30, -20, 60, 36)),
          L('String', C.charcoal, string),
        ];
      },
    }),
    template({
      id: 'bday-birthday-girl-shirt',
      name: 'Birthday girl or boy shirt decal',
      tags: ['birthday girl', 'birthday boy', 'shirt', 'crown'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Birthday', 12),
        text('line2', 'Big words', 'Girl', 10),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => [
        L('Crown', C.gold, A.crown(0, -44, 50)),
        L(
          'Words',
          C.pink,
          G.union(fit(line1, 'bebas', -50, -24, 100, 24, { upper: true }), fit(line2, font, -60, 6, 120, 56)),
        ),
      ],
    }),
    template({
      id: 'bday-crown-name',
      name: 'Crown with a name',
      tags: ['crown', 'name', 'prince', 'princess', 'king', 'queen'],
      use: 'vinyl',
      size: 140,
      fields: [text('name', 'Name', 'Sophia', 12), letters('great-vibes')],
      build: ({ name, font }) => [
        L('Crown', C.gold, A.crown(0, -30, 100)),
        L('Name', C.purple, fit(name, font, -60, 6, 120, 44)),
      ],
    }),
    template({
      id: 'bday-cake-name',
      name: 'Birthday cake with a name',
      tags: ['cake', 'name', 'candles', 'party'],
      use: 'layered',
      size: 140,
      fields: [text('name', 'Name', 'Ava', 10), number('candles', 'Candles', 3, 1, 9), letters('pacifico')],
      build: ({ name, candles, font }) => {
        const drawn = A.cake(0, 0, 110, { candles });
        const wicks = G.pieces(drawn.flames).map((flame) => {
          const { cx, y1 } = G.bbox(flame);
          return G.rect(cx - 1, y1 - 3, 2, 8);
        });
        return [
          L('Cake', C.pink, under(...Object.values(drawn), ...wicks)),
          L('Icing', C.white, drawn.icing),
          L('Candles', C.sky, drawn.candles),
          L('Flames', C.yellow, drawn.flames),
          L('Name', C.white, fit(name, font, -42, 18, 84, 20)),
        ];
      },
    }),
    template({
      id: 'bday-cheers-years-topper',
      name: 'Cheers to years cake topper',
      tags: ['cake topper', 'cheers', 'years', 'adult', 'age'],
      use: 'paper',
      pieces: 1,
      size: 160,
      fields: [
        text('line1', 'Top words', 'Cheers to', 14),
        AGE(40),
        text('line3', 'Bottom words', 'years', 10),
      ],
      build: ({ line1, age, line3 }) =>
        topper(
          kit,
          stacked(
            kit,
            fit(line1, 'great-vibes', -50, -46, 100, 26),
            fit(String(age), 'bebas', -26, -18, 52, 46),
            fit(line3, 'great-vibes', -30, 28, 60, 22),
          ),
          { top: C.gold, back: C.charcoal },
        ),
    }),
    template({
      id: 'bday-first-birthday-topper',
      name: 'First birthday cake topper',
      tags: ['cake topper', 'one', 'first birthday', 'baby'],
      use: 'paper',
      pieces: 1,
      size: 130,
      fields: [text('word', 'Word', 'one', 8), letters('pacifico')],
      build: ({ word, font }) => {
        const words = fit(word, font, -50, -40, 100, 60);
        const extras = [A.star5(-40, -40, 7), A.star5(44, -44, 5)];
        return topper(kit, words, {
          top: C.white,
          back: C.sky,
          extras: extras.map((star) => clear(star, words, [0, -1])),
        });
      },
    }),
    template({
      id: 'bday-gift-tag',
      name: 'Birthday gift tag',
      tags: ['gift tag', 'present', 'name', 'birthday'],
      use: 'layered',
      size: 85,
      fields: [
        text('name', 'Name', 'Noah', 12),
        text('words', 'Small words', 'Happy Birthday', 18, { optional: true }),
        letters('pacifico'),
      ],
      build: ({ name, words, font }) => {
        const gift = A.giftBox(25, 0, 24);
        return [
          L('Tag', C.white, A.tag(0, 0, 85, 42)),
          L('Gift', C.sky, gift.box),
          L(
            'Ribbon and words',
            C.pink,
            G.union(
              gift.ribbon,
              fit(words, 'montserrat', -26, -13, 36, 5),
              fit(name, font, -26, words ? -5 : -9, 36, 18),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'bday-party-hat-name',
      name: 'Party hat with a name',
      tags: ['party hat', 'name', 'party'],
      use: 'vinyl',
      size: 120,
      fields: [text('name', 'Name', 'Theo', 10), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { hat, trim } = A.partyHat(-50, 0, 80);
        return [
          L('Hat', C.purple, hat),
          L('Stripes', C.yellow, trim),
          L('Name', C.purple, fit(name, font, -20, -16, 110, 56, { ax: 0, ay: 1 })),
        ];
      },
    }),
    template({
      id: 'bday-lets-celebrate-sign',
      name: "Let's celebrate party sign",
      tags: ['party', 'sign', 'celebrate', 'balloons'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Top words', "Let's", 12),
        text('line2', 'Big words', 'Celebrate', 14),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        const left = A.balloon(-77, -16, 30, 38);
        const small = A.balloon(-59, -4, 26, 32);
        const right = A.balloon(66, -14, 30, 38);
        return [
          L(
            'Words',
            C.charcoal,
            G.union(
              fit(line1, font, -38, -46, 76, 40),
              fit(line2, 'bebas', -44, 0, 92, 38, { upper: true }),
              left.string,
              small.string,
              right.string,
            ),
          ),
          L('Balloons', C.pink, G.union(left.balloon, right.balloon)),
          L('Balloon 2', C.sky, G.diff(small.balloon, G.offset(left.balloon, 0.8))),
        ];
      },
    }),
  ];
}
