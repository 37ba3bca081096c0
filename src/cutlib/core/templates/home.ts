import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';
import { entries } from './entries.js';

const SCRIPT = letters('great-vibes');

export function home({ G, A, C, fit, clear, L, grid }: TemplateKit): TemplateRecord[] {
  const { circle, heart, rect, union, diff } = G;

  return [
    template({
      id: 'home-sweet-home',
      name: 'Home sweet home with a house',
      tags: ['home sweet home', 'house', 'sign', 'proverb'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Top words', 'Home', 12),
        text('line2', 'Script words', 'sweet', 12),
        text('line3', 'Bottom words', 'Home', 12),
        SCRIPT,
      ],
      build: ({ line1, line2, line3, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            A.house(0, -64, 30),
            fit(line1, 'bebas', -50, -46, 100, 34, { upper: true }),
            fit(line2, font, -50, -9, 100, 32),
            fit(line3, 'bebas', -50, 26, 100, 34, { upper: true }),
          ),
        ),
      ],
    }),
    template({
      id: 'home-welcome-door',
      name: 'Welcome door sign with leaves',
      tags: ['welcome', 'door', 'sign', 'porch'],
      use: 'vinyl',
      size: 300,
      fields: [
        text('words', 'Word', 'Welcome', 12),
        text('name', 'Family name (small)', '', 18, { optional: true }),
        SCRIPT,
      ],
      build: ({ words, name, font }) => {
        const word = fit(words, font, -90, -30, 180, 60);
        const { x, y, x1, y1 } = G.bbox(word);
        const right = union(A.leaf(x1 + 8, y1 - 16, 22, 10, 50), A.leaf(x1 + 14, y1 - 4, 18, 8, 100));
        return [
          L('Words', C.charcoal, union(word, fit(name, 'montserrat', -50, 38, 100, 10, { upper: true }))),
          L(
            'Leaves',
            C.green,
            union(clear(right, word, [1, 0]), clear(A.leaf(x - 8, y + 14, 22, 10, -130), word, [-1, 0])),
          ),
        ];
      },
    }),
    template({
      id: 'home-gather-sign',
      name: 'Gather sign',
      tags: ['gather', 'sign', 'dining', 'kitchen', 'thanksgiving'],
      use: 'vinyl',
      size: 250,
      fields: [text('words', 'Word', 'gather', 12), SCRIPT],
      build: ({ words, font }) => {
        const word = fit(words, font, -90, -36, 180, 64);
        const { x, y1, w, cx } = G.bbox(word);
        const rule = rect(x + 0.15 * w, y1 + 6, 0.7 * w, 1.4);
        return [L('Words', C.charcoal, union(word, rule, A.leaf(cx, y1 + 6.7, 9, 4.5, 90)))];
      },
    }),
    template({
      id: 'home-family-heart',
      name: 'Family with a heart',
      tags: ['family', 'heart', 'sign', 'wall'],
      use: 'vinyl',
      size: 250,
      fields: [text('words', 'Word', 'family', 12), SCRIPT],
      build: ({ words, font }) => {
        const word = fit(words, font, -90, -30, 170, 60);
        const { x1, y } = G.bbox(word);
        return [
          L('Words', C.charcoal, word),
          L('Heart', C.red, clear(heart(x1 + 8, y + 10, 18), word, [1, 0])),
        ];
      },
    }),
    template({
      id: 'home-room-label',
      name: 'Room label sign (laundry, pantry...)',
      tags: ['laundry room', 'pantry', 'label', 'room', 'door'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Big word', 'Laundry', 12),
        text('line2', 'Small words', 'room', 14, { optional: true }),
        letters('bebas'),
      ],
      build: ({ line1, line2, font }) => {
        const small = line2
          ? [fit(line2, 'great-vibes', -40, 12, 80, 28), rect(-90, 24, 40, 1.4), rect(50, 24, 40, 1.4)]
          : [];
        const big = fit(line1, font, -90, -32, 180, 44, { upper: true });
        return [L('Words', C.charcoal, union(big, clear(union(...small), big, [0, 1], 2)))];
      },
    }),
    template({
      id: 'home-pantry-labels',
      name: 'Pantry jar labels, up to eight',
      tags: ['pantry', 'labels', 'jars', 'kitchen', 'organize'],
      use: 'vinyl',
      size: 220,
      fields: [text('items', 'Labels (with commas)', 'Flour, Sugar, Rice, Pasta, Oats, Coffee', 60), SCRIPT],
      build: ({ items, font }) => {
        const labels = entries(items, 8)
          .map((item) => fit(item, font, 0, 0, 90, 26))
          .filter((label) => label.length > 0);
        return labels.length > 0 ? [L('Labels', C.charcoal, union(...grid(labels, 2, 10)))] : [];
      },
    }),
    template({
      id: 'home-kitchen-sign',
      name: 'Kitchen sign with a spoon and fork',
      tags: ['kitchen', 'sign', 'spoon', 'fork', 'cooking'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('words', 'Word', 'Kitchen', 12),
        text('small', 'Small words', 'made with love', 20, { optional: true }),
        SCRIPT,
      ],
      build: ({ words, small, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            A.cutlery(-68, 0, 60),
            fit(words, 'bebas', -44, -29, 120, 36, { upper: true }),
            fit(small, font, -44, 9, 120, 22),
          ),
        ),
      ],
    }),
    template({
      id: 'home-house-number',
      name: 'House number plaque',
      tags: ['house number', 'address', 'plaque', 'door'],
      use: 'layered',
      size: 250,
      fields: [
        text('num', 'House number', '1428', 6),
        text('street', 'Street (optional)', 'Maple Street', 22, { optional: true }),
        letters('bebas'),
      ],
      build: ({ num, street, font }) => {
        const plaque = diff(rect(-110, -45, 220, 90, 12), circle(-98, 0, 2.6), circle(98, 0, 2.6));
        return [
          L('Plaque', C.charcoal, plaque),
          L(
            'Numbers',
            C.white,
            union(
              street ? fit(num, font, -80, -36, 160, 50) : fit(num, font, -80, -32, 160, 64),
              fit(street, 'montserrat', -70, 22, 140, 11, { upper: true }),
              A.outline(G.offset(plaque, -5), 1.4),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'home-wash-hands',
      name: 'Wash your hands bathroom sign',
      tags: ['bathroom', 'wash your hands', 'sign', 'kids'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Wash', 10),
        text('line2', 'Bottom words', 'your hands', 14),
        SCRIPT,
      ],
      build: ({ line1, line2, font }) => {
        const first = fit(line1, 'bebas', -50, -40, 100, 40, { upper: true });
        const words = union(first, clear(fit(line2, font, -60, 4, 120, 38), first, [0, 1]));
        const right = union(A.outline(circle(62, -26, 9), 1.4), A.outline(circle(72, -41, 6), 1.2));
        const left = A.outline(circle(-62, 8, 7), 1.3);
        return [
          L('Words', C.navy, words),
          L('Bubbles', C.sky, union(clear(right, words, [1, 0], 2), clear(left, words, [-1, 0], 2))),
        ];
      },
    }),
    template({
      id: 'home-bloom-planted',
      name: 'Bloom where you are planted',
      tags: ['bloom', 'flower', 'proverb', 'garden', 'quote'],
      use: 'vinyl',
      size: 220,
      fields: [
        text('line1', 'Script words', 'Bloom', 12),
        text('line2', 'Small words', 'where you are planted', 24),
        SCRIPT,
      ],
      build: ({ line1, line2, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(line1, font, -74, -36, 118, 54),
            fit(line2, 'montserrat', -74, 26, 148, 10, { upper: true }),
          ),
        ),
        L('Flower', C.pink, A.flower(67, -22, 16)),
        L('Leaves', C.green, union(A.leaf(58, 4, 22, 10, -50), A.leaf(76, 4, 22, 10, 50))),
      ],
    }),
    template({
      id: 'home-heart-proverb',
      name: 'Home is where the heart is',
      tags: ['home', 'heart', 'proverb', 'quote', 'sign'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Top words', 'Home is where', 18),
        text('line2', 'Script words', 'the heart is', 16),
        SCRIPT,
      ],
      build: ({ line1, line2, font }) => {
        const script = fit(line2, font, -80, -4, 150, 40);
        const { x1, y } = G.bbox(script);
        return [
          L('Words', C.charcoal, union(fit(line1, 'montserrat', -75, -28, 140, 16, { upper: true }), script)),
          L('Heart', C.red, heart(x1 + 8, y + 8, 14)),
        ];
      },
    }),
    template({
      id: 'home-coffee-bar',
      name: 'Coffee bar sign',
      tags: ['coffee', 'coffee bar', 'kitchen', 'sign', 'mug'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Big word', 'Coffee', 12),
        text('line2', 'Small words', 'bar', 12, { optional: true }),
        SCRIPT,
      ],
      build: ({ line1, line2, font }) => {
        const { mug, steam } = A.mug(-2, -44, 44);
        const big = fit(line1, 'bebas', -60, -21, 120, 40, { upper: true });
        return [L('Words and mug', C.brown, union(mug, steam, big, fit(line2, font, -50, 23, 100, 32)))];
      },
    }),
    template({
      id: 'home-make-yourself',
      name: 'Make yourself at home',
      tags: ['guest room', 'welcome', 'sign', 'words'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('line1', 'Top words', 'Make yourself', 16),
        text('line2', 'Script words', 'at home', 14),
        SCRIPT,
      ],
      build: ({ line1, line2, font }) => {
        const words = fit(line2, font, -70, -24, 140, 52);
        return [
          L(
            'Words',
            C.charcoal,
            union(
              fit(line1, 'montserrat', -70, -42, 140, 14, { upper: true }),
              words,
              clear(A.house(0, 20, 16, { holes: false }), words, [0, 1], 5),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'home-good-morning-sun',
      name: 'Good morning with a sun',
      tags: ['good morning', 'sun', 'kitchen', 'sign'],
      use: 'vinyl',
      size: 220,
      fields: [text('line1', 'Top words', 'Good', 10), text('line2', 'Script words', 'morning', 12), SCRIPT],
      build: ({ line1, line2, font }) => [
        L('Sun', C.yellow, A.sun(-62, 0, 18)),
        L(
          'Words',
          C.charcoal,
          union(fit(line1, 'bebas', -26, -34, 100, 34, { upper: true }), fit(line2, font, -28, 2, 106, 40)),
        ),
      ],
    }),
  ];
}
