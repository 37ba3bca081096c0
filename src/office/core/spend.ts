import { limitText, money } from '../../base/core/money.js';
import { monthKey } from '../../base/core/dates.js';
import { list } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { countsAt, joinedCounts } from '../../base/core/spent.js';
import { isProvider } from '../../ai/core/providers.js';
import { PROV, rateOf } from './providers.js';
import type { MonthlyUsage, OfficeSettings, OfficeState } from './state.js';

export interface Tokens {
  inTok: number;
  outTok: number;
  searches?: number;
}

export function freshUsage(now: number): MonthlyUsage {
  return { month: monthKey(now), cost: 0, inTok: 0, outTok: 0, agents: {} };
}

type Months = Pick<OfficeState, 'usage' | 'otherMonths'>;

/** All months in a saved office, unchecked. */
const savedMonths = ({ usage, otherMonths }: Fields): unknown[] => [usage, ...list(otherMonths)];

/**
 * Starts a new month at zero when the local month has changed. If the clock was set back to an earlier month,
 * that month's usage continues.
 */
export function rollUsage(state: Months, now: number): void {
  const month = monthKey(now);
  if (state.usage.month === month) return;
  const kept = [state.usage, ...(state.otherMonths ?? [])];
  [state.usage, ...state.otherMonths] = countsAt('month', month, kept, freshUsage(now));
}

/** Combines the usage of two offices. For each month, the higher amount counts. */
export function joinedMonths(here: OfficeState, next: Fields): Months {
  const all = joinedCounts('month', savedMonths({ ...here }), savedMonths(next));
  const [usage, ...otherMonths] = all as unknown[] as [MonthlyUsage, ...MonthlyUsage[]];
  return { usage, otherMonths };
}

export interface Spent extends Partial<Tokens> {
  /** US dollars. */
  cost: number;
  agent?: string;
  /** The counter in `MonthlyUsage` that the cost is added to as well. */
  counter?: 'watch' | 'helper' | 'rs';
  /** How many calls to add to that counter. Missing = 1. */
  calls?: number;
}

/**
 * Adds spending to the month. All spending goes through here, and nothing ever subtracts it. It is added to the
 * other months too, so that changing the clock doesn't hide it.
 */
export function addSpend({ usage, otherMonths = [] }: Months, spent: Spent): void {
  for (const month of [usage, ...otherMonths]) add(month, spent);
}

function add(usage: MonthlyUsage, spent: Spent): void {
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

/**
 * Price of one AI request in US dollars. If another model than the one in Settings has `answered`, its list
 * price counts.
 */
export function priceOf(settings: OfficeSettings, used: Tokens, provider: string, answered = ''): number {
  const { in: input, out: output } = rateOf(settings, provider, answered);
  const search = isProvider(provider) ? PROV[provider].search : 0;
  return (used.inTok / 1e6) * input + (used.outTok / 1e6) * output + (used.searches ?? 0) * search;
}

/** US dollars left of the monthly limit, and of the agent's own budget (Infinity if there is none). */
function leftOf({ settings, usage, team }: OfficeState, id: string, reserved = 0) {
  const own = Number(team[id]?.budget) || 0;
  return {
    office: settings.budget - usage.cost - reserved,
    own: own > 0 ? own - (usage.agents[id] ?? 0) : Infinity,
  };
}

/** US dollars that an agent may still spend this month. Money that running jobs have reserved isn't subtracted. */
export function moneyLeft(state: OfficeState, id: string): number {
  const { office, own } = leftOf(state, id);
  return Math.max(0, Math.min(office, own));
}

/**
 * Returns why an agent may not spend this many US dollars now, or '' if they may. An empty `id` stands for the
 * owner's own tools. When nothing is left, even a price of 0 is refused, because the work may cost something
 * after all.
 */
export function limitReached(state: OfficeState, id: string, reserved: number, price: number): string {
  const { budget } = state.settings;
  const { office, own } = leftOf(state, id, reserved);
  const agent = state.team[id];
  if (office <= 0 && !id)
    return `Your monthly limit of ${limitText(budget)} is reached. Raise it in Settings first.`;
  if (office <= 0)
    return `Monthly limit of ${limitText(budget)} for all agents reached. Raise it in Settings to keep working.`;
  if (agent && own <= 0)
    return `${agent.name} reached their ${limitText(agent.budget)} monthly budget and is paused. Raise it in the Team tab.`;
  // Tolerance for rounding errors: 1 - 0.9 is slightly less than 0.1.
  const left = Math.min(office, own) + 1e-6;
  if (price <= left) return '';
  const rest = left < 0.01 ? 'less than 1¢' : money(left);
  return own < office
    ? `${agent!.name}'s monthly budget of ${limitText(agent!.budget)}: this costs about ${money(price)}, and ${rest} is left. Raise it in the Team tab.`
    : `Monthly limit of ${limitText(budget)} for all agents: this costs about ${money(price)}, and ${rest} is left. Raise it in Settings to keep working.`;
}
