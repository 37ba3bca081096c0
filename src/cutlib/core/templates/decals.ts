import type { Shape } from '../geom.js';
import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';
import { entries } from './entries.js';

export function decals({ G, A, C, fit, clear, arcFit, L }: TemplateKit): TemplateRecord[] {
  const { heart, rect, union, diff } = G;
  const sparkle = (x: number, y: number, r: number): Shape => G.star(x, y, r, 0.28 * r, 4);

  return [
    template({
      id: 'decal-tumbler-name-vertical',
      name: 'Tall name for a tumbler',
      tags: ['tumbler', 'name', 'vertical', 'script'],
      use: 'vinyl',
      size: 150,
      fields: [text('name', 'Name', 'Madison', 14), letters('great-vibes')],
      build: ({ name, font }) => {
        const words = fit(name, font, 0, 0, 150, 40);
        const { w, cx, cy } = G.bbox(words);
        return [L('Name', C.white, union(G.rotate(words, -90, cx, cy), heart(cx, cy - w / 2 - 8, 9)))];
      },
    }),
    template({
      id: 'decal-mug-name-hearts',
      name: 'Mug name with hearts',
      tags: ['mug', 'name', 'hearts', 'coffee'],
      use: 'vinyl',
      size: 90,
      fields: [text('name', 'Name', 'Grace', 12), letters('pacifico')],
      build: ({ name, font }) => {
        const words = fit(name, font, -36, -14, 72, 28);
        const { x, x1, cy } = G.bbox(words);
        return [
          L('Name', C.charcoal, words),
          L('Hearts', C.red, union(heart(x - 7, cy - 4, 8), heart(x1 + 7, cy - 4, 8))),
        ];
      },
    }),
    template({
      id: 'decal-tumbler-monogram',
      name: 'Small circle monogram for a tumbler',
      tags: ['tumbler', 'monogram', 'circle', 'initials'],
      use: 'vinyl',
      size: 60,
      fields: [
        text('name', 'Name around the top', 'TAYLOR', 12),
        text('initial', 'Initial', 'T', 1),
        letters('great-vibes'),
      ],
      build: ({ name, initial, font }) => [
        L(
          'Monogram',
          C.white,
          union(
            A.outline(G.circle(0, 0, 30), 1.4),
            arcFit(name, 'montserrat', 0, 0, 22, 6.5, 140, { spacing: 0.12, upper: true, inside: 27 }),
            fit(initial, font, -12, -10, 24, 26),
          ),
        ),
      ],
    }),
    template({
      id: 'decal-water-tracker',
      name: 'Water bottle time tracker',
      tags: ['water', 'bottle', 'tracker', 'hydrate', 'times'],
      use: 'vinyl',
      size: 180,
      fields: [
        text('times', 'Times (with commas)', '8am, 10am, 12pm, 2pm, 4pm, 6pm', 48),
        text('words', 'Words at the top', 'drink up', 14, { optional: true }),
      ],
      build: ({ times, words }) => {
        const rows = entries(times, 8).map((time, i) =>
          union(
            rect(-24, 22 * i + 20, 18, 1.4),
            fit(time, 'bebas', 0, 22 * i + 15, 30, 11, { ax: 0, upper: true }),
          ),
        );
        const drop = G.drop(0, rows.length > 0 ? 8 : 14, 7, 10);
        const top = fit(words, 'great-vibes', -26, -17, 56, 24);
        return [L('Tracker', C.white, union(top, clear(union(drop, ...rows), top, [0, 1])))];
      },
    }),
    template({
      id: 'decal-coffee-time',
      name: 'Coffee time with a mug',
      tags: ['coffee', 'mug', 'kitchen', 'decal'],
      use: 'vinyl',
      size: 100,
      fields: [
        text('line1', 'Script word', 'coffee', 12),
        text('line2', 'Small words', 'time', 12, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        const { mug, steam } = A.mug(-31, 0, 30);
        return [
          L(
            'Decal',
            C.brown,
            union(
              mug,
              steam,
              fit(line1, font, -16, -16, 48, 24),
              fit(line2, 'montserrat', -13, 11, 42, 7, { upper: true }),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'decal-car-family-name',
      name: 'Family name car window decal',
      tags: ['car', 'window', 'family', 'name', 'mountains'],
      use: 'vinyl',
      size: 250,
      fields: [text('name', 'Family name', 'The Garcias', 18), letters('great-vibes')],
      build: ({ name, font }) => [
        L('Decal', C.white, union(A.mountains(0, -32, 120, 40).all, fit(name, font, -80, -8, 160, 44))),
      ],
    }),
    template({
      id: 'decal-student-driver',
      name: 'Student driver car sign',
      tags: ['student driver', 'car', 'new driver', 'sign'],
      use: 'vinyl',
      size: 280,
      fields: [
        text('line1', 'Big words', 'Student Driver', 16),
        text('line2', 'Small words', 'please be patient', 24, { optional: true }),
      ],
      build: ({ line1, line2 }) => [
        L(
          'Decal',
          C.red,
          union(
            fit(line1, 'bebas', -100, -30, 200, 44, { upper: true }),
            fit(line2, 'montserrat', -80, 22, 160, 12, { upper: true }),
          ),
        ),
      ],
    }),
    template({
      id: 'decal-little-one-on-board',
      name: 'Little one on board car decal',
      tags: ['baby', 'car', 'on board', 'heart'],
      use: 'vinyl',
      size: 200,
      fields: [text('line1', 'Top words', 'Little one', 14), text('line2', 'Bottom words', 'on board', 14)],
      build: ({ line1, line2 }) => [
        L(
          'Decal',
          C.white,
          union(
            fit(line1, 'great-vibes', -66, -42, 112, 42),
            fit(line2, 'bebas', -62, 4, 124, 34, { upper: true }),
            heart(59, -28, 18),
          ),
        ),
      ],
    }),
    template({
      id: 'decal-explore-mountains',
      name: 'Mountains with a word',
      tags: ['mountains', 'adventure', 'explore', 'car', 'laptop'],
      use: 'vinyl',
      size: 150,
      fields: [text('words', 'Word', 'explore', 14), letters('great-vibes')],
      build: ({ words, font }) => {
        const sun = A.sun(29, -47, 6, { rays: 10 });
        const range = diff(A.mountains(0, -24, 120, 46).all, G.offset(sun, 1.5));
        return [L('Decal', C.charcoal, union(range, sun, fit(words, font, -56, 4, 112, 42)))];
      },
    }),
    template({
      id: 'decal-dog-on-board',
      name: 'Dog on board car decal',
      tags: ['dog', 'car', 'paw', 'on board'],
      use: 'vinyl',
      size: 200,
      fields: [text('line1', 'Top words', 'Dog', 10), text('line2', 'Bottom words', 'on board', 14)],
      build: ({ line1, line2 }) => [
        L(
          'Decal',
          C.white,
          union(
            A.paw(-52, 0, 44),
            fit(line1, 'bebas', -24, -34, 76, 36, { upper: true }),
            fit(line2, 'great-vibes', -26, 5, 80, 30),
          ),
        ),
      ],
    }),
    template({
      id: 'decal-mamas-mug',
      name: "Mama's mug decal",
      tags: ['mama', 'mug', 'coffee', 'heart'],
      use: 'vinyl',
      size: 90,
      fields: [text('line1', 'Script word', "Mama's", 12), text('line2', 'Big word', 'mug', 10)],
      build: ({ line1, line2 }) => {
        const big = fit(line2, 'bebas', -26, 4, 52, 22, { upper: true });
        return [
          L(
            'Decal',
            C.rose,
            union(fit(line1, 'great-vibes', -40, -26, 80, 28), big, heart(G.bbox(big).x1 + 8, 15, 8)),
          ),
        ];
      },
    }),
    template({
      id: 'decal-name-stars-tumbler',
      name: 'Name with sparkles for a tumbler',
      tags: ['tumbler', 'name', 'sparkle', 'stars'],
      use: 'vinyl',
      size: 110,
      fields: [text('name', 'Name', 'Chloe', 12), letters('pacifico')],
      build: ({ name, font }) => {
        const words = fit(name, font, -45, -16, 90, 32);
        const { x, y, x1, y1 } = G.bbox(words);
        const sparkles = union(
          sparkle(x - 8, y + 4, 6),
          sparkle(x1 + 7, y1 - 6, 5),
          sparkle(x1 + 2, y - 3, 3.4),
          sparkle(x - 2, y1 + 2, 3),
        );
        return [L('Name', C.white, words), L('Sparkles', C.gold, sparkles)];
      },
    }),
    template({
      id: 'decal-drink-water',
      name: 'Drink your water bottle decal',
      tags: ['water', 'bottle', 'hydrate', 'drop'],
      use: 'vinyl',
      size: 120,
      fields: [text('line1', 'Top words', 'Drink your', 12), text('line2', 'Script word', 'water', 12)],
      build: ({ line1, line2 }) => [
        L(
          'Decal',
          C.sky,
          union(
            fit(line1, 'bebas', -44, -30, 76, 22, { upper: true }),
            fit(line2, 'great-vibes', -44, -5, 90, 38),
            G.drop(43, -22, 12, 18),
          ),
        ),
      ],
    }),
  ];
}
