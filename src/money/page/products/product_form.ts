import { modelSize } from '../../../base/core/model_size.js';
import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf, moneyOf, numberOf, switchOf } from '../../../base/page/kit/form.js';
import { news } from '../../../base/page/kit/news.js';
import type { Product, Recipe } from '../../core/book.js';
import type { ProductForm } from '../../core/channels.js';
import { money, pieceCost } from '../../core/moneycalc.js';
import { openOrder } from '../orders/open_order.js';
import { matchNames } from './match_names.js';
import { costPart } from './piece_cost.js';
import { recipeLines } from './recipe_lines.js';
import { dropSaved, sendButton, sends } from '../sends.js';
import { sign } from '../signs.js';
import { pieceOf, withSlice, type SliceNumbers } from './slice_numbers.js';
import { back, change, orderOf, own, reload, shop, show, ST, worked } from '../state.js';
import { toast } from '../toast.js';
import { count, hm, shortRef } from '../words.js';

type Form = NonNullable<typeof ST.product>;

/** The product as the book has it, with what was typed over it. */
function typedOver({ id, typed }: Form): Omit<Product, 'created'> {
  const { products, spools } = shop();
  const saved = products.find((product) => product.id === id) ?? {
    id: '',
    name: '',
    price: 0,
    match: [],
    model: null,
    modelName: '',
    recipe: {
      colors: spools.slice(0, 1).map((spool) => ({ spool: spool.id, grams: 10 })),
      parts: [],
      packaging: [],
      hours: 1,
      labourMin: 0,
    },
  };
  return { ...saved, ...typed, recipe: { ...saved.recipe, ...typed.recipe } };
}

export function productForm(form: Form): Drawn {
  const { id, typed, error } = form;
  const product = typedOver(form);
  const { recipe } = product;
  const set = (change: ProductForm) => {
    Object.assign(typed, change);
    own.redraw();
  };
  const setRecipe = (change: Partial<Recipe>) => set({ recipe: { ...typed.recipe, ...change } });

  async function save(): Promise<void> {
    const now = typedOver(form);
    form.error = now.name.trim() ? '' : 'Give the product a name.';
    if (form.error) return own.redraw();
    const sent = { ...typed };
    const answer = await attempt(back.product_save(id ? { id, ...sent } : now));
    if (!answer.ok) {
      form.error = answer.error || 'Something went wrong. Try again.';
      return own.redraw();
    }
    const { linked, product: saved } = answer;
    toast(
      linked > 0
        ? `Saved. ${count(linked, 'order item')} ${linked === 1 ? 'was' : 'were'} linked to it.`
        : 'Product saved.',
    );
    dropSaved(typed, sent);
    ST.products.delete(id ?? '');
    const next = { id: saved.id, typed, error: '' };
    ST.products.set(saved.id, next);
    if (ST.product === form) ST.product = next;
    await reload();
  }

  async function readSlice(): Promise<void> {
    const answer = await attempt(back.product_from_slice());
    if (!worked(answer)) return;
    // Sellers slice as many as fit on a plate.
    take(answer, ' If its plate holds several pieces, type what one of them takes.');
    if (answer.plates)
      toast(
        `That's the first of ${answer.plates} plates: ${answer.grams} g and ${hm(answer.hours)}. If the others belong to the product, add what they take.`,
        'warn',
      );
  }
  function take(slice: SliceNumbers, more = ''): void {
    setRecipe(withSlice(typedOver(form).recipe, slice, shop().spools));
    toast(`Read ${slice.grams} g and ${hm(slice.hours)} from the sliced file.${more}`, more ? 'warn' : '');
  }
  const made = pieceOf(id, shop().board);
  // The product was made for one of its items.
  const from = orderOf(ST.order);

  return el(
    'form.product',
    { key: id ?? 'new', ...sends(save) },
    el(
      'div.product-fields',
      el(
        'div.row',
        el('h3.grow', id ? 'Edit product' : 'New product'),
        id && press('Remove', () => remove(id, product.name), 'quiet small remove'),
      ),
      el(
        'div.name-and-price',
        fieldOf(
          'Name',
          el('input', {
            maxlength: 80,
            placeholder: 'e.g. Name keychain',
            value: product.name,
            ref: id ? undefined : enter,
            oninput: ({ target }: Event) => set({ name: (target as HTMLInputElement).value }),
          }),
        ),
        moneyOf({
          currency: shop().settings.currency,
          label: 'Usual price',
          value: product.price,
          onvalue: (price) => set({ price: price ?? 0 }),
        }),
      ),
      fieldOf(
        'Names or SKUs in your orders (commas between)',
        // Without oninput: a comma that has just been typed would be drawn away.
        el('input', {
          placeholder: 'e.g. KEY-01, Custom name keychain',
          value: product.match.join(', '),
          onchange: ({ target }: Event) =>
            set({ match: matchNames((target as HTMLInputElement).value, product.match) }),
          onpaste: pasteLines,
        }),
      ),
      recipeLines('colors', recipe, setRecipe),
      el(
        'div.times',
        numberOf({
          label: 'Print time for one piece (hours)',
          unit: 'h',
          value: recipe.hours,
          onvalue: (hours) => setRecipe({ hours: hours ?? 0 }),
        }),
        numberOf({
          label: 'Your hands-on minutes (optional)',
          unit: 'min',
          value: recipe.labourMin,
          decimals: 0,
          onvalue: (labourMin) => setRecipe({ labourMin: labourMin ?? 0 }),
        }),
        press('Read grams and time from a sliced file', readSlice),
        made &&
          press(
            `Or from ${made.order.ref ? `order ${shortRef(made.order.ref)}` : 'the last order'}'s print file`,
            () => take(made.slice),
            'quiet small',
            {
              key: 'made',
            },
          ),
      ),
      el(
        'div.shop-pair.even',
        recipeLines('parts', recipe, setRecipe),
        recipeLines('packaging', recipe, setRecipe),
      ),
      modelRow(id, product),
      id &&
        shop().products.some((one) => one.id === id && one.nameOptional) &&
        switchOf(
          'Sold with and without a name',
          product.nameOptional ?? false,
          (nameOptional) => set({ nameOptional }),
          'Orders without a code or a message get this 3D file, without a question.',
        ),
      el(
        'div.row.at-hand',
        el(
          'span.total-at-hand',
          'One piece costs ',
          el('b.num', money(pieceCost(recipe, shop(), shop().settings).total)),
        ),
        el('div.grow', news(error, 'bad')),
        from && press('Back to the order', () => openOrder(from.id), '', { key: 'back' }),
        sendButton(id ? 'Save product' : 'Add the product', 'primary'),
      ),
    ),
    costPart(product),
  );
}

const enter = (input: HTMLElement | null) => input?.focus();

/** Cells of a spreadsheet: the browser would make one long name of them, which no order has. */
function pasteLines(event: ClipboardEvent): void {
  const lines =
    event.clipboardData
      ?.getData('text')
      .trim()
      .split(/\s*[\t\r\n]\s*/) ?? [];
  if (lines.length < 2) return;
  event.preventDefault();
  const { value, selectionStart } = event.target as HTMLInputElement;
  const isBehindName = /[^\s,]\s*$/.test(value.slice(0, selectionStart!));
  document.execCommand('insertText', false, `${isBehindName ? ', ' : ''}${lines.join(', ')}`);
}

function modelRow(id: string | null, { model, modelName }: Pick<Product, 'model' | 'modelName'>): Drawn {
  // What lay elsewhere was copied into the Models folder, under another name.
  const isCopy = model && !model.endsWith(modelName);
  return el(
    'div.card.row.product-model',
    sign('model'),
    el(
      'div.grow',
      el('b', '3D file (for Make the file on the board)'),
      el('p.hint', !id ? 'Save the product first.' : model ? modelName || 'Picked' : 'None yet'),
      isCopy && el('p.hint', "Pelmora prints its copy of it. When you've changed yours, pick it again."),
    ),
    id &&
      press(model ? 'Change file' : 'Pick the STL file', () =>
        change(back.product_model(id), ({ modelName: name, size }) => {
          // A file that counts in inches says 3 where 76 mm are meant.
          return `Using ${name}. It prints about ${modelSize(size)} large.`;
        }),
      ),
  );
}

async function remove(id: string, name: string): Promise<void> {
  const yes = await own.office.confirm({
    title: 'Remove product',
    text: `Remove ${name}? Orders keep their numbers, but its costs won't be counted any more.`,
    yes: 'Remove',
  });
  if (yes && (await change(back.product_remove(id)))) show({ product: null });
}
