import { sysText } from '../../../base/core/system_words.js';
import type { MakerDescriptor } from '../channels.js';
import { check, color, number, select } from './fields.js';

export default [
  {
    id: 'photo_studio',
    group: 'photo',
    title: 'Product photo studio',
    blurb:
      'Remove the background and get clean listing photos: see-through, pure white, soft shadow, wood or marble.',
    alsoCalled: 'background remover, cut out',
    icon: '◩',
    needs: 'image',
    accept: 'image',
    output: 'files',
    est: 'a few seconds to a minute',
    local: 'photo',
    ai: 'cutout',
    batch: true,
    tips: "One product per photo, in good light, works best. Etsy square (2000 × 2000) and Etsy 4:3 (2700 × 2025) are the sizes Etsy recommends. 'Do a whole folder' makes one photo per picture.",
    fields: [
      select('background', 'Background', 'white', {
        white: 'Pure white',
        transparent: 'See-through (PNG)',
        color: 'A color',
        wood: 'Wood table',
        marble: 'Marble',
      }),
      color('color', 'Background color', '#f3efe8', { background: ['color'] }),
      check('shadow', 'Soft shadow under the product', true, {
        background: ['white', 'color', 'wood', 'marble'],
      }),
      select('size', 'Photo size', 'etsy_square', {
        etsy_square: 'Etsy square 2000 × 2000',
        etsy_landscape: 'Etsy 4:3 2700 × 2025',
        original: 'Same size as my photo',
      }),
      number('margin', 'Space around the product', 8, [0, 40, 1], '%'),
      select('quality', 'Cut-out quality', 'auto', {
        auto: sysText`Pick the best for my PC`,
        best: 'Best edges (bigger one-time download)',
        fast: 'Fast (smallest download)',
      }),
    ],
  },
  {
    id: 'photo_enlarge',
    group: 'photo',
    title: 'Photo sharpener & enlarger',
    blurb:
      'Make a small or soft photo 2 or 4 times bigger and sharper. Great before lithophanes, reliefs and SVGs.',
    alsoCalled: 'upscale',
    icon: '⤢',
    needs: 'image',
    accept: 'image',
    output: 'files',
    est: 'a few seconds to a few minutes',
    local: 'photo',
    ai: 'enlarge',
    tips: 'Works best on photos under 1000 px. A 4× enlargement of a 1000 px photo makes a 4000 px one.',
    fields: [
      select('scale', 'Make it', '4', { '2': '2 × bigger', '4': '4 × bigger' }),
      select('model', 'Quality', 'auto', { auto: 'Standard (any PC)', best: 'Best (graphics card only)' }),
    ],
  },
] satisfies MakerDescriptor[];
