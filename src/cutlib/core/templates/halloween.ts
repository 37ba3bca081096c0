import type { Shape } from '../geom.js';
import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';

const NAME = (def: string, max = 12) => text('name', 'Name', def, max);

export function halloween({ G, A, C, fit, within, under, L }: TemplateKit): TemplateRecord[] {
  const { circle, union, diff, offset } = G;

  /** A spider on a thread, to hang in a corner web of radius 90. */
  const spider = (): Shape => {
    const legs = [-1, 1].flatMap((s) =>
      [
        [-0.9, -0.55],
        [-0.4, -0.2],
        [0.2, 0.25],
        [0.7, 0.75],
      ].map(([knee, foot]) =>
        G.stroke(
          [
            [70, 70],
            [70 + 6 * s, 70 + 6 * knee],
            [70 + 10 * s, 70 + 12 * foot],
          ],
          1.1,
        ),
      ),
    );
    const thread = G.stroke(
      [
        [70, 62],
        [61, 44],
      ],
      0.8,
    );
    return union(circle(70, 72, 4.6), circle(70, 65, 3), thread, ...legs);
  };

  return [
    template({
      id: 'hw-pumpkin-name',
      name: 'Pumpkin with a name',
      tags: ['pumpkin', 'name', 'fall', 'halloween'],
      use: 'layered',
      size: 110,
      fields: [NAME('Ethan'), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { pumpkin, stem } = A.pumpkin(0, 0, 100);
        const plate = G.rect(-36, -4, 72, 20, 6);
        return [
          L('Pumpkin', C.orange, under(pumpkin, stem)),
          L('Stem and leaf', C.green, stem),
          L('Name plate', C.cream, plate),
          L('Name', C.black, fit(name, font, -32, -0.5, 64, 13)),
        ];
      },
    }),
    template({
      id: 'hw-jack-o-lantern',
      name: "Jack-o'-lantern face pumpkin",
      tags: ['jack o lantern', 'pumpkin', 'face', 'halloween'],
      use: 'layered',
      size: 110,
      fields: [],
      build: () => {
        const { pumpkin, stem } = A.pumpkin(0, 0, 100, { face: true });
        return [L('Pumpkin', C.orange, under(pumpkin, stem)), L('Stem and leaf', C.green, stem)];
      },
    }),
    template({
      id: 'hw-trick-or-treat-bag',
      name: 'Trick or treat bag with a name',
      tags: ['trick or treat', 'bag', 'name', 'bats'],
      use: 'vinyl',
      size: 180,
      fields: [text('words', 'Words', 'Trick or Treat', 18), NAME('Noah'), letters('great-vibes')],
      build: ({ words, name, font }) => [
        L(
          'Words and bats',
          C.black,
          union(
            fit(words, 'luckiest-guy', -80, -40, 160, 26),
            A.bat(-66, 18, 30),
            A.bat(62, -48, 24),
            A.bat(68, 24, 18),
          ),
        ),
        L('Name', C.orange, fit(name, font, -48, -8, 104, 50)),
      ],
    }),
    template({
      id: 'hw-boo-ghost',
      name: 'Ghost saying Boo',
      tags: ['ghost', 'boo', 'halloween', 'cute'],
      use: 'vinyl',
      size: 140,
      fields: [text('words', 'Words', 'Boo!', 10), letters('luckiest-guy')],
      build: ({ words, font }) => {
        const { ghost, face } = A.ghost(-24, 0, 90);
        return [
          L('Outline', C.black, offset(union(ghost, face), 1.8)),
          L('Ghost', C.white, ghost),
          L('Words', C.black, fit(words, font, 16, -46, 74, 34)),
        ];
      },
    }),
    template({
      id: 'hw-bat-set',
      name: 'Flying bats, set of five',
      tags: ['bats', 'wall', 'window', 'decor', 'halloween'],
      use: 'any',
      size: 200,
      fields: [],
      build: () => [
        L(
          'Bats',
          C.black,
          union(
            A.bat(-32, -22, 80),
            A.bat(42, -30, 60),
            A.bat(-4, 15, 50),
            A.bat(49, 5, 44),
            A.bat(-52, 8, 30),
          ),
        ),
      ],
    }),
    template({
      id: 'hw-witch-hat-name',
      name: 'Witch hat with a name',
      tags: ['witch', 'hat', 'name', 'halloween'],
      use: 'vinyl',
      size: 120,
      fields: [NAME('Luna'), letters('great-vibes')],
      build: ({ name, font }) => {
        const { hat, band } = A.witchHat(0, -20, 100);
        return [
          L('Hat', C.black, hat),
          L('Band and name', C.purple, union(band, fit(name, font, -50, 8, 100, 40))),
          L('Star', C.yellow, G.star(5, -29, 6, 2.6)),
        ];
      },
    }),
    template({
      id: 'hw-spider-web-corners',
      name: 'Spider web corners, pair',
      tags: ['spider', 'web', 'corner', 'window', 'halloween'],
      use: 'vinyl',
      size: 200,
      fields: [],
      build: () => {
        const web = A.web(0, 0, 90);
        return [L('Webs', C.black, union(web, spider(), G.move(G.mirror(web), 200, 0)))];
      },
    }),
    template({
      id: 'hw-happy-halloween-sign',
      name: 'Happy Halloween sign with bats',
      tags: ['happy halloween', 'sign', 'bats', 'moon'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Happy', 12),
        text('line2', 'Big words', 'Halloween', 14),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => [
        L('Moon', C.yellow, A.moon(-63, -27, 16)),
        L(
          'Words',
          C.orange,
          union(fit(line1, font, -34, -50, 76, 48), fit(line2, 'luckiest-guy', -80, 2, 160, 36)),
        ),
        L('Bats', C.black, union(A.bat(-46, -29, 22), A.bat(60, -34, 26), A.bat(67, -16, 15))),
      ],
    }),
    template({
      id: 'hw-moon-bats',
      name: 'Moon with flying bats',
      tags: ['moon', 'bats', 'night', 'halloween'],
      use: 'vinyl',
      size: 150,
      fields: [],
      build: () => [
        L('Moon', C.yellow, A.moon(0, 0, 60)),
        L('Bats', C.black, union(A.bat(30, -26, 40), A.bat(14, 0, 28), A.bat(38, 14, 20))),
      ],
    }),
    template({
      id: 'hw-black-cat-name',
      name: 'Black cat with a name',
      tags: ['cat', 'black cat', 'name', 'halloween'],
      use: 'vinyl',
      size: 130,
      fields: [NAME('Salem'), letters('pacifico')],
      build: ({ name, font }) => {
        const cat = A.cat(-6, -20, 100);
        return [
          L('Moon', C.yellow, diff(A.moon(32, -47, 24), offset(cat, 1.5))),
          L('Cat', C.black, cat),
          L('Name', C.orange, fit(name, font, -45, 34, 90, 32)),
        ];
      },
    }),
    template({
      id: 'fall-leaf-set',
      name: 'Fall leaves, set of three',
      tags: ['leaves', 'maple', 'fall', 'autumn', 'decor'],
      use: 'any',
      size: 200,
      fields: [],
      build: () => [
        L('Orange leaf', C.orange, A.maple(-72, 0, 80)),
        L('Red leaf', C.red, A.maple(4, -8, 70)),
        L('Gold leaf', C.gold, A.leaf(62, 0, 70, 36, 25)),
      ],
    }),
    template({
      id: 'fall-thankful-sign',
      name: 'Thankful sign with leaves',
      tags: ['thankful', 'thanksgiving', 'fall', 'sign'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('words', 'Words', 'Thankful', 14),
        text('small', 'Small words', 'and blessed', 20, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ words, small, font }) => [
        L(
          'Words',
          C.brown,
          union(fit(words, font, -72, -30, 144, 54), fit(small, 'montserrat', -44, 29, 88, 10)),
        ),
        L(
          'Leaves',
          C.orange,
          union(A.maple(-80, -32, 24), A.leaf(-63, -37, 20, 10, 40), A.maple(78, 31, 22)),
        ),
      ],
    }),
    template({
      id: 'fall-happy-fall-sign',
      name: 'Happy fall sign with a pumpkin',
      tags: ['happy fall', 'pumpkin', 'autumn', 'sign'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Happy', 12),
        text('line2', 'Big words', 'Fall', 12),
        letters('pacifico'),
      ],
      build: ({ line1, line2, font }) => {
        const { pumpkin, stem } = A.pumpkin(-52, 4, 70);
        return [
          L('Pumpkin', C.orange, pumpkin),
          L('Stem', C.green, stem),
          L('Words', C.brown, union(fit(line1, font, -13, -38, 68, 36), fit(line2, 'bebas', -13, 2, 68, 40))),
        ];
      },
    }),
    template({
      id: 'fall-place-card',
      name: 'Thanksgiving place card',
      tags: ['place card', 'thanksgiving', 'name', 'table'],
      use: 'layered',
      size: 100,
      fields: [NAME('Grandpa Joe', 16), letters('great-vibes')],
      build: ({ name, font }) => {
        const { nut, cap } = A.acorn(38, -14, 20);
        const card = G.rect(-50, -28, 100, 56, 4);
        const leaf = A.maple(-38, -15, 18);
        const free = diff(card, offset(union(leaf, nut, cap), 1.2));
        return [
          L('Card', C.cream, card),
          L('Name and acorn cap', C.brown, union(within(free, name, font, -42, -6, 84, 28), cap)),
          L('Leaf and acorn', C.orange, union(leaf, nut)),
        ];
      },
    }),
    template({
      id: 'fall-acorn-tag',
      name: 'Acorn gift tag',
      tags: ['acorn', 'gift tag', 'fall', 'name'],
      use: 'layered',
      size: 90,
      fields: [NAME('Lily'), letters('pacifico')],
      build: ({ name, font }) => {
        const { nut, cap } = A.acorn(30, 0, 30);
        return [
          L('Tag', C.tan, A.tag(0, 0, 90, 42)),
          L('Acorn cap and name', C.brown, union(cap, fit(name, font, -26, -12, 42, 24))),
          L('Acorn', C.orange, nut),
        ];
      },
    }),
  ];
}
