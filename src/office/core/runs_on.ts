import { isProvider, type ProviderId } from '../../ai/core/providers.js';
import { IMG_PROVS } from './providers.js';
import type { TeamEntry } from './state.js';

/**
 * The AI provider that an agent uses: the agent's own if its key is saved, or else the main one, even without a
 * key. The picture agent needs a provider that makes pictures.
 */
export function runsOn(
  agent: Pick<TeamEntry, 'provider' | 'img'> | undefined,
  main: ProviderId,
  keys: Partial<Record<string, boolean>>,
): ProviderId {
  const own = agent?.provider;
  if (agent?.img) {
    const draws = (id: unknown): id is ProviderId =>
      isProvider(id) && IMG_PROVS.includes(id) && keys[id] === true;
    return [own, main, ...IMG_PROVS].find(draws) ?? IMG_PROVS[0]!;
  }
  return isProvider(own) && keys[own] ? own : main;
}
