import { LIBRARY } from '../core/library/index.js';
import { PEOPLE } from '../core/people.js';
import { ratesAt } from '../core/providers.js';
import { MASTER_DESK, routeToMaster } from '../core/routes.js';
import { SPRITES } from '../core/sprites.js';
import { HIRES, ROOMS, SAMPLES, STARTER, TEMPLATES } from '../core/templates/index.js';

const data = {
  TEMPLATES,
  STARTER,
  SAMPLES,
  HIRES,
  get RATES() {
    return ratesAt(Date.now());
  },
  ROOMS,
  MASTER_DESK,
  routeToMaster,
};

declare global {
  /** The office's fixed data, for the features' page scripts. */
  const PLM_DATA: typeof data;
  const PLM_LIBRARY: typeof LIBRARY;
  const PLM_PEOPLE: typeof PEOPLE;
  const PLM_SPRITES: typeof SPRITES;
}

Object.assign(window, { PLM_DATA: data, PLM_LIBRARY: LIBRARY, PLM_PEOPLE: PEOPLE, PLM_SPRITES: SPRITES });
