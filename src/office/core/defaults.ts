import { BASE_IDS } from './desks.js';
import { MODELS, PIDS, rateFor, ratesAt } from './providers.js';
import { freshUsage } from './spend.js';
import type { AgentTerms, BusinessType, OfficeSettings, OfficeState, Rate, TeamEntry } from './state.js';
import { TEMPLATES } from './templates/index.js';
import { WHOSE_TERMS, type Whose } from './whose_settings.js';

type Team = Record<string, TeamEntry>;

export const TERMS: AgentTerms = { budget: 0, provider: '' };

export const termsOf = (agent: Partial<AgentTerms>): AgentTerms =>
  Object.fromEntries(
    Object.entries(TERMS).map(([name, usual]) => [name, agent[name as keyof AgentTerms] ?? usual]),
  ) as unknown as AgentTerms;

export const termsThatAre = (agent: Partial<AgentTerms>, ...whose: Whose[]): Partial<AgentTerms> =>
  Object.fromEntries(
    Object.entries(termsOf(agent)).filter(([name]) => whose.includes(WHOSE_TERMS[name as keyof AgentTerms])),
  );

/** Fills the 16 desks from a template. Each agent's budget and provider are kept, and hires aren't changed. */
export function teamFrom(type: BusinessType, old: Partial<Team> = {}): Team {
  const team: Team = {};
  for (const id of BASE_IDS) {
    const [role, instr, web, t3d] = TEMPLATES[type].agents[id]!;
    team[id] = { name: role, role, instr, web, t3d, ...termsOf(old[id] ?? {}) };
  }
  for (const [id, entry] of Object.entries(old)) if (entry && !(id in team)) team[id] = entry;
  return team;
}

export function changeType(state: Pick<OfficeState, 'settings' | 'team'>, type: BusinessType): void {
  state.settings.biz.type = type;
  state.settings.desks = TEMPLATES[type].agents;
  state.team = teamFrom(type, state.team);
}

export function defaultSettings(now = Date.now()): OfficeSettings {
  const model: Record<string, string> = {};
  const rates: Record<string, Rate> = {};
  for (const id of PIDS) {
    model[id] = MODELS[id][0]!;
    rates[id] = rateFor(model[id], now)!;
  }
  return {
    provider: 'anthropic',
    model,
    rates,
    listed: ratesAt(now),
    desks: {},
    biz: { type: 'contractor', name: '', about: '', tone: '' },
    budget: 20,
    boss: 'woman',
    setupDone: false,
  };
}

export function defaults(now: number): OfficeState {
  return {
    settings: defaultSettings(now),
    team: teamFrom('contractor'),
    inbox: [],
    schedules: [],
    usage: freshUsage(now),
    stats: { first: now, delivered: 0 },
    review: { done: false, asked: 0, at: 0 },
    settled: [],
  };
}
