import { el, type Drawn } from '../../base/page/draw.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { clean } from '../core/kwrules.js';
import { isAbout, withWords } from '../core/table.js';
import { keyNow, own, ST } from './state.js';

const PLACES = [
  ['etsy', 'Etsy', "Uses Etsy's free Marketplace Insights numbers"],
  ['tiktok', 'TikTok Shop', 'Title and description (TikTok Shop has no tags)'],
] as const;

export function productStep(): Drawn {
  return el(
    'div.stack.kw-product',
    el(
      'p',
      'Find the words buyers search for, see what similar items sell for, then get a title, tags and description ready to paste.',
    ),
    el(
      'fieldset.kw-places',
      el('legend', 'Where will you sell it?'),
      PLACES.map(([id, name, about]) =>
        el(
          'label.check.card',
          { key: id, class: ST.place === id ? 'warn' : '' },
          el('input', {
            type: 'radio',
            name: 'kwPlace',
            checked: ST.place === id,
            onchange() {
              ST.place = id;
              own.redraw();
            },
          }),
          el('span', el('b', name), el('small', about)),
        ),
      ),
    ),
    fieldOf(
      'What are you selling?',
      el('input#kwProduct', {
        maxlength: 120,
        placeholder: 'Like: articulated dragon fidget toy, 3D printed',
        value: ST.typedProduct,
        oninput: (event: Event) => (ST.typedProduct = (event.target as HTMLInputElement).value),
      }),
    ),
    fieldOf(
      ['Words a buyer might type in the search box ', el('small', '(one per line)')],
      el('textarea', {
        rows: 4,
        maxlength: 2000,
        placeholder: 'dragon fidget toy\narticulated dragon\nflexi dragon',
        value: ST.words,
        oninput: (event: Event) => (ST.words = (event.target as HTMLTextAreaElement).value),
      }),
      'Not sure? Start with 2 or 3 plain phrases. You can add more on the next step.',
    ),
  );
}

/** Reads the form of this step. Returns false if the product is missing. */
export function readProduct(): boolean {
  const before = ST.product;
  ST.product = clean(ST.typedProduct, 120);
  // The table is emptied for another product. Otherwise the old phrases would rank first in the new listing.
  const isOther = before !== '' && before !== ST.product && !isAbout(ST.rows, ST.words, before, ST.product);
  if (isOther) {
    // The old table can be brought back, because its numbers took a while to copy and the owner may only have
    // corrected the name.
    if (ST.rows.some(({ searches, listings }) => searches || listings))
      ST.before = { product: before, rows: ST.rows };
    ST.rows = [];
  }
  ST.rows = withWords(ST.rows, ST.words);
  if (ST.product.length < 3) {
    own.say('Type what you\'re selling first, like "dragon fidget toy".', 'bad');
    document.getElementById('kwProduct')?.focus();
    return false;
  }
  if (ST.marketKey && ST.marketKey !== keyNow())
    Object.assign(ST, { market: null, marketKey: '', spent: 0, listing: null });
  return true;
}
