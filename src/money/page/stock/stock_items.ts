import { readAmount, readPieces } from '../../../base/core/amount.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { moneyIn, numberIn } from '../../../base/page/kit/form.js';
import { card } from '../../../base/page/kit/places.js';
import type { StockItem } from '../../core/book.js';
import { formProps, submitButton } from '../form_props.js';
import { back, change, own, shop } from '../state.js';
import { toast } from '../toast.js';

type Kind = 'parts' | 'packaging';

const WORDS = {
  parts: {
    title: 'Parts',
    about: 'Magnets, key rings, LEDs, screws: anything a product uses besides filament.',
    example: 'e.g. 6 × 2 mm magnet',
  },
  packaging: {
    title: 'Packaging',
    about: 'Boxes, mailers, bags, stickers, thank-you cards.',
    example: 'e.g. Small mailer box',
  },
};
const emptyItem = () => ({ name: '', qty: 10, unitCost: 0 });
const newItems = { parts: emptyItem(), packaging: emptyItem() };

export function thingCard(kind: Kind): Drawn {
  const { title, about } = WORDS[kind];
  const items = shop()[kind];
  return card(
    { key: kind, title, about },
    items.length > 0 &&
      el(
        'table.table.things',
        el(
          'thead',
          el(
            'tr',
            el('th', 'Name'),
            el('th', 'In stock'),
            el('th', 'Cost each'),
            el('th', 'Warn me below'),
            el('th'),
          ),
        ),
        el(
          'tbody',
          items.map((item) => stockItemRow(kind, item)),
        ),
      ),
    addRow(kind),
  );
}

function stockItemRow(kind: Kind, { id, name, qty, unitCost, lowAt }: StockItem): Drawn {
  const { low, settings } = shop();
  const save = (typed: Partial<StockItem>) => void change(back.stock_save(kind, { id, ...typed }));
  const add = (amount: number) => change(back.stock_add(kind, id, amount));
  return el(
    'tr',
    { key: id, class: low.some((item) => item.id === id) ? 'low' : '' },
    el(
      'td',
      el('input.input', {
        'aria-label': `Name of ${name}`,
        maxlength: 60,
        value: name,
        onkeydown: restoreOnEscape(name),
        onchange: ({ target }: Event) => {
          const field = target as HTMLInputElement;
          if (field.value.trim()) save({ name: field.value });
          else field.value = name;
        },
      }),
    ),
    el(
      'td',
      el(
        'div.counter',
        press('−', () => add(-1), 'small sign', { 'aria-label': `One less ${name}` }),
        el('b.num', qty),
        press('+', () => add(1), 'small sign', { 'aria-label': `One more ${name}` }),
        el('input.input', {
          inputmode: 'decimal',
          placeholder: '+ more',
          'aria-label': `How many ${name} to add`,
          onkeydown: restoreOnEscape(''),
          // Unlike `keydown`, this event also covers leaving the field, and comes once per entry.
          onchange: ({ target }: Event) => {
            const field = target as HTMLInputElement;
            const amount = readPieces(field.value, navigator.language);
            field.value = '';
            if (amount) void add(amount);
          },
        }),
      ),
    ),
    el(
      'td',
      numberField(
        unitCost.toFixed(4).replace(/00$/, ''),
        (cost) => save({ unitCost: cost ?? 0 }),
        `Cost of one ${name}`,
      ),
    ),
    el(
      'td',
      numberField(
        String(lowAt ?? ''),
        (line) => save({ lowAt: line }),
        `Warn me below, ${name}`,
        String(settings.lowCount),
        (typed) => readPieces(typed, navigator.language),
      ),
    ),
    el(
      'td',
      press('Remove', () => remove(kind, id, name), 'quiet small remove', {
        'aria-label': `Remove ${name}`,
      }),
    ),
  );
}

/**
 * Returns a handler that restores the field's value on Escape. Otherwise, Escape would close My shop, and the
 * half-typed value would be saved as the field loses the focus.
 */
const restoreOnEscape = (value: string) => (event: KeyboardEvent) => {
  const field = event.target as HTMLInputElement;
  if (event.key !== 'Escape' || field.value === value) return;
  event.preventDefault();
  field.value = value;
};

/** A number field that is saved when the owner leaves it. An empty field is saved as null. */
function numberField(
  value: string,
  save: (value: number | null) => void,
  label: string,
  placeholder = '',
  read = (text: string) => readAmount(text, '', true),
): Drawn {
  return el('input.input', {
    inputmode: 'decimal',
    'aria-label': label,
    placeholder,
    value,
    onkeydown: restoreOnEscape(value),
    onchange: ({ target }: Event) => {
      const field = target as HTMLInputElement;
      const typed = read(field.value);
      if (field.value.trim() === '' || (typed !== null && typed >= 0)) save(typed);
      else field.value = value;
    },
  });
}

function addRow(kind: Kind): Drawn {
  const { title, example } = WORDS[kind];
  const item = newItems[kind];
  const set = (typed: Partial<typeof item>) => {
    Object.assign(item, typed);
    own.redraw();
  };
  const add = async () => {
    const name = item.name.trim();
    if (!name) return toast('Type a name first.', 'bad');
    if (await change(back.stock_save(kind, { ...item, name }), `${name} added.`)) set(emptyItem());
  };
  return el(
    'form.add-thing',
    {
      key: 'add',
      ...formProps(add),
    },
    el('input.input', {
      maxlength: 60,
      placeholder: example,
      'aria-label': `New ${title.toLowerCase()} name`,
      value: item.name,
      oninput: ({ target }: Event) => set({ name: (target as HTMLInputElement).value }),
    }),
    el(
      'label',
      el('small', 'How many'),
      numberIn({
        label: 'How many',
        value: item.qty,
        isPieces: true,
        onvalue: (qty) => set({ qty: qty ?? 0 }),
      }),
    ),
    el(
      'label',
      el('small', 'Cost each'),
      moneyIn({
        currency: shop().settings.currency,
        label: 'Cost each',
        decimals: 4,
        value: item.unitCost,
        onvalue: (cost) => set({ unitCost: cost ?? 0 }),
      }),
    ),
    submitButton('Add'),
  );
}

async function remove(kind: Kind, id: string, name: string): Promise<void> {
  const yes = await own.office.confirm({
    title: `Remove ${kind === 'parts' ? 'part' : 'packaging'}`,
    text: `Remove ${name}?`,
    yes: 'Remove',
  });
  if (!yes) return;
  await change(back.stock_remove(kind, id), ({ usedBy }) =>
    usedBy.length > 0 ? `Products that used it (${usedBy.join(', ')}) no longer count its cost.` : '',
  );
}
