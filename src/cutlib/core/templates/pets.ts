import type { Shape } from '../geom.js';
import type { TemplateKit } from '../helpers.js';
import { choice, letters, number, template, text, type TemplateRecord } from '../template.js';

const PET = (def: string, max = 12) => text('name', "Pet's name", def, max);

export function pets({ G, A, C, fit, within, clear, sturdy, L }: TemplateKit): TemplateRecord[] {
  const { circle, heart, union, diff } = G;

  const paws = (x: number, y: number, w: number): Shape => union(A.paw(-x, y, w, -20), A.paw(x, y, w, 20));

  return [
    template({
      id: 'pet-paw-name',
      name: 'Paw print with a name',
      tags: ['paw', 'dog', 'cat', 'name'],
      use: 'vinyl',
      size: 120,
      fields: [PET('Buddy'), letters('pacifico')],
      build: ({ name, font }) => [
        L('Paw', C.brown, A.paw(0, -28, 70)),
        L('Name', C.charcoal, fit(name, font, -48, 4, 96, 40)),
      ],
    }),
    template({
      id: 'pet-bone-tag',
      name: 'Bone-shaped dog tag',
      tags: ['dog tag', 'bone', 'name', 'phone', 'collar'],
      use: 'laser',
      size: 60,
      fields: [
        PET('Max', 10),
        text('phone', 'Phone number (small)', '555-0123', 18, { optional: true }),
        letters('luckiest-guy'),
      ],
      build: ({ name, phone, font }) => {
        const bone = A.bone(0, 0, 60, 28);
        const room = G.offset(bone, -1.1);
        const top = phone
          ? within(room, name, font, -16, -6.2, 36, 7.4)
          : within(room, name, font, -16, -6, 36, 12);
        return [
          L('Cut', C.sky, diff(bone, circle(-23.5, 0, 2.2))),
          L('Engrave', C.navy, union(top, within(room, phone, 'montserrat', -15, 2.3, 34, 3.6))),
        ];
      },
    }),
    template({
      id: 'pet-cat-face-name',
      name: 'Cat face with a name',
      tags: ['cat', 'face', 'name', 'kitty'],
      use: 'vinyl',
      size: 110,
      fields: [PET('Luna'), letters('pacifico')],
      build: ({ name, font }) => [
        L('Cat', C.charcoal, A.catFace(0, -28, 80)),
        L('Name', C.pink, fit(name, font, -45, 12, 90, 32)),
      ],
    }),
    template({
      id: 'pet-bowl-decal',
      name: 'Pet bowl name decal',
      tags: ['bowl', 'food', 'dog', 'cat', 'name', 'bone'],
      use: 'vinyl',
      size: 140,
      fields: [
        PET('Daisy'),
        choice('kind', 'Little picture', [
          ['bone', 'Bone'],
          ['paw', 'Paw print'],
          ['fish', 'Fish'],
        ]),
        letters('pacifico'),
      ],
      build: ({ name, kind, font }) => {
        const words = fit(name, font, -60, -18, 110, 36);
        const { x1, cy } = G.bbox(words);
        const picture =
          kind === 'fish'
            ? A.fish(x1 + 14, cy, 22)
            : kind === 'paw'
              ? A.paw(x1 + 12, cy, 16)
              : A.bone(x1 + 14, cy, 22, 10);
        return [L('Decal', C.charcoal, union(words, picture))];
      },
    }),
    template({
      id: 'pet-treats-jar',
      name: 'Treats jar label',
      tags: ['treats', 'jar', 'label', 'dog', 'cat'],
      use: 'vinyl',
      size: 150,
      fields: [
        text('words', 'Word', 'Treats', 12),
        text('small', 'Small words', 'for good dogs', 20, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ words, small, font }) => [
        L(
          'Words',
          C.brown,
          union(
            fit(words, font, -60, -34, 120, 52),
            fit(small, 'montserrat', -38, 25, 76, 8, { upper: true }),
            paws(50, 29, 12),
          ),
        ),
      ],
    }),
    template({
      id: 'pet-round-tag',
      name: 'Round pet ID tag',
      tags: ['pet tag', 'id', 'collar', 'round', 'phone'],
      use: 'laser',
      size: 32,
      fields: [PET('Bella', 10), text('phone', 'Phone number', '555-0123', 18), letters('bebas')],
      build: ({ name, phone, font }) => [
        L('Cut', C.gold, diff(circle(0, 0, 16), circle(0, -12.5, 1.6))),
        L(
          'Engrave',
          C.charcoal,
          union(
            fit(name, font, -11, -8, 22, 8),
            fit(phone, 'montserrat', -11, 3, 22, 3.6),
            A.paw(0, 10.5, 4),
          ),
        ),
      ],
    }),
    template({
      id: 'pet-dog-mom',
      name: 'Dog mom with a paw heart',
      tags: ['dog mom', 'cat mom', 'shirt', 'mug', 'paw'],
      use: 'vinyl',
      size: 150,
      fields: [
        text('line1', 'First word', 'Dog', 10),
        text('line2', 'Script word', 'mom', 10),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        const whole = heart(-48, -2, 46);
        const paw = A.paw(-48, -2, 24);
        const first = fit(line1, 'bebas', -18, -28, 84, 30, { upper: true });
        return [
          L('Heart', C.pink, union(sturdy(diff(whole, G.offset(paw, 1.2))), sturdy(G.inter(paw, whole)))),
          L('Words', C.charcoal, union(first, clear(fit(line2, font, -16, 2, 80, 30), first, [0, 1]))),
        ];
      },
    }),
    template({
      id: 'pet-leash-sign',
      name: 'Leash hook sign',
      tags: ['leash', 'walk', 'sign', 'dog', 'hooks'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('words', 'Word', 'Walkies', 12),
        text('small', 'Small words', 'leashes', 14, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ words, small, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(words, font, -76, -38, 152, 58),
            fit(small, 'montserrat', -40, 29, 80, 9, { upper: true }),
            A.bone(-62, 33.5, 26, 11),
            A.bone(62, 33.5, 26, 11),
          ),
        ),
      ],
    }),
    template({
      id: 'pet-paw-heart-name',
      name: 'Heart outline with a paw and a name',
      tags: ['heart', 'paw', 'name', 'pet'],
      use: 'vinyl',
      size: 120,
      fields: [PET('Cooper'), letters('pacifico')],
      build: ({ name, font }) => [
        L('Heart and paw', C.red, union(A.heartLine(0, -24, 90, 4), A.paw(0, -28, 34))),
        L('Name', C.charcoal, fit(name, font, -48, 22, 96, 32)),
      ],
    }),
    template({
      id: 'pet-memorial',
      name: 'Pet memorial sign',
      tags: ['memorial', 'remembrance', 'pet', 'name', 'dates'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('top', 'Top words', 'Always by my side', 24),
        PET('Rocky'),
        text('dates', 'Years', '2012 - 2026', 16, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ top, name, dates, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(top, 'montserrat', -60, -40, 120, 9, { upper: true }),
            fit(name, font, -65, -26, 130, 52),
            fit(dates, 'montserrat', -30, 33, 60, 8),
          ),
        ),
        L('Paw', C.charcoal, union(heart(0, -50, 8), paws(48, 37, 10))),
      ],
    }),
    template({
      id: 'pet-fish-tank',
      name: 'Fish tank name decal',
      tags: ['fish', 'tank', 'aquarium', 'name'],
      use: 'vinyl',
      size: 150,
      fields: [PET('Bubbles'), letters('pacifico')],
      build: ({ name, font }) => {
        const words = fit(name, font, -11, -18, 98, 42, { ax: 0 });
        const bubbles = union(A.outline(circle(-17, -13, 4), 1), A.outline(circle(-21, -23, 2.6), 0.9));
        return [
          L('Fish', C.orange, A.fish(-46, 2, 50)),
          L('Name and bubbles', C.teal, union(words, clear(bubbles, words, [-0.5, -1]))),
        ];
      },
    }),
    template({
      id: 'pet-cat-sitting-name',
      name: 'Sitting cat with a name',
      tags: ['cat', 'silhouette', 'name', 'kitty'],
      use: 'vinyl',
      size: 140,
      fields: [PET('Milo'), letters('great-vibes')],
      build: ({ name, font }) => [
        L('Cat and name', C.charcoal, union(A.cat(-48, 0, 90), fit(name, font, 2, -16, 88, 54))),
      ],
    }),
    template({
      id: 'pet-paw-trail',
      name: 'Paw print trail',
      tags: ['paw', 'trail', 'wall', 'floor', 'decor'],
      use: 'vinyl',
      size: 300,
      fields: [number('count', 'Paw prints', 6, 2, 12)],
      build: ({ count }) => {
        const trail = Array.from({ length: count }, (_, i) =>
          i % 2 ? A.paw(46 * i, 26, 30, 100) : A.paw(46 * i, 0, 30, 80),
        );
        return [L('Paws', C.brown, union(...trail))];
      },
    }),
  ];
}
