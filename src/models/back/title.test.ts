import { join } from 'node:path';
import { expect, test } from 'vitest';
import { copyName } from './title.js';

test.each([
  [['2026-03-01 1430 owl k4m9t', 'model.stl'], 'owl.stl'],
  [['2026-03-01 1430 owl k4m9t', 'model_plates', 'plate_1.3MF'], 'owl plate_1.3mf'],
  [['Snowy owl', 'model.stl'], 'Snowy owl.stl'],
  [['Snowy owl', 'photos', 'hero.png'], 'Snowy owl hero.png'],
])('%j is saved as %s', (path, name) => expect(copyName(join('Models', ...path))).toBe(name));
