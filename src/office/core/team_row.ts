import type { ProviderId } from '../../ai/core/providers.js';
import { listed } from '../../base/core/listed.js';
import { limitText, money } from '../../base/core/money.js';
import { IMG_PROVS, PROV, provName } from './providers.js';
import { runsOn } from './runs_on.js';
import { ROOMS } from './routes.js';
import type { OfficeState } from './state.js';
import { typical3d, typicalCost } from './typical_cost.js';

type Keys = Partial<Record<string, boolean>>;

interface TeamRow {
  provider: ProviderId;
  label: string;
  tip: string;
  /** Whether the owner chose another provider than the main one for this agent. */
  own: boolean;
  /** Role, room and skills. */
  about: string;
  money: string;
}

export function teamRow(state: OfficeState, id: string, keys: Keys): TeamRow {
  const { settings, usage, team } = state;
  const agent = team[id]!;
  const provider = runsOn(agent, settings.provider, keys);
  const { label } = PROV[provider];
  // The chosen provider has no key, so the agent uses the main provider until there is one.
  const missingKey = agent.provider !== '' && !keys[agent.provider];
  const chosen = provName(agent.provider);
  const spent = `$${(usage.agents[id] ?? 0).toFixed(2)}${agent.budget > 0 ? ` of ${limitText(agent.budget)}` : ''} this month`;
  const skills = (agent.web ? ' · web' : '') + (agent.t3d ? ' · 3D' : '') + (agent.img ? ' · pictures' : '');
  return {
    provider,
    label: missingKey ? `${label} !` : label,
    tip: missingKey
      ? `Set to ${chosen}, but there's no ${chosen} key yet, so it uses ${label}`
      : `Runs on ${label}`,
    own: agent.provider !== '' && agent.provider !== settings.provider,
    about: `${agent.role} · ${ROOMS[id]}${skills}`,
    money: `${unitPrice(state, id, provider)} · ${spent}`,
  };
}

function unitPrice({ settings, team }: OfficeState, id: string, provider: ProviderId): string {
  const { img, t3d, web } = team[id]!;
  if (img) return `~${money((PROV[provider].draws ?? PROV[IMG_PROVS[0]!].draws!).price.square)}/picture`;
  const typical = t3d ? typical3d(settings, provider) : typicalCost(settings, web, provider);
  return `${typical.replace(/^about /, '~')}/${t3d ? 'model' : 'task'}`;
}

/** The provider that all agents use, or null if there are several. The picture agent doesn't count. */
export function sharedProvider(
  { team, settings }: OfficeState,
  ids: string[],
  keys: Keys,
): ProviderId | null {
  const used = new Set(
    ids.filter((id) => !team[id]!.img).map((id) => runsOn(team[id], settings.provider, keys)),
  );
  return used.size === 1 ? [...used][0]! : null;
}

/** Switches all agents to one provider. Returns a message that also says what they can't do there. */
export function setAll({ team, settings }: OfficeState, ids: string[], provider: ProviderId): string {
  const agents = ids.map((id) => team[id]!);
  for (const agent of agents) agent.provider = provider === settings.provider ? '' : provider;
  const { label, web, t3d } = PROV[provider];
  const missing = [
    !web && agents.some((agent) => agent.web) && 'web search',
    !t3d && agents.some((agent) => agent.t3d) && '3D models',
  ].filter((one) => one !== false);
  const warning = missing.length
    ? ` Heads up: ${label} can't do ${listed(missing, 'or')}. Click those agents to pick another AI for them.`
    : '';
  return `All agents now run on ${label}.${warning}`;
}
