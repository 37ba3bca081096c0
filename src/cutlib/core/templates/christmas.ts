import type { Shape } from '../geom.js';
import type { TemplateKit } from '../helpers.js';
import { choice, letters, template, text, type TemplateRecord } from '../template.js';

const NAME = (def: string, max = 14) => text('name', 'Name', def, max);
const YEAR = text('year', 'Year or short words', '2026', 8, { optional: true });
const SNOW = choice('flake', 'Snowflake', [
  ['0', 'Classic'],
  ['1', 'Feathery'],
  ['2', 'Lacy'],
  ['3', 'Simple'],
]);

export function christmas(kit: TemplateKit): TemplateRecord[] {
  const { G, A, C, fit, within, clear, arcFit, hangRing, solid, under, L } = kit;
  const { circle, union, diff, offset } = G;

  const ringLine = (r: number, w: number): Shape => A.outline(circle(0, 0, r), w);
  const frameLine = (s: Shape, inside: number, w: number): Shape => A.outline(offset(s, -inside), w);
  const largest = (s: Shape): Shape => G.pieces(s).toSorted((a, b) => G.area(b) - G.area(a))[0]!;
  /** Returns a line along the edge of a tag, with a gap at the punched hole. */
  const tagFrame = (tag: Shape, inside: number): Shape => {
    const whole = solid(tag);
    return largest(diff(frameLine(whole, inside, 0.8), offset(diff(whole, tag), 1.6)));
  };
  /** Cuts the bow out of a wreath, and drops the tiny pieces of leaves that remain at its edge. */
  const behind = (wreath: Shape, bow: Shape): Shape => largest(diff(wreath, offset(solid(bow), 1.2)));

  return [
    template({
      id: 'xmas-ball-ornament-name',
      name: 'Christmas ball ornament with a name',
      tags: ['ornament', 'bauble', 'name', 'year'],
      use: 'layered',
      size: 90,
      fields: [NAME('Olivia'), YEAR, letters('great-vibes')],
      build: ({ name, year, font }) => [
        L('Ornament', C.red, A.bauble(0, 0, 40)),
        L(
          'Words',
          C.white,
          union(
            ringLine(37, 1.4),
            year ? fit(name, font, -29, -15, 58, 22) : fit(name, font, -29, -12, 58, 24),
            fit(year, 'montserrat', -14, 11, 28, 7),
          ),
        ),
      ],
    }),
    template({
      id: 'xmas-ornament-decal',
      name: 'Name decal for a clear ornament',
      tags: ['ornament', 'decal', 'vinyl', 'snowflake'],
      use: 'vinyl',
      size: 70,
      fields: [NAME('Mason'), YEAR, letters('pacifico'), SNOW],
      build: ({ name, year, font, flake }) => {
        const small = (x: number): Shape => A.snowflake(x, 21, 4.6, +flake);
        const sides = year ? [small(-20), small(20)] : [];
        return [
          L(
            'Decal',
            C.white,
            union(
              A.snowflake(0, -16, 7, +flake),
              fit(name, font, -30, -6, 60, 20),
              fit(year, 'montserrat', -12, 18, 24, 6),
              ...sides,
            ),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-star-ornament',
      name: 'Star ornament with a name',
      tags: ['ornament', 'star', 'name'],
      use: 'layered',
      size: 95,
      fields: [NAME('Noah', 10), letters('lobster')],
      build: ({ name, font }) => {
        const star = A.star5(0, 0, 45, 0.07);
        return [
          L('Star', C.gold, union(star, hangRing(0, -43, 3, 2))),
          L(
            'Name',
            C.white,
            union(frameLine(star, 3.2, 1.2), within(offset(star, -5), name, font, -15, -9, 30, 14)),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-tree-ornament-name',
      name: 'Tree ornament with a name banner',
      tags: ['ornament', 'tree', 'name', 'banner'],
      use: 'layered',
      size: 100,
      fields: [NAME('Ava', 10), letters('pacifico')],
      build: ({ name, font }) => [
        L('Tree', C.green, union(A.tree(0, 0, 70, 90), hangRing(0, -44.5, 3, 2))),
        L('Banner', C.gold, A.ribbon(0, 8, 78, 17)),
        L('Name', C.red, fit(name, font, -30, 1.5, 60, 13)),
      ],
    }),
    template({
      id: 'xmas-snowflake-initial',
      name: 'Snowflake ornament with an initial',
      tags: ['ornament', 'snowflake', 'initial', 'monogram'],
      use: 'layered',
      size: 90,
      fields: [text('initial', 'Initial', 'E', 1), SNOW, letters('roboto-slab')],
      build: ({ initial, flake, font }) => {
        const held = G.radial(G.rect(-1.5, -15, 3, 15), 6, 0, 0, 30);
        const disc = diff(circle(0, 0, 15), diff(G.ringShape(0, 0, 13.5, 12.5), held));
        const arms = diff(A.snowflake(0, 0, 45, +flake), circle(0, 0, 14));
        // The arms are shorter in some patterns, so place the ring on the actual tip.
        const top = G.bbox(arms).y;
        return [
          L('Snowflake', C.sky, union(arms, disc, hangRing(0, top - 2.4, 2.8, 1.8))),
          L('Initial', C.navy, within(circle(0, 0, 11.4), initial, font, -9, -9, 18, 18)),
        ];
      },
    }),
    template({
      id: 'xmas-snowflake-set',
      name: 'Snowflakes, set of four',
      tags: ['snowflake', 'window', 'decor', 'winter'],
      use: 'any',
      size: 160,
      fields: [],
      build: () => {
        const flakes = [0, 1, 2, 3].map((v) => A.snowflake(v % 2 ? 40 : -40, v < 2 ? -40 : 40, 36, v));
        return [L('Snowflakes', C.white, union(...flakes))];
      },
    }),
    template({
      id: 'xmas-gift-tag-to-from',
      name: 'Gift tag: To and From',
      tags: ['gift tag', 'to', 'from', 'label'],
      use: 'layered',
      size: 85,
      fields: [text('to', 'To', 'Emma', 14), text('from', 'From', 'Santa', 14), letters('pacifico')],
      build: ({ to, from, font }) => {
        const holly = A.holly(28, -11.5, 18);
        return [
          L('Tag', C.cream, A.tag(0, 0, 85, 44)),
          L(
            'Words',
            C.red,
            union(
              fit('To:', 'montserrat', -24, -9, 14, 4.5, { ax: 0 }),
              fit(to, font, -12, -14, 32, 13, { ax: 0 }),
              fit('From:', 'montserrat', -24, 7.5, 17, 5, { ax: 0 }),
              fit(from, font, -4, 3, 40, 13, { ax: 0 }),
              holly.berries,
            ),
          ),
          L('Holly', C.green, holly.leaves),
        ];
      },
    }),
    template({
      id: 'xmas-gift-tag-snowflake',
      name: 'Gift tag with a snowflake',
      tags: ['gift tag', 'snowflake', 'name'],
      use: 'layered',
      size: 85,
      fields: [NAME('Lucas'), letters('great-vibes'), SNOW],
      build: ({ name, font, flake }) => {
        const tag = A.tag(0, 0, 85, 40);
        return [
          L('Tag', C.navy, tag),
          L(
            'Name and snowflake',
            C.white,
            union(tagFrame(tag, 2.4), fit(name, font, -23, -11, 36, 22), A.snowflake(26, 0, 11, +flake)),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-round-gift-tag',
      name: 'Round scalloped gift tag',
      tags: ['gift tag', 'round', 'scallop', 'name'],
      use: 'layered',
      size: 70,
      fields: [
        text('top', 'Small words', 'Merry Christmas', 18, { optional: true }),
        NAME('Sophia', 12),
        letters('great-vibes'),
      ],
      build: ({ top, name, font }) => [
        L('Tag', C.red, diff(A.scallop(0, 0, 35, 18, 0.08), circle(0, -27, 2.6))),
        L(
          'Words',
          C.white,
          union(
            fit(top, 'montserrat', -20, -18, 40, 6, { spacing: 0.05 }),
            within(circle(0, 0, 26), name, font, -24, top ? -8 : -12, 48, 22),
            diff(ringLine(28, 0.9), circle(0, -27, 4.2)),
          ),
        ),
      ],
    }),
    template({
      id: 'xmas-stocking-name',
      name: 'Stocking with a name on the cuff',
      tags: ['stocking', 'name', 'ornament'],
      use: 'layered',
      size: 110,
      fields: [NAME('Liam', 9), letters('pacifico')],
      build: ({ name, font }) => {
        const { stocking, cuff, heel, toe } = A.stocking(0, 0, 100);
        const trim = union(cuff, heel, toe);
        return [
          L('Stocking', C.red, union(stocking, hangRing(-18, -53, 2.6, 1.8))),
          L('Cuff, heel and toe', C.white, trim),
          L('Name', C.red, fit(name, font, -19, -47, 38, 16)),
        ];
      },
    }),
    template({
      id: 'xmas-stocking-name-decal',
      name: 'Stocking name decal',
      tags: ['stocking', 'name', 'decal', 'vinyl', 'star'],
      use: 'vinyl',
      size: 120,
      fields: [NAME('Charlotte'), letters('great-vibes')],
      build: ({ name, font }) => {
        const words = fit(name, font, 0, 0, 100, 34);
        const b = G.bbox(words);
        const stars = [
          clear(A.star5(b.x - 6, b.y + 3, 4.5), words, [-1, 0]),
          clear(A.star5(b.x1 + 6, b.y1 - 3, 4.5), words, [1, 0]),
          clear(A.star5(b.x1 + 1, b.y - 2, 2.6), words, [0, -1]),
        ];
        return [L('Decal', C.white, union(words, ...stars))];
      },
    }),
    template({
      id: 'xmas-merry-christmas-sign',
      name: 'Merry Christmas sign with holly',
      tags: ['sign', 'merry christmas', 'holly', 'words'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Merry', 14),
        text('line2', 'Big words', 'Christmas', 14),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        const holly = A.holly(48, -24, 34);
        return [
          L(
            'Words',
            C.red,
            union(fit(line1, font, -66, -52, 94, 50), fit(line2, 'bebas', -70, 2, 140, 40), holly.berries),
          ),
          L('Holly', C.green, holly.leaves),
        ];
      },
    }),
    template({
      id: 'xmas-family-wreath-sign',
      name: 'Family wreath sign',
      tags: ['wreath', 'family', 'sign', 'round', 'year'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('family', 'Family name', 'Johnson', 14),
        text('top', 'Small words', 'Merry Christmas', 20, { optional: true }),
        YEAR,
        letters('great-vibes'),
      ],
      build: ({ family, top, year, font }) => {
        const bow = A.bow(0, 80, 46);
        return [
          L('Wreath', C.green, behind(A.wreath(0, 0, 80), bow)),
          L(
            'Bow and words',
            C.red,
            union(
              bow,
              fit(top, 'montserrat', -38, -36, 76, 9),
              fit(family, font, -54, -21, 108, 44),
              fit(year, 'montserrat', -20, 32, 40, 10),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-candy-cane-tag',
      name: 'Candy cane gift tag',
      tags: ['candy cane', 'gift tag', 'name'],
      use: 'layered',
      size: 90,
      fields: [NAME('Mia', 12), letters('lobster')],
      build: ({ name, font }) => {
        const tag = A.tag(0, 0, 90, 40);
        const { cane, stripes } = A.candyCane(-18, 0, 30);
        return [
          L('Tag', C.white, tag),
          L(
            'Cane outline',
            C.red,
            union(
              diff(offset(cane, 0.8), cane),
              stripes,
              fit(name, font, -5, -11, 42, 22),
              tagFrame(tag, 2.2),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-gingerbread-name',
      name: 'Gingerbread ornament with a name',
      tags: ['gingerbread', 'ornament', 'name', 'cookie'],
      use: 'layered',
      size: 100,
      fields: [NAME('Leo', 8), letters('pacifico')],
      build: ({ name, font }) => {
        const { body, icing } = A.gingerbread(0, 0, 100);
        return [
          L('Cookie', C.brown, union(body, hangRing(0, -51.5, 2.6, 1.8))),
          L(
            'Icing',
            C.white,
            union(diff(icing, circle(0, -2.5, 4), circle(0, 8.5, 4)), fit(name, font, -15.5, -6, 31, 17)),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-mitten-name',
      name: 'Mitten ornament with a name',
      tags: ['mitten', 'ornament', 'name', 'winter'],
      use: 'layered',
      size: 95,
      fields: [NAME('Ella', 8), letters('great-vibes')],
      build: ({ name, font }) => {
        const { body, cuff } = A.mitten(0, 0, 90);
        const flakes = union(A.snowflake(2, -22, 9, 3), A.snowflake(-13, -2, 6, 3), A.snowflake(14, 3, 6, 3));
        return [
          L('Mitten', C.red, union(body, hangRing(20, -41, 2.6, 1.8))),
          L('Cuff', C.white, union(cuff, diff(flakes, offset(cuff, 1)))),
          L('Name', C.red, fit(name, font, -28, 22.5, 56, 20)),
        ];
      },
    }),
    template({
      id: 'xmas-snowman-name',
      name: 'Snowman ornament with a name',
      tags: ['snowman', 'ornament', 'name', 'winter'],
      use: 'layered',
      size: 100,
      fields: [NAME('Owen', 8), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { snow, hat, nose, coal } = A.snowman(0, 0, 100);
        return [
          L('Snow', C.white, under(snow, hat)),
          L('Hat and eyes', C.black, union(hat, G.inter(coal, snow), fit(name, font, -17, 21, 34, 15))),
          L('Nose', C.orange, nose),
        ];
      },
    }),
    template({
      id: 'xmas-bell-name',
      name: 'Bell ornament with a name',
      tags: ['bell', 'ornament', 'name', 'bow'],
      use: 'layered',
      size: 90,
      fields: [NAME('Grace', 10), letters('great-vibes')],
      build: ({ name, font }) => {
        const { bell } = A.bell(0, 0, 90);
        const bow = A.bow(0, -25, 32);
        const room = diff(offset(bell, -1.5), offset(bow, 1.2));
        return [
          L('Bell', C.gold, bell),
          L('Bow', C.red, bow),
          L('Name', C.white, within(room, name, font, -22, -6, 44, 24)),
        ];
      },
    }),
    template({
      id: 'xmas-santa-hat-name',
      name: 'Santa hat with a name',
      tags: ['santa', 'hat', 'name', 'ornament'],
      use: 'layered',
      size: 100,
      fields: [NAME('Jack', 10), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { hat, trim } = A.santaHat(0, 0, 100);
        return [
          L('Hat', C.red, under(hat, trim)),
          L('Fur trim', C.white, trim),
          L('Name', C.red, fit(name, font, -38, 9.5, 76, 13)),
        ];
      },
    }),
    template({
      id: 'xmas-wreath-initial',
      name: 'Wreath with an initial',
      tags: ['wreath', 'monogram', 'initial', 'door'],
      use: 'vinyl',
      size: 150,
      fields: [text('initial', 'Initial', 'M', 1), letters('great-vibes')],
      build: ({ initial, font }) => {
        const bow = A.bow(0, 60, 38);
        return [
          L('Wreath', C.green, behind(A.wreath(0, 0, 60), bow)),
          L('Bow and initial', C.red, union(bow, fit(initial, font, -30, -32, 60, 60))),
        ];
      },
    }),
    template({
      id: 'xmas-eve-box-label',
      name: 'Christmas Eve box label',
      tags: ['christmas eve', 'box', 'label', 'name'],
      use: 'vinyl',
      size: 180,
      fields: [
        text('name', 'Name', "Harper's", 14, { hint: "Add 's if you like: Harper's" }),
        text('words', 'Words', 'Christmas Eve Box', 22),
        letters('great-vibes'),
      ],
      build: ({ name, words, font }) => [
        L('Name', C.red, fit(name, font, -75, -46, 150, 52)),
        L(
          'Words',
          C.green,
          union(
            fit(words, 'bebas', -58, 12, 116, 18),
            A.snowflake(-70, 21, 7, 1),
            A.snowflake(70, 21, 7, 1),
            A.star5(0, 38, 4),
          ),
        ),
      ],
    }),
    template({
      id: 'xmas-santa-cookie-plate',
      name: 'Cookies for Santa plate decal',
      tags: ['santa', 'cookies', 'plate', 'round', 'decal'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('top', 'Words around the top', 'Cookies for Santa', 22),
        text('bottom', 'Words around the bottom', 'Christmas Eve', 22, { optional: true }),
        YEAR,
      ],
      build: ({ top, bottom, year }) => {
        const { hat, trim } = A.santaHat(0, -10, 96);
        return [
          L(
            'Decal',
            C.red,
            union(
              arcFit(top, 'luckiest-guy', 0, 0, 82, 20, 150),
              arcFit(bottom, 'luckiest-guy', 0, 0, 96, 16, 120, { side: 'bottom' }),
              hat,
              A.outline(trim, 1.6),
              fit(year, 'montserrat', -20, 30, 40, 13),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'xmas-baby-first-ornament',
      name: "Baby's first Christmas ornament",
      tags: ['baby', 'first christmas', 'ornament', 'round'],
      use: 'layered',
      size: 95,
      fields: [
        NAME('Isla', 12),
        text('top', 'Words around the top', "Baby's First Christmas", 26),
        YEAR,
        letters('great-vibes'),
      ],
      build: ({ name, top, year, font }) => [
        L('Ornament', C.sky, A.bauble(0, 0, 42)),
        L(
          'Words',
          C.white,
          union(
            arcFit(top, 'montserrat', 0, 0, 31, 7, 150),
            fit(name, font, -28, -16, 56, 30),
            fit(year, 'montserrat', -12, 20, 24, 6.5),
            A.star5(-18, 23.2, 2.6),
            A.star5(18, 23.2, 2.6),
          ),
        ),
      ],
    }),
    template({
      id: 'xmas-nice-list-ornament',
      name: 'Nice list ornament',
      tags: ['nice list', 'ornament', 'round', 'scallop', 'name'],
      use: 'layered',
      size: 90,
      fields: [
        NAME('Ruby', 12),
        text('top', 'Words around the top', 'Official Nice List', 22),
        YEAR,
        letters('pacifico'),
      ],
      build: ({ name, top, year, font }) => {
        const arched = arcFit(top, 'bebas', 0, 0, 28, 10, 160);
        return [
          L('Ornament', C.green, union(A.scallop(0, 0, 42, 20, 0.07), hangRing(0, -44.5, 2.8, 2))),
          L(
            'Words',
            C.white,
            union(
              // Letters with accents can reach the line, so leave a gap in it there.
              diff(ringLine(37, 1), offset(arched, 0.8)),
              arched,
              fit(name, font, -24, -14, 48, 26),
              fit(year, 'bebas', -12, 17, 24, 8),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'winter-hello-winter-sign',
      name: 'Hello winter sign with snowflakes',
      tags: ['winter', 'sign', 'snowflake', 'words'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Top words', 'Hello', 12),
        text('line2', 'Big words', 'Winter', 12),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => [
        L('Words', C.navy, union(fit(line1, font, -46, -48, 92, 44), fit(line2, 'bebas', -56, 2, 112, 42))),
        L(
          'Snowflakes',
          C.sky,
          union(
            A.snowflake(-62, -28, 13, 0),
            A.snowflake(70, 8, 13, 2),
            A.snowflake(-66, 28, 7, 1),
            A.snowflake(58, -34, 7, 3),
          ),
        ),
      ],
    }),
  ];
}
