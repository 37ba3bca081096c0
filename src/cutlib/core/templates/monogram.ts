/*
 * Builds the monogram and name templates, from framed initials to family signs. A build fits each
 * typed text into a box given as left, top, width and height, then joins the results with drawn
 * shapes in one or more coloured layers. Frames around initials have fixed sizes, while ornaments
 * beside a name are placed from G.bbox of the drawn letters, so the lettering has to be made
 * first. The origin is near the middle of the design and y grows downwards.
 */
import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';
import { entries } from './entries.js';

/**
 * The type parameter keeps the key as a literal such as 'initial', so a build can take that field
 * by name. The final 1 limits the text to a single character.
 */
const INIT = <K extends string>(key: K, label: string, def: string) => text(key, label, def, 1);
/**
 * The arguments follow the order in which the letters are read on the design, with the last
 * initial in the middle: THREE('A', 'S', 'M') draws A, a large S, then M. The constant tuple keeps
 * each key's type when it is spread into fields.
 */
const THREE = (first: string, last: string, middle: string) =>
  [
    INIT('first', 'First initial', first),
    INIT('last', 'Last initial (big, middle)', last),
    INIT('middle', 'Middle initial', middle),
  ] as const;

/**
 * The kit's list is renamed to rows because one template below has a field called list, which
 * would hide it inside build.
 */
export function monogram({
  G,
  A,
  C,
  fit,
  list: rows,
  arcFit,
  solid,
  sturdy,
  L,
}: TemplateKit): TemplateRecord[] {
  const { circle, rect, union, diff, offset } = G;

  return [
    template({
      id: 'mono-circle-three',
      name: 'Circle monogram, three initials',
      tags: ['monogram', 'initials', 'circle', 'tumbler'],
      use: 'vinyl',
      size: 100,
      fields: [...THREE('A', 'S', 'M'), letters('roboto-slab')],
      build: ({ first, last, middle, font }) => {
        const initials = union(
          fit(last, font, -17, -26, 34, 52),
          fit(first, font, -40, -16, 20, 32),
          fit(middle, font, 20, -16, 20, 32),
        );
        // The boxes' farthest corners, such as (-40, -16), are about 43.1 from the centre, so the
        // circle of 46 trims only strokes that overhang their box. The ring is added afterwards
        // and is not trimmed.
        const inside = G.inter(initials, circle(0, 0, 46));
        return [L('Monogram', C.charcoal, union(inside, A.outline(circle(0, 0, 50), 2.6)))];
      },
    }),
    template({
      id: 'mono-split-circle-name',
      name: 'Split circle monogram with a name',
      tags: ['monogram', 'split', 'circle', 'name'],
      use: 'vinyl',
      size: 100,
      fields: [text('name', 'Name', 'Morgan', 12), letters('great-vibes')],
      // The rectangle is wider than the circle, so it splits it fully. Its band from -14 to 14
      // leaves 2 above and below the name's box.
      build: ({ name, font }) => [
        L(
          'Monogram',
          C.navy,
          union(diff(circle(0, 0, 50), rect(-60, -14, 120, 28)), fit(name, font, -48, -12, 96, 24)),
        ),
      ],
    }),
    template({
      id: 'mono-laurel-initial',
      name: 'Laurel monogram with an initial',
      tags: ['monogram', 'laurel', 'initial', 'wreath'],
      use: 'vinyl',
      size: 110,
      fields: [
        INIT('initial', 'Initial', 'R'),
        text('name', 'Name below (optional)', '', 14, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ initial, name, font }) => {
        // One sprig is drawn and the other is its mirror image, so both sides change together. The
        // initial's box ends at y = 28 when alone, but at 18 when a name is given, because the
        // name's box starts at 24.
        const sprig = A.laurel(0, 0, 50, 100, 255, { n: 9 });
        return [
          L(
            'Monogram',
            C.green,
            union(
              sprig,
              G.mirror(sprig),
              fit(initial, font, -27, -32, 54, name ? 50 : 60),
              fit(name, 'montserrat', -24, 24, 48, 7),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'mono-scallop-initial',
      name: 'Scalloped circle with an initial',
      tags: ['monogram', 'scallop', 'initial', 'sticker'],
      use: 'layered',
      size: 90,
      fields: [INIT('initial', 'Initial', 'K'), letters('lobster')],
      build: ({ initial, font }) => [
        L('Scallop', C.pink, A.scallop(0, 0, 45, 16, 0.09)),
        L('Initial', C.white, union(fit(initial, font, -22, -23, 44, 46), A.outline(circle(0, 0, 36), 1.2))),
      ],
    }),
    template({
      id: 'mono-diamond-three',
      name: 'Diamond monogram, three initials',
      tags: ['monogram', 'diamond', 'initials'],
      use: 'vinyl',
      size: 110,
      fields: [...THREE('J', 'D', 'L'), letters('bebas')],
      // The side boxes are 22 tall against 52 in the middle because the diamond narrows towards
      // its left and right corners.
      build: ({ first, last, middle, font }) => [
        L(
          'Monogram',
          C.charcoal,
          union(
            A.outline(G.regular(0, 0, 55, 4), 2.4),
            fit(last, font, -15, -26, 30, 52),
            fit(first, font, -33, -11, 15, 22),
            fit(middle, font, 18, -11, 15, 22),
          ),
        ),
      ],
    }),
    template({
      id: 'mono-name-heart',
      name: 'Name in script with a heart',
      tags: ['name', 'script', 'heart', 'decal'],
      use: 'vinyl',
      size: 150,
      fields: [text('name', 'Name', 'Isabella', 14), letters('great-vibes')],
      build: ({ name, font }) => {
        const words = fit(name, font, -70, -24, 130, 48);
        // The heart follows the real right edge of the lettering, since a short name may not fill
        // its box. Words ending at x = 60 put its centre at 67. The box is set left of centre to
        // leave room for it.
        const { x1, y } = G.bbox(words);
        return [L('Name', C.rose, union(words, G.heart(x1 + 7, y + 6, 12)))];
      },
    }),
    template({
      id: 'mono-family-est',
      name: 'Family name established sign',
      tags: ['family', 'est', 'name', 'sign'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('top', 'Top words', 'The', 10, { optional: true }),
        text('name', 'Family name', 'Martinez', 16),
        text('year', 'Since', '2012', 8, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ top, name, year, font }) => {
        // Without a year the list is empty, so neither a lone "EST." nor the two rules appear. The
        // rules run from y = 37.8 to 39.2, centred on 38.5 like the year's box.
        const since = year
          ? [
              fit(`EST. ${year}`, 'montserrat', -26, 34, 52, 9),
              rect(-72, 37.8, 38, 1.4),
              rect(34, 37.8, 38, 1.4),
            ]
          : [];
        return [
          L(
            'Words',
            C.charcoal,
            union(
              fit(top, 'montserrat', -26, -46, 52, 10, { upper: true }),
              fit(name, font, -90, -30, 180, 58),
              ...since,
            ),
          ),
        ];
      },
    }),
    template({
      id: 'mono-name-stars',
      name: 'Name with stars',
      tags: ['name', 'stars', 'kids', 'decal'],
      use: 'vinyl',
      size: 150,
      fields: [text('name', 'Name', 'Oliver', 12), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const words = fit(name, font, -60, -20, 120, 40);
        // The stars hang on the measured corners and so move with the name. For lettering from
        // (-60, -20) to (60, 20) they land at (-69, -18), (68, 16) and (62, -26).
        const b = G.bbox(words);
        const stars = union(
          A.star5(b.x - 9, b.y + 2, 7),
          A.star5(b.x1 + 8, b.y1 - 4, 6),
          A.star5(b.x1 + 2, b.y - 6, 4),
        );
        return [L('Name', C.navy, words), L('Stars', C.gold, stars)];
      },
    }),
    template({
      id: 'mono-name-frame',
      name: 'Name in a rounded frame',
      tags: ['name', 'label', 'frame', 'sticker'],
      use: 'layered',
      size: 120,
      fields: [text('name', 'Name', 'Charlie', 14), letters('pacifico')],
      build: ({ name, font }) => {
        const words = fit(name, font, -50, -14, 100, 28);
        const { x, y, w, h } = G.bbox(words);
        // The plate grows with the name: lettering of 80 by 20 gives a plate of 100 by 36.
        const plate = rect(x - 10, y - 8, w + 20, h + 16, 10);
        return [
          L('Frame', C.teal, plate),
          L('Name', C.white, union(words, A.outline(offset(plate, -2.5), 1))),
        ];
      },
    }),
    template({
      id: 'mono-initial-flowers',
      name: 'Initial with flowers',
      tags: ['initial', 'flowers', 'monogram', 'spring'],
      use: 'vinyl',
      size: 110,
      fields: [INIT('initial', 'Initial', 'B'), letters('roboto-slab')],
      build: ({ initial, font }) => {
        const letter = fit(initial, font, -30, -45, 60, 90);
        const { x, y, x1, y1 } = G.bbox(letter);
        const flowers = union(A.flower(x1 - 4, y + 12, 13), A.flower(x + 4, y1 - 10, 11));
        const leaves = union(A.leaf(x1 + 8, y + 26, 16, 7, 40), A.leaf(x - 8, y1 - 24, 16, 7, -40));
        // The flowers and leaves are cut out of the letter with a margin of 1.2, so the three
        // colours can lie side by side without overlapping. The margin is added after solid, and
        // sturdy comes last because it has to work on the letter as it is left by the cutting.
        return [
          L('Letter', C.charcoal, sturdy(diff(letter, offset(solid(union(flowers, leaves)), 1.2)))),
          L('Flowers', C.pink, flowers),
          L('Leaves', C.green, leaves),
        ];
      },
    }),
    template({
      id: 'mono-family-names-list',
      name: 'Family names, stacked',
      tags: ['family', 'names', 'list', 'sign'],
      use: 'vinyl',
      size: 160,
      fields: [
        text('top', 'Top word', 'Family', 12),
        text('list', 'Names (with commas)', 'Dan, Kate, Ella, Max', 60),
        letters('great-vibes'),
      ],
      build: ({ top, list, font }) => {
        // The rows start at y = -4, below the heading's box, which ends at -10.
        const names = rows(entries(list, 6), 'montserrat', -4, 80, 8, 13, { upper: true });
        return [L('Words', C.charcoal, union(fit(top, font, -60, -50, 120, 40), ...names))];
      },
    }),
    template({
      id: 'mono-arched-name-initial',
      name: 'Arched name over an initial',
      tags: ['arch', 'name', 'initial', 'monogram'],
      use: 'vinyl',
      size: 120,
      fields: [text('name', 'Name', 'WILSON', 12), INIT('initial', 'Initial', 'W'), letters('great-vibes')],
      // The arc has radius 50 around (0, 10), so its top is at y = -40, which is 18 above the
      // initial's box.
      build: ({ name, initial, font }) => [
        L(
          'Monogram',
          C.navy,
          union(
            arcFit(name, 'bebas', 0, 10, 50, 18, 120, { spacing: 0.12 }),
            fit(initial, font, -26, -22, 52, 60),
          ),
        ),
      ],
    }),
    template({
      id: 'mono-hexagon-initial',
      name: 'Hexagon monogram with an initial',
      tags: ['hexagon', 'monogram', 'initial', 'geometric'],
      use: 'layered',
      size: 90,
      fields: [INIT('initial', 'Initial', 'H'), letters('bebas')],
      // The corners of the letter's box are 30 from the centre, which keeps them inside the inner
      // hexagon.
      build: ({ initial, font }) => [
        L('Hexagon', C.charcoal, G.regular(0, 0, 45, 6)),
        L(
          'Initial',
          C.gold,
          union(fit(initial, font, -18, -24, 36, 48), A.outline(G.regular(0, 0, 39, 6), 1.4)),
        ),
      ],
    }),
  ];
}
