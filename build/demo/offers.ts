import { addDesign, newDraft, payloadOf, setFixed } from '../../src/personalize/core/draft.js';
import { encodeCode } from '../../src/personalize/core/buyer_code.js';
import type { SavedOffer } from '../../src/personalize/core/offer.js';
import { partsCatalogue } from '../../src/parts/back/api.js';
import makers from '../../src/studio/core/makers/print.js';
import { buildOffer } from '../../src/personalize/back/offers.js';
import { pageOffer } from '../../src/personalize/back/page_offer.js';
import { listSources } from '../../src/personalize/back/sources.js';

const OFFERS = {
  'Pet tags': ['design:bone_name_dog_tag'],
  'Wedding table set': ['maker:name_sign:name_plate', 'maker:name_sign:cake_topper', 'design:gift_name_tags'],
  'Little nursery signs': ['design:mr_mrs_sign', 'maker:name_sign:sign'],
  'Personalized name gifts': [
    'maker:name_sign:keychain',
    'maker:name_sign:sign',
    'maker:name_sign:cake_topper',
    'design:monogram_coaster_set',
  ],
};

function offers(): SavedOffer[] {
  const sources = listSources(makers, partsCatalogue());
  return Object.entries(OFFERS).map(([title, keys], i) => {
    const draft = newDraft();
    draft.title = title;
    for (const key of keys)
      addDesign(
        draft,
        sources.find((source) => source.key === key)!,
      );
    for (const design of draft.designs) {
      const border = design.src.fields.find(({ key }) => key === 'border');
      if (border && design.src.fixed.kind === 'sign') setFixed(design, border, true);
    }
    const id = `0a1b2c3d4e${String(50 + i)}`;
    return buildOffer(payloadOf(draft), sources, id, Date.UTC(2026, 10, 18 + 11 * i));
  });
}

export const demoOffers = () => ({ v: 1, offers: offers(), blocked: ['damn'] });

const page = pageOffer(offers().at(-1)!);
const code = (d: number, name: string, font: number, colors: number[]) => {
  const encoded = encodeCode(page, { d, texts: [name], font, colors });
  return encoded.ok ? encoded.code : encoded.error;
};

/** Messages with buyers' codes, as the owner pastes them after a weekend. The last code contains a typo. */
export const SOME_ORDERS = `${code(0, 'Theo', 6, [5, 0])}
${code(1, 'The Millers', 4, [0, 5])}
Hi! Here is my code: ${code(0, 'Ava', 3, [6, 0])} Could you post it before Friday? Thank you, Dana
${code(1, 'Damn Good Dad', 1, [7, 0])}
${code(2, 'Mila', 3, [4])}
${code(0, 'Noah', 0, [1, 4]).replace('Noah', 'Naoh')}`;
