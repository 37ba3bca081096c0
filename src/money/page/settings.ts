import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf, moneyOf, numberOf, tickOf, type NumberParts } from '../../base/page/kit/form.js';
import { card } from '../../base/page/kit/places.js';
import type { ShopSettings } from '../core/book.js';
import type { FeeTables } from '../core/fees.js';
import { CURRENCIES } from '../core/moneycalc.js';
import { dropSaved } from './form_props.js';
import { back, change, own, shop, ST } from './state.js';
import { hasTyped } from './unsaved.js';
import { FOR_ALL_SALES, fullDayOf } from './words.js';

type NumberKey = {
  [K in keyof ShopSettings]: ShopSettings[K] extends number ? K : never;
}[keyof ShopSettings];

const COSTS: [NumberKey, string][] = [
  ['kwh', 'Electricity price per kWh'],
  ['power', 'Printer power (watts)'],
  ['failure', 'Failed prints allowance (%)'],
  ['labourRate', "Your time, per hour (0 = don't count it)"],
  ['priceKg', "Filament price per kg when a spool isn't picked"],
];
const LOW: [NumberKey, string][] = [
  ['lowGrams', 'Warn me below (grams of filament)'],
  ['lowCount', 'Warn me below (parts and packaging)'],
];

const FEES: { [T in keyof FeeTables]: { title: string; fields: [key: string, label: string][] } } = {
  etsy: {
    title: 'Etsy',
    fields: [
      ['listing', 'Listing renewal per item sold'],
      ['transaction', 'Transaction fee (%)'],
      ['processingPct', 'Payment processing (%)'],
      ['processingFixed', 'Payment processing, per order'],
      ['offsitePct', 'Offsite Ads (%)'],
      ['offsiteBigPct', 'Offsite Ads for shops over $10,000 a year (%)'],
      ['offsiteCap', 'Offsite Ads cap per order'],
      ['conversionPct', 'Currency conversion (%)'],
      ['bigShop', 'My shop made over $10,000 in the last 12 months (Offsite Ads 12%)'],
      ['convert', 'My listings are in another currency than my bank account (conversion fee)'],
    ],
  },
  tiktok: {
    title: 'TikTok Shop',
    fields: [
      ['referralPct', 'Referral fee (%)'],
      ['fixed', 'Per-order fee'],
    ],
  },
  other: {
    title: 'Other sales (by hand)',
    fields: [
      ['pct', 'Fee (%)'],
      ['fixed', 'Per-order fee'],
    ],
  },
};

const IN_MONEY = ['kwh', 'labourRate', 'priceKg', 'listing', 'processingFixed', 'offsiteCap', 'fixed'];

const numberRow = (key: string, parts: NumberParts): Drawn =>
  IN_MONEY.includes(key) ? moneyOf({ ...parts, currency: shop().settings.currency }) : numberOf(parts);

export function settingsTab(): Drawn {
  return el(
    'div.shelf.stack',
    el('p.notice', el('b', 'Changing a fee or a price?'), ' ', FOR_ALL_SALES),
    el(
      'div.shop-settings',
      costsCard(),
      feeCard('etsy'),
      el(
        'div.stack',
        { key: 'others' },
        (Object.keys(FEES) as (keyof FeeTables)[]).filter((table) => table !== 'etsy').map(feeCard),
      ),
    ),
    el(
      'p.hint',
      "Fees change. Etsy's and TikTok's own pages have the current numbers; update them here and change the \"last checked\" date. Etsy's real payment processing fee is used when you import Etsy's Orders file.",
    ),
  );
}

function costsCard(): Drawn {
  const settings = { ...shop().settings, ...ST.settings };
  const set = (typed: Partial<ShopSettings>) => {
    Object.assign(ST.settings, typed);
    own.redraw();
  };
  const row = ([key, label]: [NumberKey, string]) =>
    numberRow(key, {
      label,
      unit: key === 'lowGrams' ? 'g' : undefined,
      ...(key === 'kwh' && { decimals: 3 }),
      value: settings[key],
      onvalue: (value) => set({ [key]: value ?? 0 }),
    });
  const save = async () => {
    const sent = { ...ST.settings };
    if (await change(back.settings(sent), 'Saved.')) dropSaved(ST.settings, sent);
    own.redraw();
  };
  return card(
    { key: 'costs', title: 'Your costs' },
    el(
      'div.number-rows',
      fieldOf(
        'Currency',
        el(
          'select',
          {
            value: settings.currency,
            onchange: ({ target }: Event) => set({ currency: (target as HTMLSelectElement).value }),
          },
          Object.entries(CURRENCIES).map(([code, symbol]) =>
            el('option', { key: code, value: code }, `${code} (${symbol})`),
          ),
        ),
      ),
      COSTS.map(row),
      el('h4', 'Running low'),
      LOW.map(row),
    ),
    tickOf('Also tell my paired phones', settings.phoneAlerts, (phoneAlerts) => set({ phoneAlerts })),
    el('div.row.end', unsavedHint(ST.settings), press('Save', save, 'primary')),
  );
}

function feeCard(table: keyof FeeTables): Drawn {
  const { title, fields } = FEES[table];
  const { fees, feeDefaults, today } = shop();
  const typed: Record<string, unknown> = (ST.fees[table] ??= {});
  const values: Record<string, unknown> = { ...fees[table], ...typed };
  const defaults: Record<string, unknown> = feeDefaults[table];
  const checked = String(values.checked);
  const set = (more: Record<string, unknown>) => {
    Object.assign(typed, more);
    own.redraw();
  };
  const save = async () => {
    const sent = { ...typed };
    if (await change(back.fees({ [table]: sent }), 'Fees saved.')) dropSaved(typed, sent);
    own.redraw();
  };
  const reset = async () => {
    const text = `Put the ${title} fees back to Pelmora's numbers?`;
    if (!(await own.office.confirm({ title: 'Reset fees', text, yes: 'Reset', danger: false }))) return;
    delete ST.fees[table];
    await change(back.fees_reset(table), 'Reset.');
  };
  const numbers = fields.filter(([key]) => typeof values[key] === 'number');
  const ticks = fields.filter(([key]) => typeof values[key] === 'boolean');
  return card(
    {
      key: table,
      title: `${title} fees`,
      beside: checked
        ? el('span.tag.good', `Last checked ${fullDayOf(checked)}`)
        : el('span.tag.warn', 'Never checked'),
    },
    el('p.hint', String(values.note)),
    el(
      'div.number-rows',
      numbers.map(([key, label]) =>
        numberRow(key, {
          label,
          value: values[key] as number,
          placeholder: String(defaults[key]),
          onvalue: (value) => set({ [key]: value ?? 0 }),
        }),
      ),
    ),
    ticks.map(([key, label]) => tickOf(label, values[key] as boolean, (on) => set({ [key]: on }))),
    el(
      'div.row.last-checked',
      fieldOf(
        'Last checked',
        el('input', {
          type: 'date',
          value: checked,
          oninput: ({ target }: Event) => set({ checked: (target as HTMLInputElement).value }),
        }),
      ),
      press(
        'I checked them today',
        () => {
          set({ checked: today });
          return save();
        },
        'push',
      ),
    ),
    el('div.row.end', unsavedHint(typed), press('Reset', reset, 'quiet'), press('Save', save)),
  );
}

/** Without this hint, unsaved values from weeks ago would look like the ones that My shop calculates with. */
const unsavedHint = (typed: object): Drawn => hasTyped(typed) && el('span.hint', 'Changed, not saved yet');
