import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { steps, type Step } from '../../base/page/kit/places.js';
import type { InboxItem } from '../../office/core/state.js';
import { neighbours } from '../../office/page/api.js';
import { cardDesign, choices, type CardStep, type ProductCard } from '../core/product_card.js';
import { changeCard, stepRuns } from './cards.js';
import type { Manager } from './manager.js';
import { CARD_STEPS } from './product.js';

/** Shows a product card in the Inbox: its design, and the four steps to a finished listing. */
export function productBody(m: Manager, item: InboxItem, card: ProductCard): Drawn {
  const design = cardDesign(card);
  const runs = (step: CardStep) => stepRuns(m, item.uid, step);
  const next = (['file', 'photos', 'listing'] as const).find(
    (step) => !card[step] && !runs(step) && can(step),
  );

  function can(step: CardStep): boolean {
    return step === 'listing' || (step === 'file' ? design !== null : card.file);
  }

  function doing(
    step: CardStep,
    words: { go: string; hint?: string; busy: string; see: string },
  ): Partial<Step> {
    if (card[step])
      return { state: 'done', beside: press(words.see, () => SEE[step](m, item.uid, card), 'small') };
    if (runs(step)) return { state: 'now', beside: el('span.hint.spinner', words.busy) };
    if (!can(step)) return { state: 'later' };
    const go = () => CARD_STEPS[step](m, item.uid, card);
    const look = step === next ? 'small primary' : 'small';
    return { state: 'now', about: words.hint, beside: press(words.go, go, look) };
  }

  const photos = doing('photos', {
    go: 'Make photos',
    hint: sysText`Studio photos on this PC: free`,
    busy: 'Taking photos…',
    see: 'See photos',
  });
  if (card.photos)
    photos.about = card.clean ? 'Clean white-background photo ready' : `${card.photoCount ?? 0} photos`;
  const model = m.item(card.modelUid ?? '');
  const isOutdated = card.listing && model !== undefined && (model.version ?? 1) !== (card.listingOf ?? 1);
  if (!card.file) photos.beside = el('span.hint', 'After the print file');

  return el(
    'div.plan',
    el(
      'div.product-design',
      design
        ? el('img', { src: `assets/parts/${design.id}.jpg`, alt: design.name })
        : el('span.product-none', { 'aria-hidden': 'true' }, '?'),
      el(
        'div.grow',
        el('b', design?.name ?? 'No Library design matches this idea yet'),
        el(
          'p.hint',
          design
            ? 'From your Library · ready to print'
            : 'Ask your 3D Designer to make one in the Assign tab.',
        ),
        otherDesigns(m, item.uid, card, runs('file')),
      ),
    ),
    steps(
      'Steps of the new product',
      [
        { label: 'Design', state: design ? 'done' : 'later' },
        {
          label: 'Print file',
          ...doing('file', {
            go: 'Make the print file',
            hint: sysText`On this PC with the 3D engine: free`,
            busy: 'Making…',
            see: 'View in 3D',
          }),
        },
        { label: 'Product photos', ...photos },
        {
          label: 'Etsy listing',
          about: isOutdated && 'Written before you changed the model: check the size in it.',
          ...doing('listing', { go: 'Write the listing', busy: 'Being written…', see: 'Open listing' }),
        },
      ],
      { down: true },
    ),
    el('p.hint', 'Nothing is posted or listed. Check each step, then publish it yourself.'),
  );
}

function otherDesigns(m: Manager, uid: string, card: ProductCard, making: boolean): Drawn {
  const all = choices(card.alts);
  if (all.length < 2 || card.file || making) return null;
  const choose = (event: Event) => {
    const picked = all.find(({ id }) => id === (event.target as HTMLSelectElement).value);
    if (!picked || card.file || stepRuns(m, uid, 'file')) return;
    const listing = picked.id === card.listingFor;
    changeCard(m, uid, { design: picked.id, designName: picked.name, listing });
  };
  return fieldOf(
    'Another design',
    el(
      'select',
      { onchange: choose },
      all.map(({ id, name }) => el('option', { key: id, value: id, selected: id === card.design }, name)),
    ),
  );
}

const SEE: Record<CardStep, (m: Manager, uid: string, card: ProductCard) => Promise<void> | void> = {
  async file(m, uid, card) {
    const model = m.item(card.modelUid ?? '');
    if (!model)
      return gone(m, uid, 'That model was removed from your Inbox.', { file: false, photos: false });
    const answer = await attempt(PLM_MODELS.open(model.uid));
    if (!answer.ok && answer.error) m.office.note(answer.error, true);
  },
  photos(m, uid, card) {
    const model = m.item(card.modelUid ?? '');
    if (!model)
      return gone(m, uid, 'That model was removed from your Inbox.', { file: false, photos: false });
    neighbours.photos?.open(model);
  },
  listing(m, uid, card) {
    const listing = m.item(card.listingUid ?? '');
    if (!listing) return gone(m, uid, 'That listing was removed from your Inbox.', { listing: false });
    m.office.openView(listing);
  },
};

/** Called when a step's result was removed from the Inbox. Marks the step as not done, so that it can be repeated. */
function gone(m: Manager, uid: string, news: string, change: Partial<ProductCard>): void {
  m.office.note(news, true);
  changeCard(m, uid, change);
}
