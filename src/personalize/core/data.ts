import { dataFile } from '../../base/core/data_file.js';
import { fields, list } from '../../base/core/read.js';

export const MOST_OFFERS = 300;

export const OFFERS = dataFile({
  name: 'personalize.json',
  damaged: 'personalized offers',
  backup: 'personalize',
  largestMiB: 16,
  /**
   * Keeps the existing offers when a backup or another office is imported, because buyers' codes can't be read without
   * their offer.
   */
  merged(next, here) {
    const known = list(here.offers);
    const ids = new Set(known.map((offer) => fields(offer).id));
    const offers = [...list(next.offers).filter((offer) => !ids.has(fields(offer).id)), ...known];
    const blocked = [...new Set([...list(here.blocked), ...list(next.blocked)])];
    return { v: 1, offers: offers.slice(-MOST_OFFERS), blocked };
  },
});

export const OFFERS_MADE = dataFile({ name: 'personalize_made.json', largestMiB: 16 });
