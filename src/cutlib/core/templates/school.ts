import type { TemplateKit } from '../helpers.js';
import { letters, template, text, type TemplateRecord } from '../template.js';

const NAME = (def: string, max = 16, label = 'Name') => text('name', label, def, max);

export function school({ G, A, C, fit, under, L, grid }: TemplateKit): TemplateRecord[] {
  const { rect, union, diff } = G;

  return [
    template({
      id: 'school-teacher-apple',
      name: 'Teacher apple with a name',
      tags: ['teacher', 'apple', 'name', 'gift'],
      use: 'layered',
      size: 120,
      fields: [NAME('Mrs. Lopez', 16, "Teacher's name"), letters('great-vibes')],
      build: ({ name, font }) => {
        const { apple, leaf } = A.apple(0, 0, 100);
        return [
          L('Apple', C.red, under(apple, leaf)),
          L('Leaf', C.green, leaf),
          L('Name', C.white, fit(name, font, -36, -2, 72, 22)),
        ];
      },
    }),
    template({
      id: 'school-pencil-name',
      name: 'Pencil with a name',
      tags: ['pencil', 'name', 'teacher', 'school'],
      use: 'layered',
      size: 200,
      fields: [NAME('Ms. Rivera'), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { wood, tip, lead, band, eraser } = A.pencil(0, 0, 200, 34);
        return [
          L('Pencil', C.yellow, under(wood, tip, lead, band, eraser)),
          L('Wood tip', C.tan, tip),
          L('Lead and band', C.charcoal, union(lead, band)),
          L('Eraser', C.pink, eraser),
          L('Name', C.charcoal, fit(name, font, -51, -9, 95, 18)),
        ];
      },
    }),
    template({
      id: 'school-classroom-door',
      name: 'Classroom door welcome sign',
      tags: ['classroom', 'door', 'welcome', 'teacher', 'grade'],
      use: 'vinyl',
      size: 300,
      fields: [
        text('top', 'Top words', 'Welcome to', 16),
        NAME("Mrs. Smith's", 18, "Teacher's name"),
        text('grade', 'Bottom words', '2nd grade class', 22, { optional: true }),
        letters('great-vibes'),
      ],
      build: ({ top, name, grade, font }) => [
        L(
          'Words',
          C.navy,
          union(
            fit(top, 'montserrat', -60, -40, 120, 12, { upper: true }),
            fit(name, font, -100, -24, 200, 44),
            fit(grade, 'bebas', -70, 26, 140, 18, { upper: true }),
          ),
        ),
        L('Apple and star', C.red, union(A.apple(-112, -36, 20).apple, A.star5(112, -36, 9))),
      ],
    }),
    template({
      id: 'school-supply-labels',
      name: 'School supply name labels, set of eight',
      tags: ['labels', 'name', 'school supplies', 'kids'],
      use: 'vinyl',
      size: 200,
      fields: [NAME('Emma Brown'), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const words = fit(name, font, 0, 0, 80, 14);
        const label = union(words, A.star5(G.bbox(words).x - 7, 7, 4));
        const eight = Array.from({ length: 8 }, () => label);
        return [L('Labels', C.navy, union(...grid(eight, 2, 10)))];
      },
    }),
    template({
      id: 'school-first-day-sign',
      name: 'First day of school sign',
      tags: ['first day', 'school', 'sign', 'photo', 'grade'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('top', 'Top words', 'First day of', 16),
        text('grade', 'Grade', 'Kindergarten', 16),
        text('year', 'Year', '2026', 10, { optional: true }),
        letters('luckiest-guy'),
      ],
      build: ({ top, grade, year, font }) => [
        L(
          'Words',
          C.navy,
          union(
            fit(top, 'great-vibes', -70, -50, 140, 38),
            fit(grade, font, -90, -6, 180, 36, { upper: true }),
            fit(year, 'bebas', -30, 37, 60, 16),
          ),
        ),
        L('Apple', C.red, A.apple(-62, 46, 22).apple),
        L('Star', C.yellow, A.star5(62, 46, 11)),
      ],
    }),
    template({
      id: 'school-last-day-sign',
      name: 'Last day of school sign',
      tags: ['last day', 'school', 'sign', 'summer'],
      use: 'vinyl',
      size: 250,
      fields: [
        text('top', 'Top words', 'Last day of', 16),
        text('grade', 'Grade', '1st grade', 16),
        letters('luckiest-guy'),
      ],
      build: ({ top, grade, font }) => [
        L(
          'Words',
          C.teal,
          union(
            fit(top, 'great-vibes', -76, -44, 124, 38),
            fit(grade, font, -80, 2, 160, 40, { upper: true }),
          ),
        ),
        L('Sun', C.yellow, A.sun(66, -30, 10)),
      ],
    }),
    template({
      id: 'school-backpack-tag',
      name: 'Backpack name tag',
      tags: ['backpack', 'tag', 'name', 'bus'],
      use: 'laser',
      size: 80,
      fields: [
        NAME('Aiden', 12),
        text('small', 'Small words', 'Bus 12', 14, { optional: true }),
        letters('luckiest-guy'),
      ],
      build: ({ name, small, font }) => [
        L('Cut', C.sky, diff(rect(-40, -26, 80, 52, 10), rect(-30, -21, 14, 5, 2.5))),
        L(
          'Engrave',
          C.navy,
          union(fit(name, font, -32, -10, 64, 18), fit(small, 'montserrat', -20, 13, 40, 6)),
        ),
      ],
    }),
    template({
      id: 'school-crayon-name',
      name: 'Crayon with a name',
      tags: ['crayon', 'name', 'kids', 'classroom'],
      use: 'layered',
      size: 180,
      fields: [NAME('Zoe', 10), letters('luckiest-guy')],
      build: ({ name, font }) => {
        const { crayon, label } = A.crayon(0, 0, 180, 40);
        return [
          L('Crayon', C.purple, under(crayon, label)),
          L('Label', C.white, label),
          L('Name', C.purple, fit(name, font, -54, -9, 56, 18)),
        ];
      },
    }),
    template({
      id: 'school-grad-cap-class',
      name: 'Graduation cap, class of',
      tags: ['graduation', 'grad cap', 'class of', 'year'],
      use: 'vinyl',
      size: 200,
      fields: [text('top', 'Words', 'Class of', 12), text('year', 'Year', '2027', 6), letters('great-vibes')],
      build: ({ top, year, font }) => {
        const { cap, tassel } = A.gradCap(-46, -4, 80);
        return [
          L('Cap', C.black, cap),
          L('Tassel', C.gold, tassel),
          L('Words', C.black, union(fit(top, font, -2, -40, 80, 36), fit(year, 'bebas', -2, 0, 80, 44))),
        ];
      },
    }),
    template({
      id: 'school-bookplate',
      name: 'This book belongs to',
      tags: ['book', 'bookplate', 'name', 'reading', 'library'],
      use: 'layered',
      size: 110,
      fields: [
        text('top', 'Top words', 'This book belongs to', 24),
        NAME('Henry', 14),
        letters('great-vibes'),
      ],
      build: ({ top, name, font }) => {
        const plate = rect(-55, -40, 110, 80, 6);
        return [
          L('Plate', C.cream, plate),
          L(
            'Words',
            C.navy,
            union(
              A.book(0, -24, 30),
              fit(top, 'montserrat', -40, -10, 80, 5.5, { upper: true }),
              fit(name, font, -40, 0, 80, 30),
              A.outline(G.offset(plate, -3), 0.9),
            ),
          ),
        ];
      },
    }),
    template({
      id: 'school-thank-you-teacher',
      name: 'Thank you teacher',
      tags: ['thank you', 'teacher', 'apple', 'gift'],
      use: 'vinyl',
      size: 200,
      fields: [
        text('line1', 'Script words', 'Thank you', 14),
        text('line2', 'Big words', 'Teacher', 12),
        letters('great-vibes'),
      ],
      build: ({ line1, line2, font }) => {
        const { apple, leaf } = A.apple(66, 2, 34);
        return [
          L(
            'Words',
            C.navy,
            union(fit(line1, font, -74, -40, 116, 40), fit(line2, 'bebas', -70, 4, 108, 36, { upper: true })),
          ),
          L('Apple', C.red, apple),
          L('Leaf', C.green, leaf),
        ];
      },
    }),
    template({
      id: 'school-ruler-name',
      name: 'Ruler with a name',
      tags: ['ruler', 'name', 'teacher', 'math'],
      use: 'layered',
      size: 220,
      fields: [NAME('Mr. Clark'), letters('roboto-slab')],
      build: ({ name, font }) => [
        L('Ruler', C.yellow, A.ruler(0, 0, 220, 40)),
        L('Name', C.charcoal, fit(name, font, -80, -1, 160, 16)),
      ],
    }),
  ];
}
