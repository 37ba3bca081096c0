import { expect, test } from 'vitest';
import { h } from '../../base/page/dom.js';
import { draw } from '../../base/page/draw.js';
import type { ShopState } from '../core/channels.js';
import { FEE_DEFAULTS } from '../core/fees.js';
import { settingsTab } from './settings.js';
import { own, ST } from './state.js';

test('the price of electricity can have fractions of a cent', () => {
  const costs = { kwh: 0.2, power: 120, failure: 5, labourRate: 0, priceKg: 20, lowGrams: 150, lowCount: 5 };
  const settings = { currency: 'USD', ...costs };
  ST.d = { settings, fees: FEE_DEFAULTS, feeDefaults: FEE_DEFAULTS } as unknown as ShopState;
  own.redraw = () => {};
  const place = h('div');
  draw(place, settingsTab());
  const [price] = place.querySelectorAll('input');
  expect(price!.value).toBe('0.20');
  for (const typed of ['0.155', '1.255']) {
    price!.value = typed;
    price!.dispatchEvent(new Event('change', { bubbles: true }));
    expect([price!.value, ST.settings]).toEqual([typed, { kwh: Number(typed) }]);
  }
});
