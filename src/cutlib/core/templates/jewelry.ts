/*
 * Builds the laser templates for earrings and keychains out of the shape tools in the kit. The
 * earrings take no fields and are laid out two at a time by pair, while a keychain's build turns
 * the typed words into layers, with the cut outline first. For the name keychains, onBase makes
 * the base from the lettering and uses ringTab to add the key-ring tab. Sizes are in millimetres
 * and y grows downwards, so hanging holes sit at negative y. Holes are subtracted after their tab
 * is joined on, since a later union would fill them.
 */
import type { Shape } from '../geom.js';
import type { DesignLayer, TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';

const CUT = '#d84a3a';
const ENG = '#1f1f1f';
/** Radius, in mm, of the hole for an earring's jump ring, and of the one for a key ring. */
const HOLE = 0.8;
const KEY_HOLE = 2.75;

export function jewelry(kit: TemplateKit): TemplateRecord[] {
  const { G, A, C, fit, within, arcFit, backing, joinAll, L } = kit;
  const { circle, rect, union, diff } = G;

  // The step comes from the earring's width even when the second shape is narrower, so engraving
  // lands on both cut outlines. A 30 mm earring gives a step of 38, leaving 8 mm between the two.
  const beside = (earring: Shape, second: Shape): Shape =>
    union(second, G.move(second, G.bbox(earring).w + 8, 0));
  // Mirroring makes a lopsided pair face opposite ways. The mirror line is the middle of the
  // earring's own box, so the flipped copy keeps that box and the gap stays 8 mm.
  const pair = (earring: Shape, mirrored = false): Shape => {
    if (!mirrored) return beside(earring, earring);
    const other = G.mirror(earring, G.bbox(earring).cx);
    return union(earring, G.move(other, G.bbox(earring).w + 8, 0));
  };
  const hole = (y: number): Shape => circle(0, y, HOLE);
  /** Returns the tab on the left of a keychain, and the hole in it for the key ring. */
  const ringTab = (s: Shape, r = 6.2): { tab: Shape; ring: Shape } => {
    const b = G.bbox(s);
    // The centre lies 0.35 of the radius outside the base, so the tab overlaps the base's box by
    // the other 0.65. With r = 6.2 that is 2.17 mm out and 4.03 mm in.
    const x = b.x - 0.35 * r;
    return { tab: circle(x, b.cy, r), ring: circle(x, b.cy, KEY_HOLE) };
  };
  // The margin and close values go to backing, the bar to joinAll, and a missing tab radius falls
  // back to ringTab's 6.2. The tab is placed from the bounding box, whose edge may lie away from
  // the letters at that height, so joinAll runs again once it is added. The ring comes last so
  // that no bar can cover the hole.
  const onBase = (name: Shape, by: [margin: number, close: number, bar: number, tab?: number]): Shape => {
    const [margin, close, bar, tabRadius] = by;
    const base = joinAll(backing(name, margin, close), bar);
    const { tab, ring } = ringTab(base, tabRadius);
    return diff(joinAll(union(base, tab), bar), ring);
  };
  const nameOn = (color: string, words: Shape): DesignLayer => ({
    ...L('Name (cut or engrave)', color, words),
    cut: true,
  });
  const earrings = (
    id: string,
    name: string,
    tags: string[],
    draw: () => DesignLayer[],
    size = 60,
  ): TemplateRecord => template({ id, name, tags, use: 'laser', pieces: 2, size, fields: [], build: draw });

  return [
    earrings(
      'ear-teardrop-cutout',
      'Teardrop earrings with a cut-out',
      ['earrings', 'teardrop', 'laser', 'acrylic', 'wood'],
      () => {
        const whole = union(G.drop(0, 0, 26, 40), circle(0, -17.5, 2.5));
        return [L('Cut', CUT, pair(diff(whole, G.drop(0, 5, 14, 22), hole(-17.5))))];
      },
    ),
    earrings(
      'ear-hexagon-geo',
      'Geometric hexagon earrings',
      ['earrings', 'hexagon', 'geometric', 'laser'],
      () => {
        const frame = diff(G.regular(0, 0, 14, 6), G.regular(0, 0, 11.2, 6));
        // The bar ends at x = -12 and 12, between the frame's radii of 11.2 and 14, so it merges
        // with the frame without sticking out.
        const whole = union(frame, rect(-12, -1.2, 24, 2.4), circle(0, -15.4, 2.4));
        return [L('Cut', CUT, pair(diff(whole, hole(-15.4))))];
      },
    ),
    earrings(
      'ear-crescent-moon',
      'Crescent moon earrings',
      ['earrings', 'moon', 'crescent', 'celestial', 'laser'],
      () => {
        const [x, y] = A.pol(0, 0, 16.4, -104);
        const moon = diff(union(A.moon(0, 0, 16), circle(x, y, 2.4)), circle(x, y, HOLE));
        return [L('Cut', CUT, pair(moon, true))];
      },
    ),
    earrings(
      'ear-heart-cutout',
      'Heart earrings with a little heart',
      ['earrings', 'heart', 'valentine', 'laser'],
      () => {
        // The tab sits over the dip of the heart, so a neck from y = -12.4 to -7.4 ties them
        // together. The openings are cut after A.closed, which therefore cannot alter them.
        const whole = A.closed(
          union(G.heart(0, 0, 28), circle(0, -12.4, 2.4), rect(-1.8, -12.4, 3.6, 5)),
          0.4,
        );
        return [L('Cut', CUT, pair(diff(whole, G.heart(0, 2.5, 11), hole(-12.4))))];
      },
    ),
    earrings('ear-leaf-veins', 'Leaf earrings with veins', ['earrings', 'leaf', 'botanical', 'laser'], () => {
      // Four pairs of slits rise outwards from the midrib: i = 0 starts at (0, -5.5) and i = 3 at
      // (0, 14). These starts must stay within the midrib's span of -13 to 15 for the slits to
      // join it.
      const veins = [0, 1, 2, 3].flatMap((i) => {
        const y = -8 + 6.5 * i;
        const x = 5.4 - 0.7 * i;
        return [-x, x].map((end) =>
          G.stroke(
            [
              [0, y + 2.5],
              [end, y - 1],
            ],
            0.9,
          ),
        );
      });
      const midrib = G.stroke(
        [
          [0, -13],
          [0, 15],
        ],
        1,
      );
      const leaf = diff(A.leaf(0, 0, 40, 20, 0, { vein: false }), midrib, ...veins);
      return [L('Cut', CUT, pair(diff(union(leaf, circle(0, -20.5, 2.2)), hole(-20.5)), true))];
    }),
    earrings('ear-rainbow-arch', 'Rainbow arch earrings', ['earrings', 'rainbow', 'boho', 'laser'], () => {
      const below = rect(-16, 0, 32, 16);
      const arch = diff(circle(0, 0, 15), circle(0, 0, 6), below);
      const earring = diff(union(arch, circle(0, -15.6, 2.2)), hole(-15.6));
      const bands = union(A.outline(circle(0, 0, 9.3), 0.5), A.outline(circle(0, 0, 12.3), 0.5));
      // The second rectangle starts 0.01 above the arch's foot, so the engraved lines stop just
      // short of the cut edge.
      const lines = diff(bands, below, rect(-16, -0.01, 32, 1.2));
      return [L('Cut', CUT, pair(earring)), L('Engrave', ENG, beside(earring, lines))];
    }),
    earrings(
      'ear-star',
      'Star earrings',
      ['earrings', 'star', 'laser', 'celestial'],
      () => {
        const whole = union(A.star5(0, 0, 14, 0.08), circle(0, -13, 2.2));
        return [L('Cut', CUT, pair(diff(whole, A.star5(0, 1, 6, 0.08), hole(-13))))];
      },
      55,
    ),
    earrings(
      'ear-arch-window',
      'Arch earrings with a round window',
      ['earrings', 'arch', 'geometric', 'modern', 'laser'],
      () => {
        // The block is as wide as the circle, and its rounded upper corners end at y = -6, where
        // the circle is widest. The circle covers them, so the sides show no notch.
        const whole = union(circle(0, -6, 11), rect(-11, -8, 22, 28, 2), circle(0, -17.6, 2.2));
        const slot = rect(-7, 11, 14, 2.2, 1.1);
        return [L('Cut', CUT, pair(diff(whole, circle(0, -4, 6), slot, hole(-17.6))))];
      },
    ),
    earrings(
      'ear-sunburst-disc',
      'Sunburst disc earrings',
      ['earrings', 'sun', 'circle', 'boho', 'laser'],
      () => {
        const slots = G.radial(rect(-0.8, -11.6, 1.6, 5.6, 0.8), 12, 0, 0);
        const whole = union(circle(0, 0, 13), circle(0, -13.6, 2.2));
        return [L('Cut', CUT, pair(diff(whole, slots, circle(0, 0, 3.4), hole(-13.6))))];
      },
      55,
    ),
    template({
      id: 'key-name-script',
      name: 'Name keychain (script)',
      tags: ['keychain', 'name', 'acrylic', 'laser', 'script'],
      use: 'laser',
      pieces: 1,
      size: 75,
      fields: [text('name', 'Name', 'Olivia', 12), letters('great-vibes')],
      build: ({ name, font }) => {
        const words = fit(name, font, 0, 0, 70, 24);
        // An empty drawing has no box to build a base or tab around, so the template returns no
        // layers.
        if (words.length === 0) return [];
        return [L('Base (cut)', CUT, onBase(words, [2.8, 1.5, 3])), nameOn(ENG, words)];
      },
    }),
    template({
      id: 'key-bubble-name',
      name: 'Bubble name keychain',
      tags: ['keychain', 'name', 'bubble', 'kids', 'acrylic'],
      use: 'laser',
      pieces: 1,
      size: 70,
      fields: [text('name', 'Name', 'Max', 10), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const words = fit(name, font, 0, 0, 62, 22);
        if (words.length === 0) return [];
        return [L('Base (cut)', C.sky, onBase(words, [4.5, 2, 4, 6.8])), nameOn(C.white, words)];
      },
    }),
    template({
      id: 'key-initial-circle',
      name: 'Round initial keychain',
      tags: ['keychain', 'initial', 'circle', 'monogram', 'laser'],
      use: 'laser',
      pieces: 1,
      size: 55,
      fields: [
        text('initial', 'Initial', 'A', 1),
        text('name', 'Name around the bottom', 'AMELIA', 12, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ initial, name, font }) => {
        const setting = { side: 'bottom', spacing: 0.15, upper: true, inside: 20.2 } as const;
        const around = arcFit(name, 'montserrat', 0, 0, 19.8, 5, 120, setting);
        // The initial may use only the part of the disc that stays 1 mm clear of the curved name.
        const room = diff(circle(0, 0, 20), G.offset(around, 1));
        return [
          L('Cut', CUT, diff(union(circle(0, 0, 24), circle(0, -24, 6.2)), circle(0, -25, KEY_HOLE))),
          L(
            'Engrave',
            ENG,
            union(within(room, initial, font, -12, -14, 24, 26), around, A.outline(circle(0, 0, 21.5), 0.6)),
          ),
        ];
      },
    }),
    template({
      id: 'key-heart-name',
      name: 'Heart keychain with a name',
      tags: ['keychain', 'heart', 'name', 'gift', 'laser'],
      use: 'laser',
      pieces: 1,
      size: 55,
      fields: [text('name', 'Name', 'Mom', 10), letters('pacifico')],
      build: ({ name, font }) => {
        const heart = G.heart(0, 0, 52);
        // The box of the whole heart would give the top of its lobes. Cutting out a 0.004 wide
        // strip on the centre line gives the height of the dip instead. The hole's centre is 5 mm
        // below that, which leaves 5 - 2.75 = 2.25 mm of material above it.
        const cleft = G.bbox(G.inter(heart, rect(-0.002, -60, 0.004, 120))).y;
        const ring = circle(0, cleft + 5, KEY_HOLE);
        const room = diff(G.offset(heart, -1.5), G.offset(ring, 1.5));
        return [
          L('Cut', CUT, diff(heart, ring)),
          L('Engrave', ENG, within(room, name, font, -19, -6, 38, 13)),
        ];
      },
    }),
    template({
      id: 'key-bag-tag',
      name: 'Bag tag with a name',
      tags: ['bag tag', 'luggage', 'name', 'keychain', 'laser'],
      use: 'laser',
      pieces: 1,
      size: 80,
      fields: [
        text('name', 'Name', 'Lucas', 14),
        text('small', 'Small words', '', 20, { optional: true }),
        letters('bebas'),
      ],
      build: ({ name, small, font }) => {
        // The slot's corner radius is half its width, giving round ends. The engraved border is
        // made from this shape with the slot in it, so it goes round the slot too.
        const tag = diff(rect(-40, -24, 80, 48, 8), rect(-33, -4, 4.5, 14, 2.25));
        return [
          L('Cut', CUT, tag),
          L(
            'Engrave',
            ENG,
            union(
              small ? fit(name, font, -22, -14, 56, 18) : fit(name, font, -22, -11, 56, 22),
              fit(small, 'montserrat', -20, 10, 52, 5),
              A.outline(G.offset(tag, -2.2), 0.6),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'key-dog-tag',
      name: 'Dog tag style keychain',
      tags: ['dog tag', 'keychain', 'name', 'military', 'laser'],
      use: 'laser',
      pieces: 1,
      size: 52,
      fields: [
        text('line1', 'Line 1', 'JAMES', 14),
        text('line2', 'Line 2', 'EST. 2026', 16, { optional: true }),
        text('line3', 'Line 3', '', 16, { optional: true }),
      ],
      build: ({ line1, line2, line3 }) => {
        const lines = [line1, line2, line3]
          .filter((line) => line !== '')
          .map((line, k) =>
            k === 0
              ? fit(line, 'bebas', -10, -10, 20, 7)
              : fit(line, 'montserrat', -10, -10 + 9 * k, 20, 4, { upper: true }),
          );
        return [
          L('Cut', C.silver, diff(rect(-14, -25, 28, 50, 8), circle(0, -19.5, 1.9))),
          L('Engrave', ENG, union(...lines)),
        ];
      },
    }),
    template({
      id: 'key-star-name',
      name: 'Star keychain with a name',
      tags: ['keychain', 'star', 'name', 'kids', 'laser'],
      use: 'laser',
      pieces: 1,
      size: 60,
      fields: [text('name', 'Name', 'Leo', 8), letters('luckiest-guy')],
      // The hole is 0.6 mm above the tab's centre, which leaves 2.5 mm of material over it.
      build: ({ name, font }) => [
        L('Cut', C.gold, diff(union(A.star5(0, 0, 28, 0.08), circle(0, -27, 5.6)), circle(0, -27.6, 2.5))),
        L('Engrave', ENG, fit(name, font, -11, -2, 22, 9)),
      ],
    }),
  ];
}
