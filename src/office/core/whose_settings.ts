import type { AgentTerms, OfficeSettings } from './state.js';

export type Whose =
  /** Synced between computers, and restored from a backup. */
  | 'shared'
  /** Restored from a backup, but not synced. */
  | 'backup'
  /**
   * Neither synced nor restored: limits, prices, and the choice to share usage counts. A backup may come from
   * anybody.
   */
  | 'computer';

/**
 * Where each setting goes. A new setting needs a line here to compile. `biz` is synced separately, and
 * `provider` depends on which keys are saved.
 */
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

/** The same for the settings that each agent has. */
export const WHOSE_TERMS: Record<keyof AgentTerms, Whose> = {
  budget: 'computer',
  provider: 'computer',
};

export const settingsThatAre = (whose: Whose) =>
  (Object.keys(WHOSE) as (keyof typeof WHOSE)[]).filter((name) => WHOSE[name] === whose);
