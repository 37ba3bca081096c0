import { isProvider, type ProviderId } from '../../ai/core/providers.js';
import { IMG_PROVS } from './providers.js';
import type { TeamEntry } from './state.js';

/**
 * The provider an agent runs on: its own while that key is saved, else the main one, saved or not. The picture
 * agent needs one that draws.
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
