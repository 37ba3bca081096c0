import { finder, folded } from '../../base/core/find.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { pictureCard, press } from '../../base/page/kit/drawn.js';
import { nothing } from '../../base/page/kit/news.js';
import { addDesign, newDraft, previewOf, type Draft } from '../core/draft.js';
import { PRESETS } from '../core/named_colors.js';
import { assetOf, type OfferSource } from '../core/source.js';
import { piecePicture } from './preview.js';
import { own, ST } from './state.js';

const MOST = 160;
const MOST_IN_GROUP = 60;

export function picker(draft: Draft): Drawn {
  const found = groupsOf(ST.sources ?? [], ST.pickQ);
  return el(
    'section.card.stack.design-picker',
    { key: 'picker', 'aria-label': 'Add a design' },
    el(
      'div.row',
      el('input.input.grow', {
        type: 'search',
        placeholder: 'Search designs (keychain, mug, sign...)',
        'aria-label': 'Search designs',
        value: ST.pickQ,
        ref: focusOnce,
        oninput: ({ target }: Event) => {
          ST.pickQ = (target as HTMLInputElement).value;
          own.redraw();
        },
      }),
      press('Done', done, '', { 'data-escape': '' }),
    ),
    el(
      'div.scroll',
      found.map(([group, sources]) =>
        el(
          'div',
          { key: group },
          el('h4', group),
          el(
            'div.cards',
            { style: '--card: 150px' },
            sources.map((source) => sourceCard(draft, source)),
          ),
        ),
      ),
      found.length === 0 && nothing('No designs match. Try another word.'),
    ),
  );
}

const focusOnce = (input: HTMLInputElement | null) => input?.focus();

function done(): void {
  shut();
  document.querySelector<HTMLElement>('[data-id="add-design"]')?.focus();
}

function shut(): void {
  ST.picker = false;
  own.redraw();
}

function sourceCard(draft: Draft, source: OfferSource): Drawn {
  const { key, kind, name, group, cat } = source;
  const picture = assetOf(source);
  return pictureCard({
    key,
    picture: picture ?? undefined,
    mark: !picture && sampleOf(source),
    name,
    about: kind === 'maker' ? 'Names & signs maker' : cat || group,
    onclick: () => {
      addDesign(draft, source);
      shut();
      // The next step is to choose what buyers may change.
      document.querySelector<HTMLElement>('.design-card.open .setting [role="switch"]')?.focus();
    },
  });
}

const samples = new Map<string, Drawn>();

function sampleOf(source: OfferSource): Drawn {
  if (!samples.has(source.key)) {
    const draft = newDraft();
    draft.palette = PRESETS.filter(({ name }) => name === 'Blue' || name === 'White').toReversed();
    addDesign(draft, source);
    samples.set(source.key, piecePicture(previewOf(draft, draft.designs[0])));
  }
  return samples.get(source.key);
}

/** Groups the sources that match the search: first makers, then designs with text, then all other designs. */
function groupsOf(sources: readonly OfferSource[], asked: string): [string, OfferSource[]][] {
  const holds = finder(asked);
  const places = ['Names & signs makers', 'With text: ', 'More designs: '];
  const placeOf = ({ kind, text }: OfferSource) => (kind === 'maker' ? 0 : text ? 1 : 2);
  const groups = new Map<string, OfferSource[]>();
  for (const place of places.keys())
    for (const source of sources) {
      const { name, group, cat } = source;
      if (placeOf(source) !== place || !holds(folded(`${name} ${group} ${cat}`))) continue;
      const title = place === 0 ? places[0] : places[place] + group;
      groups.set(title, [...(groups.get(title) ?? []), source]);
    }
  let shown = 0;
  return [...groups].flatMap(([title, all]): [string, OfferSource[]][] => {
    if (shown > MOST) return [];
    const some = all.slice(0, MOST_IN_GROUP);
    shown += some.length;
    return [[title, some]];
  });
}
