import type { Shape } from '../geom.js';
import type { TemplateKit } from '../helpers.js';
import { letters, number, template, text, type TemplateRecord } from '../template.js';
import { stacked, topper } from './topper.js';

const SCRIPT = letters('great-vibes');
const DATE = text('date', 'Date', '06.20.2027', 18, { optional: true });

export function wedding(kit: TemplateKit): TemplateRecord[] {
  const { G, A, C, fit, within, clear, L } = kit;
  const { heart, rect, union, diff } = G;

  const laurels = (cy: number, r: number, a0: number, a1: number, n: number): Shape => {
    const sprig = A.laurel(0, cy, r, a0, a1, { n });
    return union(sprig, G.mirror(sprig));
  };

  return [
    template({
      id: 'wed-mr-mrs-topper',
      name: 'Mr & Mrs cake topper',
      tags: ['cake topper', 'mr and mrs', 'surname', 'wedding'],
      use: 'paper',
      pieces: 1,
      size: 160,
      fields: [text('top', 'Top words', 'Mr & Mrs', 20), text('name', 'Last name', 'Bennett', 18), SCRIPT],
      build: ({ top, name, font }) =>
        topper(kit, stacked(kit, fit(top, font, -40, -40, 80, 30), fit(name, 'bebas', -70, -6, 140, 34)), {
          top: C.white,
          back: C.gold,
        }),
    }),
    template({
      id: 'wed-names-heart-topper',
      name: 'Names and heart cake topper',
      tags: ['cake topper', 'names', 'heart', 'couple'],
      use: 'paper',
      pieces: 1,
      size: 160,
      fields: [text('a', 'First name', 'Emma', 16), text('b', 'Second name', 'James', 16), SCRIPT],
      build: ({ a, b, font }) =>
        topper(
          kit,
          union(fit(a, font, -80, -24, 70, 34, { ax: 1 }), fit(b, font, 10, -24, 70, 34, { ax: 0 })),
          { top: C.white, back: C.gold, extras: [heart(0, -8, 16)] },
        ),
    }),
    template({
      id: 'wed-place-card',
      name: 'Wedding place card',
      tags: ['place card', 'name', 'table', 'laurel'],
      use: 'layered',
      size: 90,
      fields: [text('name', 'Guest name', 'Olivia Carter', 20), SCRIPT],
      build: ({ name, font }) => [
        L('Card', C.cream, rect(-45, -27, 90, 54, 3)),
        L(
          'Name and heart',
          C.charcoal,
          union(
            heart(0, -17, 7),
            rect(-26, -17.4, 18, 0.8),
            rect(8, -17.4, 18, 0.8),
            fit(name, font, -38, -9, 76, 28),
          ),
        ),
      ],
    }),
    template({
      id: 'wed-table-number',
      name: 'Table number sign',
      tags: ['table number', 'table', 'sign', 'reception'],
      use: 'vinyl',
      size: 150,
      fields: [text('word', 'Word', 'Table', 12), number('num', 'Number', 1, 0, 99), SCRIPT],
      build: ({ word, num, font }) => {
        const wreath = laurels(6, 58, 100, 240, 9);
        const free = diff(rect(-60, -60, 120, 130), G.offset(wreath, 1.5));
        const top = within(free, word, font, -31, -38, 62, 24);
        const number = clear(fit(String(num), 'bebas', -32, -8, 64, 50), top, [0, 1]);
        return [L('Words', C.charcoal, union(top, number, wreath))];
      },
    }),
    template({
      id: 'wed-welcome-sign',
      name: 'Welcome to our wedding sign',
      tags: ['welcome', 'sign', 'wedding', 'names', 'date'],
      use: 'vinyl',
      size: 300,
      fields: [
        text('top', 'Top words', 'Welcome to the wedding of', 30),
        text('a', 'First name', 'Sarah', 16),
        text('b', 'Second name', 'Michael', 16),
        DATE,
        SCRIPT,
      ],
      build: ({ top, a, b, date, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(top, 'montserrat', -70, -76, 140, 9, { upper: true }),
            fit(a, font, -80, -60, 160, 50),
            fit('&', 'great-vibes', -12, -8, 24, 18),
            fit(b, font, -80, 12, 160, 50),
            rect(-45, 70, 30, 0.9),
            rect(15, 70, 30, 0.9),
            fit(date, 'montserrat', -40, 76, 80, 9),
          ),
        ),
      ],
    }),
    template({
      id: 'wed-monogram-laurel',
      name: 'Laurel wreath wedding monogram',
      tags: ['monogram', 'laurel', 'initials', 'date'],
      use: 'vinyl',
      size: 150,
      fields: [text('a', 'First initial', 'S', 1), text('b', 'Second initial', 'M', 1), DATE, SCRIPT],
      build: ({ a, b, date, font }) => {
        const and = fit('&', 'great-vibes', -6, -6, 12, 14);
        const left = clear(fit(a, font, -36, -30, 30, 40), and, [-1, 0]);
        const right = clear(fit(b, font, 6, -24, 30, 40), union(and, left), [1, 0]);
        const initials = union(left, and, right);
        const under = clear(fit(date, 'montserrat', -22, 26, 44, 7), initials, [0, 1]);
        return [L('Monogram', C.gold, union(laurels(0, 60, 105, 255, 10), initials, under))];
      },
    }),
    template({
      id: 'wed-just-married',
      name: 'Just married car decal',
      tags: ['just married', 'car', 'decal', 'hearts'],
      use: 'vinyl',
      size: 300,
      fields: [
        text('words', 'Words', 'Just Married', 18),
        text('small', 'Small words', '', 24, { optional: true }),
        SCRIPT,
      ],
      build: ({ words, small, font }) => {
        const drawn = fit(words, font, -110, -30, 220, 60);
        const { x1, y } = G.bbox(drawn);
        const hearts = union(heart(x1 + 10, y + 8, 14), heart(x1 + 22, y - 2, 9));
        return [L('Decal', C.white, union(drawn, hearts, fit(small, 'montserrat', -60, 36, 120, 10)))];
      },
    }),
    template({
      id: 'wed-mr-mrs-chair-signs',
      name: 'Mr and Mrs chair signs, pair',
      tags: ['chair', 'mr', 'mrs', 'bride', 'groom', 'signs'],
      use: 'layered',
      size: 200,
      fields: [text('a', 'Left sign', 'Mr', 8), text('b', 'Right sign', 'Mrs', 8), SCRIPT],
      build: ({ a, b, font }) => {
        const plate = (x: number): Shape =>
          diff(rect(x - 45, -30, 90, 60, 30), G.circle(x - 33, 0, 2.5), G.circle(x + 33, 0, 2.5));
        const [left, right] = [plate(-50), plate(50)];
        const on = (sign: Shape, words: string, x: number): Shape =>
          within(G.offset(sign, -2.5), words, font, x, -20, 60, 36);
        return [
          L('Signs', C.white, union(left, right)),
          L('Words', C.charcoal, union(on(left, a, -80), on(right, b, 20))),
        ];
      },
    }),
    template({
      id: 'wed-save-the-date',
      name: 'Save the date card front',
      tags: ['save the date', 'card', 'names', 'date'],
      use: 'layered',
      size: 150,
      fields: [text('a', 'Names', 'Ava & Liam', 22), DATE, SCRIPT],
      build: ({ a, date, font }) => [
        L('Card', C.cream, rect(-70, -50, 140, 100, 4)),
        L(
          'Words',
          C.charcoal,
          union(
            fit('SAVE THE DATE', 'montserrat', -34, -39, 68, 7),
            fit(a, font, -56, -26, 112, 32),
            fit(date, 'bebas', -30, 10, 60, 11),
          ),
        ),
        L('Rings', C.gold, A.rings2(0, 34, 26, 1.5)),
      ],
    }),
    template({
      id: 'wed-thank-you-tag',
      name: 'Wedding favor thank you tag',
      tags: ['favor', 'thank you', 'tag', 'names'],
      use: 'layered',
      size: 80,
      fields: [text('words', 'Words', 'Thank you', 14), text('a', 'Names', 'Ava & Liam', 26), DATE, SCRIPT],
      build: ({ words, a, date, font }) => [
        L('Tag', C.white, A.tag(0, 0, 80, 44)),
        L(
          'Words',
          C.charcoal,
          union(
            fit(words, font, -22, -17, 56, 18),
            fit(a, 'montserrat', -20, 4, 52, 5, { upper: true }),
            fit(date, 'montserrat', -14, 12.5, 40, 3.8),
          ),
        ),
      ],
    }),
    template({
      id: 'wed-guestbook-sign',
      name: 'Please sign our guestbook sign',
      tags: ['guestbook', 'sign', 'wedding', 'words'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Top words', 'Please sign our', 20),
        text('line2', 'Big words', 'Guestbook', 14),
        SCRIPT,
      ],
      build: ({ line1, line2, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(line1, 'montserrat', -55, -42, 110, 10, { upper: true }),
            fit(line2, font, -80, -26, 160, 52),
            A.heartLine(0, 38, 18, 1.6),
          ),
        ),
      ],
    }),
    template({
      id: 'wed-two-hearts-sign',
      name: 'Two hearts, one home sign',
      tags: ['sign', 'couple', 'names', 'home', 'est'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Words', 'Two hearts, one home', 26),
        text('name', 'Family name', 'The Carters', 18),
        text('year', 'Since', '2027', 8, { optional: true }),
        SCRIPT,
      ],
      build: ({ line1, name, year, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            heart(0, -54, 10),
            fit(line1, 'montserrat', -80, -44, 160, 11, { upper: true }),
            fit(name, font, -90, -26, 180, 46),
            year ? fit(`EST. ${year}`, 'montserrat', -24, 30, 48, 9) : [],
          ),
        ),
      ],
    }),
  ];
}
