import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { Recipe } from '../../core/book.js';
import type { ShopState } from '../../core/channels.js';
import { ST } from '../state.js';
import { recipeLines } from './recipe_lines.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

test('the list of filaments shows their brands, because two may have the same color and material', () => {
  const spools = ['Ruby', 'Pearl'].map((brand) => ({
    id: brand,
    color: 'White',
    material: 'PLA',
    brand,
    grams: 9,
  }));
  ST.d = { spools } as unknown as ShopState;
  draw(
    document.body,
    recipeLines('colors', { colors: [{ spool: 'Ruby', grams: 5 }] } as Recipe, () => {}),
  );
  const names = [...document.querySelectorAll('option')].map(({ textContent }) => textContent);
  expect(names).toEqual(['White PLA (Ruby)', 'White PLA (Pearl)']);
});
