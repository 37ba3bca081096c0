import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';

/** Four candy hearts, each with its position and color. */
const SWEETS = [
  { x: -40, y: -36, color: 'blush' },
  { x: 40, y: -36, color: 'mint' },
  { x: -40, y: 36, color: 'lavender' },
  { x: 40, y: 36, color: 'yellow' },
] as const;

export function valentine({ G, A, C, fit, within, clear, L }: TemplateKit): TemplateRecord[] {
  const { heart, rect, union, diff, offset } = G;

  return [
    template({
      id: 'val-heart-two-names',
      name: 'Heart with two names',
      tags: ['heart', 'names', 'couple', 'love'],
      use: 'layered',
      size: 110,
      fields: [
        text('a', 'First name', 'Emma', 16),
        text('b', 'Second name', 'Jack', 16),
        letters('great-vibes'),
      ],
      build: ({ a, b, font }) => {
        const whole = heart(0, 0, 100);
        const room = offset(whole, -6);
        const first = within(room, a, font, -37, -19, 74, 18);
        const and = clear(fit('&', 'great-vibes', -5, 0, 10, 8), first, [0, 1]);
        const free = diff(room, offset(union(first, and), 1.2));
        const second = within(free, b, font, -21, G.bbox(and).y1 + 1.5, 42, 15, { ay: 0 });
        return [
          L('Heart', C.red, whole),
          L('Names', C.white, union(first, and, second, A.outline(offset(whole, -3.5), 1.1))),
        ];
      },
    }),
    template({
      id: 'val-love-heart-o',
      name: 'LOVE with a heart for the O',
      tags: ['love', 'word', 'heart', 'decal'],
      use: 'vinyl',
      size: 160,
      fields: [],
      build: () => [
        L('Letters', C.charcoal, union(fit('L', 'bebas', 0, 0, 30, 60), fit('VE', 'bebas', 70, 0, 62, 60))),
        L('Heart', C.red, G.rotate(heart(50, 31, 40), -12, 50, 31)),
      ],
    }),
    template({
      id: 'val-be-mine-heart',
      name: 'Be mine heart',
      tags: ['be mine', 'heart', 'valentine', 'words'],
      use: 'layered',
      size: 100,
      fields: [text('words', 'Words', 'Be Mine', 12), letters('pacifico')],
      build: ({ words, font }) => {
        const whole = heart(0, 0, 100);
        return [
          L('Heart', C.pink, whole),
          L('Words', C.white, within(offset(whole, -3), words, font, -36, -24, 72, 34)),
        ];
      },
    }),
    template({
      id: 'val-conversation-hearts',
      name: 'Sweet message hearts, set of four',
      tags: ['conversation hearts', 'candy', 'words', 'set'],
      use: 'layered',
      size: 160,
      fields: [
        text('w1', 'Heart 1', 'Be Mine', 10),
        text('w2', 'Heart 2', 'Hug Me', 10),
        text('w3', 'Heart 3', 'So Sweet', 10),
        text('w4', 'Heart 4', 'Love You', 10),
      ],
      build: ({ w1, w2, w3, w4 }) => {
        const words = [w1, w2, w3, w4].map((word, i) => {
          const { x, y } = SWEETS[i];
          return fit(word, 'luckiest-guy', x - 22, y - 14, 44, 18);
        });
        return [
          ...SWEETS.map(({ x, y, color }, i) => L(`Heart ${i + 1}`, C[color], heart(x, y, 74))),
          L('Words', C.rose, union(...words)),
        ];
      },
    }),
    template({
      id: 'val-heart-arrow-initials',
      name: 'Heart and arrow with initials',
      tags: ['heart', 'arrow', 'initials', 'cupid', 'couple'],
      use: 'layered',
      size: 140,
      fields: [text('a', 'First initial', 'J', 2), text('b', 'Second initial', 'M', 2), letters('lobster')],
      build: ({ a, b, font }) => {
        const whole = heart(0, 0, 90);
        return [
          L('Arrow', C.gold, A.arrow(-62, 30, 62, -30, 3.4)),
          L('Heart', C.red, whole),
          L('Initials', C.white, fit(`${a} + ${b}`, font, -28, -16, 56, 22)),
        ];
      },
    }),
    template({
      id: 'val-happy-valentines-sign',
      name: "Happy Valentine's Day sign",
      tags: ['happy valentines day', 'sign', 'hearts', 'words'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Happy', 12),
        text('line2', 'Big words', "Valentine's Day", 18),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        const side = union(heart(-64, -18, 18), heart(-49, -34, 10));
        return [
          L('Words', C.red, union(fit(line1, font, -40, -44, 80, 40), fit(line2, 'bebas', -78, 2, 156, 36))),
          L('Hearts', C.pink, union(side, G.mirror(side))),
        ];
      },
    }),
    template({
      id: 'val-heart-of-hearts',
      name: 'Heart of little hearts with a name',
      tags: ['heart', 'hearts', 'wreath', 'name'],
      use: 'vinyl',
      size: 150,
      fields: [text('name', 'Name or words', 'Sophie', 12), letters('great-vibes')],
      build: ({ name, font }) => {
        // Next to the lowest heart, there is only room for small ones.
        const small = (i: number): boolean => i % 2 === 1 || i === 12 || i === 14;
        const hearts = A.heartPoints(0, 0, 130, 26).map(([x, y], i) => heart(x, y, small(i) ? 11 : 15));
        const room = diff(rect(-60, -40, 120, 120), offset(union(...hearts), 1.5));
        return [
          L('Little hearts', C.pink, union(...hearts)),
          L('Name', C.red, within(room, name, font, -38, -3, 76, 26)),
        ];
      },
    }),
    template({
      id: 'val-heart-gift-tag',
      name: 'Heart gift tag',
      tags: ['gift tag', 'heart', 'name', 'valentine'],
      use: 'layered',
      size: 70,
      fields: [
        text('to', 'Name', 'Mia', 10),
        text('small', 'Small words', 'Love you', 12, { optional: true }),
        letters('pacifico'),
      ],
      build: ({ to, small, font }) => {
        const whole = heart(0, 0, 70);
        const punched = G.circle(0, -11.5, 2.6);
        const room = diff(offset(whole, -1.5), offset(punched, 1.2));
        const name = within(room, to, font, -21, -5, 42, 15);
        const free = diff(room, offset(name, 1));
        return [
          L('Tag', C.red, diff(whole, punched)),
          L('Words', C.white, union(name, within(free, small, 'montserrat', -10, 12.5, 20, 5))),
        ];
      },
    }),
    template({
      id: 'val-class-valentine',
      name: 'Class valentine card front',
      tags: ['class', 'kids', 'valentine', 'card', 'from'],
      use: 'layered',
      size: 120,
      fields: [
        text('words', 'Words', "Happy Valentine's Day", 24),
        text('name', 'From', 'Leo', 14),
        letters('luckiest-guy'),
      ],
      build: ({ words, name, font }) => [
        L('Card', C.white, rect(-60, -40, 120, 80, 5)),
        L(
          'Words',
          C.red,
          union(
            fit(words, font, -50, -24, 100, 26),
            fit('from', 'montserrat', -30, 14, 16, 8, { ax: 0 }),
            fit(name, 'great-vibes', -9, 6, 46, 24, { ax: 0 }),
          ),
        ),
        L(
          'Hearts',
          C.pink,
          union(heart(-50, 29, 9), heart(50, 29, 9), heart(-51, -31, 6), heart(51, -31, 6)),
        ),
      ],
    }),
    template({
      id: 'val-linked-hearts',
      name: 'Two linked hearts with initials',
      tags: ['hearts', 'linked', 'couple', 'initials', 'ornament'],
      use: 'vinyl',
      size: 120,
      fields: [text('a', 'Left initial', 'A', 1), text('b', 'Right initial', 'B', 1), letters('roboto-slab')],
      build: ({ a, b, font }) => {
        const left = G.rotate(A.heartLine(-18, 0, 64, 5), -14, -18, 0);
        const right = G.rotate(A.heartLine(18, 0, 64, 5), 14, 18, 0);
        const over = G.inter(left, rect(-60, -40, 60, 25));
        const free = diff(rect(-80, -60, 160, 120), offset(union(left, right), 1.5));
        return [
          L('Hearts', C.red, union(left, diff(right, offset(over, 1.4)))),
          L(
            'Initials',
            C.rose,
            union(within(free, a, font, -36.5, -10, 19, 19), within(free, b, font, 17.5, -10, 19, 19)),
          ),
        ];
      },
    }),
    template({
      id: 'val-xoxo',
      name: 'XOXO with hearts',
      tags: ['xoxo', 'hugs', 'kisses', 'decal'],
      use: 'vinyl',
      size: 160,
      fields: [text('words', 'Words', 'XOXO', 10)],
      build: ({ words }) => [
        L('Words', C.pink, fit(words, 'luckiest-guy', -66, -20, 132, 40)),
        L('Hearts', C.red, union(heart(-62, -29, 14), heart(62, 30, 14), heart(56, -28, 8))),
      ],
    }),
    template({
      id: 'val-love-script-heart',
      name: 'Love in script with a heart tail',
      tags: ['love', 'script', 'heart', 'decal'],
      use: 'vinyl',
      size: 150,
      fields: [text('words', 'Words', 'love', 12), letters('great-vibes')],
      build: ({ words, font }) => {
        const drawn = fit(words, font, -60, -24, 110, 48);
        if (drawn.length === 0) return [];
        const { x1, y, cy } = G.bbox(drawn);
        // The tail starts at the end of the last letter. An accent may reach farther right, so ignore accents.
        const letters = drawn.filter((path) => G.bbox([path]).y1 > cy).flat();
        const last = letters.reduce((a, b) => (b.X > a.X ? b : a));
        const end = last.Y / G.K;
        const tail = G.bez(
          [last.X / G.K - 0.8, end],
          [x1 + 9, end - 3],
          [x1 + 12, (end + y) / 2],
          [x1 + 14, y - 2],
        );
        return [L('Words', C.red, union(drawn, G.stroke(tail, 1.6), heart(x1 + 15, y - 8, 14)))];
      },
    }),
  ];
}
