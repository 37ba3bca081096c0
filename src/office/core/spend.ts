import { monthKey } from '../../base/core/dates.js';
import { fields } from '../../base/core/read.js';
import { higher } from '../../base/core/spent.js';
import { isProvider } from '../../ai/core/providers.js';
import { PROV } from './providers.js';
import type { MonthlyUsage, OfficeSettings, OfficeState, Rate } from './state.js';

export interface Tokens {
  inTok: number;
  outTok: number;
  searches?: number;
}

export function freshUsage(now: number): MonthlyUsage {
  return { month: monthKey(now), cost: 0, inTok: 0, outTok: 0, agents: {} };
}

/** A new local month starts from nothing, its counters too. */
export function rollUsage(state: OfficeState, now: number): void {
  if (state.usage.month !== monthKey(now)) state.usage = freshUsage(now);
}

/** What was spent in the month, as far as either of two offices knows: money once spent stays spent. */
export function higherUsage(now: MonthlyUsage, other: unknown): MonthlyUsage {
  if (fields(other).month !== now.month) return now;
  return higher(now, other) as MonthlyUsage;
}

export interface Spent extends Partial<Tokens> {
  /** US dollars. */
  cost: number;
  agent?: string;
  /** Which of the month's counters it belongs to, and how many calls it was. */
  counter?: 'watch' | 'helper' | 'rs';
  calls?: number;
}

/** The one place that adds to the month. Nothing ever takes spend away again. */
export function addSpend(usage: MonthlyUsage, spent: Spent): void {
  const sound = (n = 0) => (Number.isFinite(n) && n > 0 ? n : 0);
  const cost = sound(spent.cost);
  usage.cost += cost;
  usage.inTok += sound(spent.inTok);
  usage.outTok += sound(spent.outTok);
  if (spent.agent) usage.agents[spent.agent] = (usage.agents[spent.agent] ?? 0) + cost;
  if (!spent.counter) return;
  const counter = (usage[spent.counter] ??= { cost: 0, n: 0 });
  counter.cost += cost;
  counter.n += sound(spent.calls ?? 1);
}

/** US dollars for one call; without a rate of its own, at what Settings says for the provider. */
export function priceOf(settings: OfficeSettings, used: Tokens, provider: string, rate?: Rate): number {
  const { in: input, out: output } = rate ?? settings.rates[provider] ?? { in: 0, out: 0 };
  const search = isProvider(provider) ? PROV[provider].search : 0;
  return (used.inTok / 1e6) * input + (used.outTok / 1e6) * output + (used.searches ?? 0) * search;
}

/** What an agent may still spend this month, in dollars. Running tasks' reservations are not part of it. */
export function moneyLeft(state: OfficeState, id: string): number {
  const office = state.settings.budget - state.usage.cost;
  const own = Number(state.team[id]?.budget) || 0;
  const left = own > 0 ? Math.min(office, own - (state.usage.agents[id] ?? 0)) : office;
  return Math.max(0, left);
}

/** Empty, or the sentence that says why the agent may not spend now. */
export function limitReached(state: OfficeState, id: string, reserved: number): string {
  const { settings, usage } = state;
  if (usage.cost + reserved >= settings.budget)
    return `Monthly limit of $${settings.budget} for all agents reached. Raise it in Settings to keep working.`;
  const agent = state.team[id];
  const own = Number(agent?.budget) || 0;
  if (agent && own > 0 && (usage.agents[id] ?? 0) >= own)
    return `${agent.name} reached their $${own} monthly budget and is paused. Raise it in the Team tab.`;
  return '';
}
