import { expect, test } from 'vitest';
import { modelSize } from './model_size.js';

test('a size is the same however it was measured', () => {
  expect(modelSize([72.5, 9.96, 4.2])).toBe('73 × 10 × 4.2 mm');
  expect(modelSize([72.499999, 10.0400001, 4.1999998])).toBe('73 × 10 × 4.2 mm');
});
