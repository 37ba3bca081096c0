import type { KeyStatus } from '../../../shell/core/channels.js';
import { runsOn } from '../../core/runs_on.js';
import type { ProviderId } from '../../../ai/core/providers.js';
import { S } from './office.js';

export { provName } from '../../core/providers.js';

/**
 * Which services have a saved key, as of the last refreshKeys(). The saved keys themselves are never sent to
 * the page.
 */
export let savedKeys: Partial<KeyStatus> = {};

/** Throws if the back end doesn't answer, and then leaves `savedKeys` as it was. */
export async function refreshKeys(): Promise<Partial<KeyStatus>> {
  savedKeys = await plm.keys.status();
  return savedKeys;
}

/** The AI provider that this agent uses now. */
export function provOf(id: string): ProviderId {
  return runsOn(S.team[id], S.settings.provider, savedKeys);
}
