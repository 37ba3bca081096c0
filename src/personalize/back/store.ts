import type { ModuleContext } from '../../base/back/context.js';
import { plain } from '../../base/back/plain_errors.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { SavedOffer } from '../core/offer.js';
import { packOffer } from '../core/offer_link.js';
import type { OfferSource } from '../core/source.js';
import { cleanBlocked } from './blocked.js';
import { isOfferId, refuse, withDefaults } from './offers.js';
import { pageOffer } from './page_offer.js';
import { lostOf } from './params.js';
import { MOST_OFFERS, OFFERS } from '../core/data.js';

export interface State {
  offers: SavedOffer[];
  /** Offers that this version can't read. They stay in the file, because a later version may be able to read them. */
  aside: { id: string }[];
  blocked: string[];
}

/**
 * Reads the saved offers. Designs that can't be made anymore are kept, because codes refer to designs by their
 * index.
 */
export function cleanState(stored: unknown, sources: readonly OfferSource[]): State {
  const { offers, blocked } = fields(stored);
  const state: State = { offers: [], aside: [], blocked: cleanBlocked(list(blocked)) };
  for (const offer of list(offers).slice(0, MOST_OFFERS)) {
    if (!isRecord(offer) || !isOfferId(offer.id)) continue;
    try {
      state.offers.push(cleanOffer(offer as unknown as SavedOffer, sources));
    } catch {
      state.aside.push({ ...offer, id: offer.id });
    }
  }
  return state;
}

/** Adds the defaults that earlier versions didn't save. Throws if the offer can't be read. */
function cleanOffer(offer: SavedOffer, sources: readonly OfferSource[]): SavedOffer {
  packOffer(pageOffer(offer));
  lostOf(offer, sources);
  const designs = offer.designs.map((design) => {
    const source = sources.find(({ key }) => key === design.source);
    const fixed = source ? withDefaults(source, design) : design.fixed;
    return fixed === design.fixed ? design : { ...design, fixed };
  });
  return designs.every((design, i) => design === offer.designs[i]) ? offer : { ...offer, designs };
}

type Files = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;

export function readState(ctx: Files, sources: readonly OfferSource[]): State {
  const stored = ctx.readJSON(OFFERS);
  const state = cleanState(stored, sources);
  // Earlier versions saved only the settings that the seller had changed. `cleanState` has added the defaults, and
  // they are saved now, before an update can change them.
  const known = new Set(list(fields(stored).offers));
  if (!state.offers.every((offer) => known.has(offer)))
    try {
      writeState(ctx, state);
    } catch {
      // `writeState` has logged the error, and the next call tries again.
    }
  return state;
}

export function writeState(ctx: Files, { offers, aside, blocked }: State): void {
  try {
    ctx.writeJSON(OFFERS, { v: 1, offers: [...aside, ...offers].slice(-MOST_OFFERS), blocked });
  } catch (error) {
    ctx.log('personalize save', error);
    refuse(plain(error));
  }
}
