import { expect, test, vi } from 'vitest';
import { draw } from '../../base/page/draw.js';
import { letChoose, newDraft, type DraftDesign } from '../core/draft.js';
import type { Setting } from '../core/source.js';
import { settings } from './settings.js';
import { own } from './state.js';

vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

test('a size for buyers may be typed in inches', () => {
  const long: Setting = {
    key: 'long',
    label: 'Length',
    type: 'number',
    default: 60,
    min: 35,
    max: 120,
    unit: 'mm',
  };
  const src = { key: 'tag', fixed: {}, fields: [long] };
  const lists = {
    texts: [],
    colors: [],
    selects: [],
    checks: [],
    sizes: [],
    fixed: {},
    font: null,
    size: null,
  };
  const design = { n: 1, src, ...lists } as unknown as DraftDesign;
  const draft = newDraft();
  own.redraw = () => {};
  letChoose(draft, design, long);
  draw(document.body, settings(draft, design));
  const field = [...document.querySelectorAll('input')].find((one) =>
    one.closest('label')?.textContent?.includes('Size 1'),
  )!;
  field.value = '3 in';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.dispatchEvent(new Event('change', { bubbles: true }));
  expect(design.size?.labels[0]).toBe('76.2 mm (3.00 in)');
});
