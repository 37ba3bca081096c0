import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { numberIn } from '../../../base/page/kit/form.js';
import type { Recipe } from '../../core/book.js';
import { nameOf } from '../../core/recipe_stock.js';
import { shop, show } from '../state.js';
import { newSpool } from '../stock/spool_form.js';

type Kind = 'colors' | 'parts' | 'packaging';
interface Line {
  id: string;
  amount: number;
}

const WORDS = {
  colors: {
    title: 'Filament for one piece',
    add: 'Add a color',
    none: 'Add your first spool',
    unit: 'g',
    first: 10,
  },
  parts: {
    title: 'Parts for one piece',
    add: 'Add part',
    none: 'Add parts in Stock',
    unit: 'each',
    first: 1,
  },
  packaging: {
    title: 'Packaging for one piece',
    add: 'Add packaging',
    none: 'Add packaging in Stock',
    unit: 'each',
    first: 1,
  },
};

export function recipeLines(kind: Kind, recipe: Recipe, set: (change: Partial<Recipe>) => void): Drawn {
  const { title, add, none, unit, first } = WORDS[kind];
  const isFilament = kind === 'colors';
  const stock = isFilament
    ? shop().spools.map((spool) => ({ id: spool.id, name: nameOf(spool), hex: spool.hex }))
    : shop()[kind].map(({ id, name }) => ({ id, name, hex: '' }));
  const lines: Line[] = isFilament
    ? recipe.colors.map(({ spool, grams }) => ({ id: spool, amount: grams }))
    : recipe[kind].map(({ id, qty }) => ({ id, amount: qty }));
  const setLines = (next: Line[]) =>
    set(
      isFilament
        ? { colors: next.map(({ id, amount }) => ({ spool: id, grams: amount })) }
        : { [kind]: next.map(({ id, amount }) => ({ id, qty: amount })) },
    );
  const change = (i: number, typed: Partial<Line>) =>
    setLines(lines.map((line, at) => (at === i ? { ...line, ...typed } : line)));

  return el(
    'fieldset.recipe-lines',
    { key: kind },
    el('legend', title),
    lines.map(({ id, amount }, i) => {
      const item = stock.find((one) => one.id === id);
      return el(
        'div.recipe-line',
        { key: i },
        isFilament &&
          el('i.spool-dot', { 'aria-hidden': 'true', style: { background: item?.hex ?? '#b9b2a4' } }),
        el(
          'select.input',
          {
            'aria-label': `${title}, line ${i + 1}`,
            value: id,
            onchange: ({ target }: Event) => change(i, { id: (target as HTMLSelectElement).value }),
          },
          !item && el('option', { value: id, disabled: true }, 'Removed from your stock'),
          stock.map((one) => el('option', { key: one.id, value: one.id }, one.name)),
        ),
        numberIn({
          label: `${isFilament ? 'Grams' : 'How many'}, line ${i + 1}`,
          value: amount,
          ...(isFilament ? { decimals: 1 } : { isPieces: true }),
          unit,
          onvalue: (typed) => change(i, { amount: typed ?? 0 }),
        }),
        press('×', () => setLines(lines.filter((_, at) => at !== i)), 'quiet sign small', {
          'aria-label': 'Remove',
        }),
      );
    }),
    stock.length > 0
      ? el(
          'div',
          press(add, () => setLines([...lines, { id: stock[0]!.id, amount: first }]), 'small'),
        )
      : el('div', press(none, isFilament ? newSpool : () => show({ tab: 'stock' }), 'small')),
  );
}
