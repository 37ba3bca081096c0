import type { KeyStatus } from '../../../shell/core/channels.js';
import { runsOn } from '../../core/runs_on.js';
import type { ProviderId } from '../../../ai/core/providers.js';
import { S } from './office.js';

export { provName } from '../../core/providers.js';

/** Which keys are saved, as last read; never a key itself. */
export let savedKeys: Partial<KeyStatus> = {};

/** A failed call leaves savedKeys as it was and reaches the caller. */
export async function refreshKeys(): Promise<Partial<KeyStatus>> {
  savedKeys = await plm.keys.status();
  return savedKeys;
}

/** The provider an agent runs on now. */
export function provOf(id: string): ProviderId {
  return runsOn(S.team[id], S.settings.provider, savedKeys);
}
