import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { fieldOf, moneyOf, numberOf } from '../../../base/page/kit/form.js';
import { news } from '../../../base/page/kit/news.js';
import { hexOf, PRESETS } from '../../../personalize/core/named_colors.js';
import type { Spool } from '../../core/book.js';
import { MATERIALS, r2 } from '../../core/moneycalc.js';
import { formProps, submitButton } from '../form_props.js';
import { back, own, reload, shop, show, ST } from '../state.js';
import { toast } from '../toast.js';
import { FOR_ALL_SALES } from '../words.js';

const SHOWN_PRESETS = [
  'White',
  'Black',
  'Gray',
  'Red',
  'Orange',
  'Yellow',
  'Green',
  'Blue',
  'Purple',
  'Pink',
  'Gold',
  'Silver',
];
const NEW: Omit<Spool, 'id'> = {
  material: 'PLA',
  color: '',
  hex: '#ffffff',
  brand: '',
  grams: 1000,
  full: 1000,
  costPerKg: 20,
  lowAt: null,
};

type Form = NonNullable<typeof ST.spool>;

export function newSpool(): void {
  show({ tab: 'stock', spool: { id: null, typed: {}, paid: null, error: '' } });
}

export function spoolForm(form: Form): Drawn {
  const { id, typed, paid, error } = form;
  const { currency } = shop().settings;
  const saved = shop().spools.find((spool) => spool.id === id) ?? NEW;
  const spool = { ...saved, ...typed };
  const set = (change: Partial<Spool>) => {
    Object.assign(typed, change);
    own.redraw();
  };
  const text = (
    label: string,
    placeholder: string,
    value: string,
    typed: (value: string) => Partial<Spool>,
  ) =>
    fieldOf(
      label,
      el('input', {
        maxlength: 40,
        placeholder,
        value,
        oninput: ({ target }: Event) => set(typed((target as HTMLInputElement).value)),
      }),
    );
  /** Converts the price of a whole spool to a price per kilo, because owners often know only that. */
  const perKilo = (price: number | null, full: number): Partial<Spool> =>
    price ? { costPerKg: r2(price / (full / 1000)) } : {};

  async function save(): Promise<void> {
    form.error = spool.color.trim() ? '' : "Type the color's name.";
    if (form.error) return own.redraw();
    const answer = await attempt(back.stock_save('spools', id ? { id, ...typed } : { ...NEW, ...typed }));
    if (!answer.ok) {
      form.error = answer.error || 'Something went wrong. Try again.';
      return own.redraw();
    }
    if (ST.spool === form) ST.spool = null;
    toast(id ? 'Spool saved.' : 'Spool added.');
    await reload();
  }

  return el(
    'form.spool-form',
    { key: id ?? 'new', ...formProps(save), 'aria-label': id ? 'Edit spool' : 'New spool' },
    el(
      'div.short-fields',
      fieldOf(
        'Material',
        el(
          'select',
          {
            ref: focus,
            value: spool.material,
            onchange: ({ target }: Event) =>
              set({ material: (target as HTMLSelectElement).value as Spool['material'] }),
          },
          MATERIALS.map((material) => el('option', { key: material, value: material }, material)),
        ),
      ),
      text('Color name', 'e.g. White', spool.color, (color) => withName(color, spool.hex)),
      text('Brand (optional)', '', spool.brand, (brand) => ({ brand })),
      fieldOf(
        'Color',
        el('input', {
          type: 'color',
          value: spool.hex,
          oninput: ({ target }: Event) => set({ hex: (target as HTMLInputElement).value }),
        }),
      ),
    ),
    el(
      'div.spool-colors',
      { role: 'group', 'aria-label': 'Colors' },
      SHOWN_PRESETS.map((name) => ({ name, hex: hexOf(name)! })).map(({ name, hex }) =>
        el('button', {
          key: hex,
          type: 'button',
          title: name,
          'aria-label': name,
          'aria-pressed': String(spool.hex === hex),
          style: { background: hex },
          onclick: () => set(withPreset(spool.color, hex, name)),
        }),
      ),
    ),
    el(
      'div.short-fields',
      numberOf({
        label: 'Left on it',
        unit: 'g',
        value: spool.grams,
        decimals: 0,
        min: -100_000,
        onvalue: (grams) => set({ grams: grams ?? 0 }),
      }),
      numberOf({
        label: 'Full spool',
        unit: 'g',
        value: spool.full,
        decimals: 0,
        onvalue: (full) => set({ full: full || 1000, ...perKilo(paid, full || 1000) }),
      }),
      moneyOf({
        currency,
        label: 'Price per kg',
        value: spool.costPerKg,
        onvalue: (costPerKg) => {
          form.paid = null;
          set({ costPerKg: costPerKg ?? 0 });
        },
      }),
      moneyOf({
        currency,
        label: '…or what the spool cost',
        value: paid,
        placeholder: 'e.g. 18.99',
        onvalue: (price) => {
          form.paid = price;
          set(perKilo(price, spool.full));
        },
      }),
      numberOf({
        label: 'Warn me below (optional)',
        unit: 'g',
        value: spool.lowAt,
        decimals: 0,
        placeholder: String(shop().settings.lowGrams),
        onvalue: (lowAt) => set({ lowAt }),
      }),
    ),
    id &&
      typed.costPerKg !== undefined &&
      el('p.notice', { key: 'all' }, el('b', 'A new price?'), ' ', FOR_ALL_SALES),
    el(
      'div.row',
      submitButton(id ? 'Save spool' : 'Add the spool', 'primary'),
      el('div.grow', news(error, 'bad')),
    ),
  );
}

const focus = (select: HTMLElement | null) => select?.focus();

/** Sets the color that was clicked. Its name replaces only the name of another preset, not one that the owner typed. */
function withPreset(named: string, hex: string, name: string): Partial<Spool> {
  const isTyped = named.trim() !== '' && !SHOWN_PRESETS.includes(named);
  return isTyped ? { hex } : { hex, color: name };
}

/** Sets the color's name. A known name also sets the color, unless the owner has picked one in the color field. */
function withName(color: string, hex: string): Partial<Spool> {
  const isPicked = !PRESETS.some((preset) => preset.hex === hex);
  return isPicked ? { color } : { color, hex: hexOf(color) ?? hex };
}
