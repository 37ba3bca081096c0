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
import { dropSaved, formProps, submitButton } from '../form_props.js';
import { sign } from '../signs.js';
import { lastPrintOf, recipeFromSlice, type SliceNumbers } from './slice_numbers.js';
import { back, change, orderOf, own, reload, shop, show, ST, succeeded } from '../state.js';
import { toast } from '../toast.js';
import { count, duration, shortRef } from '../words.js';

type Form = NonNullable<typeof ST.product>;

/** Returns the saved product, with the unsaved changes from the form. */
function withTyped({ id, typed }: Form): Omit<Product, 'created'> {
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
  const product = withTyped(form);
  const { recipe } = product;
  const set = (change: ProductForm) => {
    Object.assign(typed, change);
    own.redraw();
  };
  const setRecipe = (change: Partial<Recipe>) => set({ recipe: { ...typed.recipe, ...change } });

  async function save(): Promise<void> {
    const now = withTyped(form);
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
    const savedForm = { id: saved.id, typed, error: '' };
    ST.products.set(saved.id, savedForm);
    if (ST.product === form) ST.product = savedForm;
    await reload();
  }

  async function readSlice(): Promise<void> {
    const answer = await attempt(back.product_from_slice());
    if (!succeeded(answer)) return;
    // Many sellers slice a plate with several pieces, but the recipe is for one.
    applySlice(answer, ' If its plate holds several pieces, type what one of them takes.');
    if (answer.plates)
      toast(
        `That's the first of ${answer.plates} plates: ${answer.grams} g and ${duration(answer.hours)}. If the others belong to the product, add what they take.`,
        'warn',
      );
  }
  function applySlice(slice: SliceNumbers, warning = ''): void {
    setRecipe(recipeFromSlice(withTyped(form).recipe, slice, shop().spools));
    toast(
      `Read ${slice.grams} g and ${duration(slice.hours)} from the sliced file.${warning}`,
      warning ? 'warn' : '',
    );
  }
  const lastPrint = lastPrintOf(id, shop().board);
  // If an order is open, the product was added from one of that order's items.
  const openedOrder = orderOf(ST.order);

  return el(
    'form.product',
    { key: id ?? 'new', ...formProps(save) },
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
            ref: id ? undefined : focus,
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
        // There is no `oninput`: redrawing at each key press would remove a comma that was just typed.
        el('input', {
          placeholder: 'e.g. KEY-01, Custom name keychain',
          value: product.match.join(', '),
          onchange: ({ target }: Event) =>
            set({ match: matchNames((target as HTMLInputElement).value, product.match) }),
          onpaste: pasteCells,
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
        lastPrint &&
          press(
            `Or from ${lastPrint.order.ref ? `order ${shortRef(lastPrint.order.ref)}` : 'the last order'}'s print file`,
            () => applySlice(lastPrint.slice),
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
        openedOrder && press('Back to the order', () => openOrder(openedOrder.id), '', { key: 'back' }),
        submitButton(id ? 'Save product' : 'Add the product', 'primary'),
      ),
    ),
    costPart(product),
  );
}

const focus = (input: HTMLElement | null) => input?.focus();

/**
 * Puts commas between pasted spreadsheet cells. The browser would join them to one long name, which matches no order.
 */
function pasteCells(event: ClipboardEvent): void {
  const cells =
    event.clipboardData
      ?.getData('text')
      .trim()
      .split(/\s*[\t\r\n]\s*/) ?? [];
  if (cells.length < 2) return;
  event.preventDefault();
  const { value, selectionStart } = event.target as HTMLInputElement;
  const isBehindName = /[^\s,]\s*$/.test(value.slice(0, selectionStart!));
  document.execCommand('insertText', false, `${isBehindName ? ', ' : ''}${cells.join(', ')}`);
}

function modelRow(id: string | null, { model, modelName }: Pick<Product, 'model' | 'modelName'>): Drawn {
  // A file from outside the Models folder was copied there under another name.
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
          // Shows the size, because a file in inches would print 3 mm large instead of 76 mm.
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
