import type { ModuleContext } from '../../base/back/context.js';
import { plain } from '../../base/back/plain_errors.js';
import { fields, list } from '../../base/core/read.js';
import { isRecord } from '../../base/core/result.js';
import type { SavedOffer } from '../core/offer.js';
import type { OfferSource } from '../core/source.js';
import { cleanBlocked } from './blocked.js';
import { buildOffer, isOfferId, refuse } from './offers.js';
import { MOST_OFFERS, OFFERS } from '../core/data.js';

export interface State {
  offers: SavedOffer[];
  /** What this version can't make. A later one may, and then their codes count again. */
  aside: { id: string }[];
  blocked: string[];
}

/** Every offer is checked anew: what its designs are made with may have changed since it was saved. */
export function cleanState(stored: unknown, sources: readonly OfferSource[]): State {
  const { offers, blocked } = fields(stored);
  const state: State = { offers: [], aside: [], blocked: cleanBlocked(list(blocked)) };
  for (const offer of list(offers).slice(0, MOST_OFFERS)) {
    if (!isRecord(offer) || !isOfferId(offer.id)) continue;
    try {
      state.offers.push(buildOffer(offer, sources, offer.id, Number(offer.created) || Date.now()));
    } catch {
      state.aside.push({ ...offer, id: offer.id });
    }
  }
  return state;
}

type Files = Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>;

export function readState(ctx: Files, sources: readonly OfferSource[]): State {
  return cleanState(ctx.readJSON(OFFERS), sources);
}

export function writeState(ctx: Files, { offers, aside, blocked }: State): void {
  try {
    ctx.writeJSON(OFFERS, { v: 1, offers: [...aside, ...offers].slice(-MOST_OFFERS), blocked });
  } catch (error) {
    ctx.log('personalize save', error);
    refuse(plain(error));
  }
}
