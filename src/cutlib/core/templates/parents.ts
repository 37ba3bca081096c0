/*
 * Builds the templates for mothers, fathers and grandparents, as signs, card fronts and decals.
 * Each build fits the typed words into set boxes around the origin, with y growing downwards, and
 * returns one layer for each colour. Ornaments either have fixed places around those boxes, often
 * doubled by both, or are placed near the drawn lettering and passed through clear. Names typed as
 * one text go through entries and then list, which gives shapes to spread into a union. No state
 * is kept between builds.
 */
import type { Shape } from '../geom.js';
import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';
import { entries } from './entries.js';

/**
 * Both templates with a list of names pass this to entries, since each further name needs another
 * row below the big word.
 */
const MOST_NAMES = 5;
const KIDS = (def: string) => text('kids', 'Names (with commas)', def, 48);

export function parents({ G, A, C, fit, list, clear, L }: TemplateKit): TemplateRecord[] {
  const { heart, rect, union } = G;
  // Ornaments are drawn on the left only, and the mirror image supplies the right: a flower at
  // (-74, 2) gets its twin at (74, 2). A leaf's tilt is flipped as well. This suits designs that
  // are centred on x = 0.
  const both = (s: Shape): Shape => union(s, G.mirror(s));

  return [
    template({
      id: 'mom-mama-heart',
      name: 'Mama with a heart',
      tags: ['mama', 'mom', 'heart', 'mug', 'shirt'],
      use: 'vinyl',
      size: 140,
      fields: [text('words', 'Word', 'Mama', 12), letters('great-vibes')],
      build: ({ words, font }) => {
        const drawn = fit(words, font, -60, -24, 110, 48);
        // The heart starts from the real end of the word, 6 past its right edge and 4 below its
        // top. A script's last stroke can still reach it, so clear gets the word and the direction
        // [1, 0], to the right.
        const { x1, y } = G.bbox(drawn);
        return [L('Words', C.rose, union(drawn, clear(heart(x1 + 6, y + 4, 14), drawn, [1, 0])))];
      },
    }),
    template({
      id: 'mom-est-year',
      name: 'Mom established year',
      tags: ['mom', 'est', 'year', 'mug'],
      use: 'vinyl',
      size: 120,
      fields: [text('words', 'Word', 'Mom', 10), text('year', 'Since', '2015', 8), letters('pacifico')],
      // The short rules end at x = -36 and 36, leaving 4 on each side of the year's box, which
      // spans -32 to 32.
      build: ({ words, year, font }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(words, font, -50, -34, 100, 44),
            fit(`EST. ${year}`, 'montserrat', -32, 16, 64, 9),
            rect(-50, 30, 100, 1.6),
            rect(-50, 11, 14, 1.2),
            rect(36, 11, 14, 1.2),
          ),
        ),
      ],
    }),
    template({
      id: 'mom-garden-sign',
      name: 'Garden sign with flowers',
      tags: ['garden', 'grandma', 'mom', 'flowers', 'sign'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('name', 'Whose garden', "Grandma's", 14),
        text('words', 'Big words', 'Garden', 12),
        letters('great-vibes'),
      ],
      // The ornaments are centred at x = -66 or further left, outside the lettering, whose widest
      // box starts at -56.
      build: ({ name, words, font }) => [
        L(
          'Words',
          C.charcoal,
          union(fit(name, font, -56, -44, 112, 42), fit(words, 'bebas', -50, 3, 100, 40)),
        ),
        L('Flowers', C.pink, both(union(A.flower(-74, 2, 15), A.flower(-66, 30, 9)))),
        L('Leaves', C.green, both(union(A.leaf(-84, 27, 20, 10, 35), A.leaf(-80, 43, 18, 9, 70)))),
      ],
    }),
    template({
      id: 'mom-kids-names',
      name: "Mom with the kids' names",
      tags: ['mom', 'kids', 'names', 'family', 'shirt'],
      use: 'vinyl',
      size: 140,
      fields: [text('words', 'Big word', 'Mom', 10), KIDS('Ava, Liam, Noah'), letters('great-vibes')],
      build: ({ words, kids, font }) => {
        // The names are laid out from y = 12, under a heart at y = 6, while the word's box ends at
        // 4. Heart and names go through clear as one shape, with the direction [0, 1], so they
        // move down together and keep their spacing if the script hangs low.
        const names = list(entries(kids, MOST_NAMES), 'montserrat', 12, 80, 8, 11);
        const word = fit(words, font, -55, -40, 110, 44);
        return [L('Words', C.rose, union(word, clear(union(heart(0, 6, 8), ...names), word, [0, 1])))];
      },
    }),
    template({
      id: 'mom-love-you-card',
      name: 'Love you Mom card front',
      tags: ['mothers day', 'card', 'flowers', 'love'],
      use: 'layered',
      size: 130,
      fields: [
        text('line1', 'Top words', 'Love you', 14),
        text('line2', 'Big words', 'Mom', 12),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        // A half turn about the origin, where the card is centred, carries the lower left group to
        // the upper right: (-46, 31) becomes (46, -31). The top words' box ends at x = 36 to leave
        // room for those flowers.
        const corners = (s: Shape): Shape => union(s, G.rotate(s, 180));
        return [
          L('Card', C.cream, rect(-60, -45, 120, 90, 5)),
          L('Words', C.rose, union(fit(line1, font, -42, -28, 78, 28), fit(line2, 'bebas', -32, 3, 64, 28))),
          L('Flowers', C.pink, corners(union(A.flower(-46, 31, 10), A.flower(-49, 13, 7)))),
          L('Leaves', C.green, corners(A.leaf(-29, 36, 14, 7, 75))),
        ];
      },
    }),
    template({
      id: 'mom-best-ever',
      name: 'Best mom ever',
      tags: ['best mom', 'mom', 'shirt', 'mug', 'words'],
      use: 'vinyl',
      size: 150,
      fields: [
        text('line1', 'Top words', 'Best', 10),
        text('line2', 'Big words', 'Mom', 10),
        text('line3', 'Bottom words', 'Ever', 10),
        letters('great-vibes'),
      ],
      // The stars sit at y = -36, the middle of the top line's box, which runs from -42 to -30.
      build: ({ line1, line2, line3, font }) => [
        L(
          'Words',
          C.purple,
          union(
            fit(line1, 'montserrat', -26, -42, 52, 12, { upper: true }),
            both(A.star5(-34, -36, 5)),
            fit(line2, font, -60, -26, 120, 50),
            fit(line3, 'montserrat', -26, 28, 52, 12, { upper: true }),
          ),
        ),
      ],
    }),
    template({
      id: 'dad-est-mustache',
      name: 'Dad established year with a moustache',
      tags: ['dad', 'est', 'mustache', 'mug', 'fathers day'],
      use: 'vinyl',
      size: 130,
      fields: [text('words', 'Word', 'Dad', 10), text('year', 'Since', '2020', 8)],
      build: ({ words, year }) => [
        L(
          'Words',
          C.charcoal,
          union(
            A.mustache(0, -38, 70),
            fit(words, 'bebas', -45, -24, 90, 46, { upper: true }),
            fit(`EST. ${year}`, 'montserrat', -30, 28, 60, 9),
          ),
        ),
      ],
    }),
    template({
      id: 'dad-tie-card',
      name: "Father's Day tie card front",
      tags: ['fathers day', 'tie', 'card', 'dad'],
      use: 'layered',
      size: 130,
      fields: [
        text('line1', 'Top words', 'Happy', 12),
        text('line2', 'Big words', "Father's Day", 16),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        // A.tie returns the stripes apart from the tie, so each can have its own colour, and the
        // stripes' layer follows the tie's. The words' boxes are shifted right to leave the tie
        // its place at x = -40.
        const { tie, stripes } = A.tie(-40, 0, 70);
        return [
          L('Card', C.white, rect(-60, -45, 120, 90, 5)),
          L('Tie', C.navy, tie),
          L('Stripes', C.sky, stripes),
          L('Words', C.navy, union(fit(line1, font, -18, -26, 68, 28), fit(line2, 'bebas', -20, 6, 72, 24))),
        ];
      },
    }),
    template({
      id: 'dad-grill-master',
      name: 'Grill master apron decal',
      tags: ['grill', 'bbq', 'dad', 'apron', 'flame'],
      use: 'vinyl',
      size: 180,
      fields: [
        text('line1', 'Top words', 'Grill', 12),
        text('line2', 'Big words', 'Master', 12),
        text('name', 'Name (small)', '', 16, { optional: true }),
      ],
      // The optional name has its own space from y = 53 down, so the other lines keep their places
      // whether or not it is given.
      build: ({ line1, line2, name }) => [
        L(
          'Words',
          C.charcoal,
          union(
            fit(line1, 'bebas', -40, -26, 80, 28, { upper: true }),
            fit(line2, 'bebas', -60, 6, 120, 42, { upper: true }),
            fit(name, 'great-vibes', -40, 53, 80, 24),
          ),
        ),
        L('Flame', C.orange, A.flame(0, -51, 40)),
      ],
    }),
    template({
      id: 'dad-worlds-best',
      name: "World's best dad",
      tags: ['best dad', 'dad', 'star', 'mug', 'shirt'],
      use: 'vinyl',
      size: 150,
      fields: [text('line1', 'Top words', "World's Best", 16), text('line2', 'Big words', 'Dad', 10)],
      // The stars are centred on y = -31, the middle of the top line's box, and lie 10 outside its
      // ends.
      build: ({ line1, line2 }) => [
        L(
          'Words',
          C.navy,
          union(
            fit(line1, 'montserrat', -42, -36, 84, 10, { upper: true }),
            fit(line2, 'luckiest-guy', -56, -20, 112, 50, { upper: true }),
          ),
        ),
        L('Stars', C.gold, both(A.star5(-52, -31, 6))),
      ],
    }),
    template({
      id: 'dad-fishing-spot',
      name: "Dad's fishing spot sign",
      tags: ['fishing', 'dad', 'fish', 'sign', 'lake'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('name', 'Whose spot', "Dad's", 14),
        text('words', 'Big words', 'Fishing Spot', 16),
        letters('permanent-marker'),
      ],
      build: ({ name, words, font }) => {
        // Six points 18 apart make the zigzag, with even ones at y = 42 and odd ones at 34. It
        // runs from (-78, 42) to (12, 34) and stops there to leave room for the fish at x = 60.
        // The constant tuple keeps each point a pair rather than an array of any length.
        const water = G.stroke(
          Array.from({ length: 6 }, (_, i) => [-78 + 18 * i, i % 2 ? 34 : 42] as const),
          2,
        );
        return [
          L(
            'Words',
            C.navy,
            union(
              fit(name, 'great-vibes', -50, -48, 100, 42),
              fit(words, font, -85, -2, 170, 26, { upper: true }),
            ),
          ),
          L('Fish', C.teal, union(A.fish(60, 38, 46), water)),
        ];
      },
    }),
    template({
      id: 'dad-papa-name',
      name: "Papa with the grandkids' names",
      tags: ['papa', 'grandpa', 'names', 'shirt'],
      use: 'vinyl',
      size: 140,
      fields: [text('words', 'Big word', 'Papa', 10), KIDS('Mia, Owen')],
      build: ({ words, kids }) => {
        // Nothing is passed through clear here, so the spacing rests on fixed numbers: the word's
        // box ends at y = 0, the rule spans 4 to 5.4, and the names start at 8. Moving one means
        // checking the others.
        const names = list(entries(kids, MOST_NAMES), 'great-vibes', 8, 80, 12, 14);
        const word = fit(words, 'bebas', -50, -42, 100, 42, { upper: true });
        return [L('Words', C.charcoal, union(word, rect(-50, 4, 100, 1.4), ...names))];
      },
    }),
    template({
      id: 'mom-happy-mothers-day-sign',
      name: "Happy Mother's Day sign",
      tags: ['mothers day', 'sign', 'flowers', 'words'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Happy', 12),
        text('line2', 'Big words', "Mother's Day", 16),
        letters('great-vibes'),
      ],
      // The flowers and leaves flank the top line. The big words' box is wider, reaching x = -70
      // and 70, but begins lower, at y = 4.
      build: ({ line1, line2, font }) => [
        L('Words', C.rose, union(fit(line1, font, -42, -46, 84, 42), fit(line2, 'bebas', -70, 4, 140, 38))),
        L('Flowers', C.pink, both(A.flower(-62, -18, 13))),
        L('Leaves', C.green, both(A.leaf(-80, -5, 18, 9, 40))),
      ],
    }),
  ];
}
