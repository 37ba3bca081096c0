import { expect, test, vi } from 'vitest';
import { h } from '../../base/page/dom.js';
import { importUnitChoices } from '../../models/core/units.js';
import { askImport } from './import_question.js';

vi.useFakeTimers();

test('a ring that was drawn in meters shows its size for each unit', () => {
  document.body.append(h('div#app'));
  const units = importUnitChoices([0.022, 0.022, 0.006], 'stl');
  void askImport({ ask: true, token: '', name: 'Ring', fmt: 'stl', faces: 12, simplify: false, units });
  const { textContent: asked } = document.getElementById('importQuestion')!;
  for (const size of ['0.022 × 0.022 × 0.006 mm', '22 × 22 × 6 mm']) expect(asked).toContain(size);
});
