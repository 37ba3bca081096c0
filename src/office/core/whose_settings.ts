import type { OfficeSettings } from './state.js';

type Whose =
  /** Synced, and taken from a restored backup. */
  | 'shared'
  /** Taken from a restored backup. */
  | 'backup'
  /** Neither: limits and prices, and what the owner lets out. A backup may be anybody's. */
  | 'computer';

/** A new setting doesn't compile without its line. The business syncs by itself, and the AI service follows the keys. */
const WHOSE: Record<Exclude<keyof OfficeSettings, 'biz' | 'provider'>, Whose> = {
  boss: 'shared',
  setupDone: 'shared',
  typePicked: 'shared',
  notify: 'backup',
  guide: 'backup',
  desks: 'backup',
  budget: 'computer',
  rates: 'computer',
  listed: 'computer',
  model: 'computer',
  share: 'computer',
};

export const settingsThatAre = (whose: Whose) =>
  (Object.keys(WHOSE) as (keyof typeof WHOSE)[]).filter((name) => WHOSE[name] === whose);
