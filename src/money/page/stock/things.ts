import { readAmount, readPieces } from '../../../base/core/amount.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { moneyIn, numberIn } from '../../../base/page/kit/form.js';
import { card } from '../../../base/page/kit/places.js';
import type { StockItem } from '../../core/book.js';
import { sendButton, sends } from '../sends.js';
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
const start = () => ({ name: '', qty: 10, unitCost: 0 });
const added = { parts: start(), packaging: start() };

export function thingCard(kind: Kind): Drawn {
  const { title, about } = WORDS[kind];
  const things = shop()[kind];
  return card(
    { key: kind, title, about },
    things.length > 0 &&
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
          things.map((thing) => thingRow(kind, thing)),
        ),
      ),
    addRow(kind),
  );
}

function thingRow(kind: Kind, { id, name, qty, unitCost, lowAt }: StockItem): Drawn {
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
        onkeydown: takenBack(name),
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
          onkeydown: takenBack(''),
          // Also comes for Enter, and only once for each entry.
          onchange: ({ target }: Event) => {
            const field = target as HTMLInputElement;
            const amount = readPieces(field.value);
            field.value = '';
            if (amount) void add(amount);
          },
        }),
      ),
    ),
    el(
      'td',
      leaving(unitCost.toFixed(2), (cost) => save({ unitCost: cost ?? 0 }), `Cost of one ${name}`),
    ),
    el(
      'td',
      leaving(
        String(lowAt ?? ''),
        (line) => save({ lowAt: line }),
        `Warn me below, ${name}`,
        String(settings.lowCount),
        readPieces,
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

/** The shop closes with the next Escape only: what is left there is saved. */
const takenBack = (value: string) => (event: KeyboardEvent) => {
  const field = event.target as HTMLInputElement;
  if (event.key !== 'Escape' || field.value === value) return;
  event.preventDefault();
  field.value = value;
};

/** A number that is saved when its field is left; null when it was emptied. */
function leaving(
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
    onkeydown: takenBack(value),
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
  const thing = added[kind];
  const set = (typed: Partial<typeof thing>) => {
    Object.assign(thing, typed);
    own.redraw();
  };
  const add = async () => {
    const name = thing.name.trim();
    if (!name) return toast('Type a name first.', 'bad');
    if (await change(back.stock_save(kind, { ...thing, name }), `${name} added.`)) set(start());
  };
  return el(
    'form.add-thing',
    {
      key: 'add',
      ...sends(add),
    },
    el('input.input', {
      maxlength: 60,
      placeholder: example,
      'aria-label': `New ${title.toLowerCase()} name`,
      value: thing.name,
      oninput: ({ target }: Event) => set({ name: (target as HTMLInputElement).value }),
    }),
    el(
      'label',
      el('small', 'How many'),
      numberIn({
        label: 'How many',
        value: thing.qty,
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
        value: thing.unitCost,
        onvalue: (cost) => set({ unitCost: cost ?? 0 }),
      }),
    ),
    sendButton('Add'),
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
