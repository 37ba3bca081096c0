import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { card } from '../../../base/page/kit/places.js';
import type { Spool } from '../../core/book.js';
import { nameOf } from '../../core/recipe_stock.js';
import { money } from '../../core/moneycalc.js';
import { newSpool, spoolForm } from './spool_form.js';
import { back, change, own, shop, show, ST } from '../state.js';
import { FOR_ALL_SALES } from '../words.js';
import { thingCard } from './stock_items.js';

export function stockTab(): Drawn {
  const { spools, settings } = shop();
  return el(
    'div.shelf.stack',
    card(
      {
        key: 'filament',
        title: 'Filament',
        beside: ST.spool
          ? press('Cancel', leaveForm, '', { key: 'cancel', 'data-escape': '' })
          : press('Add a spool', newSpool, 'primary', { key: 'add', id: 'spoolAdd' }),
      },
      ST.spool && spoolForm(ST.spool),
      spools.length > 0
        ? el('ul.spools', spools.map(spoolTile))
        : el(
            'p.hint',
            'No filament yet. Add each spool you have: Pelmora takes off the grams each finished order uses.',
          ),
    ),
    el('div.shop-pair.even.stock-pair', thingCard('parts'), thingCard('packaging')),
    el('p.hint', el('b', 'A new price?'), ' ', FOR_ALL_SALES),
    el(
      'p.hint',
      `An item is "running low" at ${settings.lowGrams} g of filament or ${settings.lowCount} pieces left, unless you set its own line. Change the defaults in Fees & settings.`,
    ),
  );
}

function leaveForm(): void {
  show({ spool: null });
  document.getElementById('spoolAdd')?.focus();
}

/** A spool with its remaining filament, drawn as the width of its winding and as a bar. */
function spoolTile(spool: Spool): Drawn {
  const { id, color, material, hex, brand, costPerKg, grams, full } = spool;
  const name = `${color} ${material}`;
  const low = shop().low.some((item) => item.id === id);
  const part = Math.min(1, Math.max(0, grams / full));
  return el(
    'li.card.spool',
    { key: id, class: low ? 'warn' : '', 'aria-label': name },
    el(
      'svg.picture',
      { viewBox: '0 0 48 48', width: 46, height: 46, 'aria-hidden': 'true' },
      el('circle', { cx: 24, cy: 24, r: 23, class: 'flange' }),
      el('circle', { cx: 24, cy: 24, r: 9 + 11 * Math.sqrt(part), fill: hex, class: 'winding' }),
      el('circle', { cx: 24, cy: 24, r: 8, class: 'flange' }),
      el('circle', { cx: 24, cy: 24, r: 3.5, class: 'hole' }),
    ),
    el(
      'div',
      el('b', name),
      el('p.hint', [brand, `${money(costPerKg)} per kg`].filter(Boolean).join(' · ')),
      el(
        'p',
        el('b', `${Math.round(grams).toLocaleString('en-US')} g left`),
        ' ',
        low ? el('small.running-low', 'Running low') : el('small', `of ${full} g`),
      ),
    ),
    el(
      'div.spool-bar',
      { role: 'img', 'aria-label': `${Math.round(grams)} grams left of ${full}` },
      el('i', { style: { width: `${part * 100}%`, background: hex } }),
    ),
    el(
      'div.row',
      press(
        `+ ${full} g`,
        () => change(back.stock_add('spools', id, full), `Added a full spool (${full} g).`),
        'small',
        { title: 'A new full spool of the same filament', 'aria-label': `+ ${full} g ${name}` },
      ),
      press('Edit', () => show({ spool: { id, typed: {}, paid: null, error: '' } }), 'quiet small', {
        'aria-label': `Edit ${name}`,
      }),
      press('Remove', () => remove(id, nameOf(spool)), 'quiet small remove', {
        'aria-label': `Remove ${name}`,
      }),
    ),
  );
}

async function remove(id: string, name: string): Promise<void> {
  const text = `Remove ${name} from your stock?`;
  if (!(await own.office.confirm({ title: 'Remove spool', text, yes: 'Remove' }))) return;
  await change(back.stock_remove('spools', id), ({ usedBy }) =>
    usedBy.length > 0 ? `Products that used it (${usedBy.join(', ')}) now count the default price.` : '',
  );
}
