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

/** The months of a saved office, as they stand in the file. */
const savedMonths = ({ usage, otherMonths }: Fields): unknown[] => [usage, ...list(otherMonths)];

/** A new local month starts from nothing, its counters too; one that the clock comes back to goes on. */
export function rollUsage(state: Months, now: number): void {
  const month = monthKey(now);
  if (state.usage.month === month) return;
  const kept = [state.usage, ...(state.otherMonths ?? [])];
  [state.usage, ...state.otherMonths] = countsAt('month', month, kept, freshUsage(now));
}

/** What was spent, as far as either of two offices knows. */
export function joinedMonths(here: OfficeState, next: Fields): Months {
  const all = joinedCounts('month', savedMonths({ ...here }), savedMonths(next));
  const [usage, ...otherMonths] = all as unknown[] as [MonthlyUsage, ...MonthlyUsage[]];
  return { usage, otherMonths };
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

/** US dollars for one call now, which another model than that of Settings may have `answered`. */
export function priceOf(settings: OfficeSettings, used: Tokens, provider: string, answered = ''): number {
  const { in: input, out: output } = rateOf(settings, provider, answered);
  const search = isProvider(provider) ? PROV[provider].search : 0;
  return (used.inTok / 1e6) * input + (used.outTok / 1e6) * output + (used.searches ?? 0) * search;
}

/** What is left for all, and of an agent's own budget when it has one. */
function leftOf({ settings, usage, team }: OfficeState, id: string, reserved = 0) {
  const own = Number(team[id]?.budget) || 0;
  return {
    office: settings.budget - usage.cost - reserved,
    own: own > 0 ? own - (usage.agents[id] ?? 0) : Infinity,
  };
}

/** What an agent may still spend this month, in dollars. Running tasks' reservations are not part of it. */
export function moneyLeft(state: OfficeState, id: string): number {
  const { office, own } = leftOf(state, id);
  return Math.max(0, Math.min(office, own));
}

/**
 * Empty, or why an agent, or with no id the owner's own tools, may not spend that many dollars now. Something has to be
 * left for what may turn out to be free, too.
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
  // A hair's breadth more, or sums like 20 - 19.4 come out too small.
  const left = Math.min(office, own) + 1e-6;
  if (price <= left) return '';
  const rest = left < 0.01 ? 'less than 1¢' : money(left);
  return own < office
    ? `${agent!.name}'s monthly budget of ${limitText(agent!.budget)}: this costs about ${money(price)}, and ${rest} is left. Raise it in the Team tab.`
    : `Monthly limit of ${limitText(budget)} for all agents: this costs about ${money(price)}, and ${rest} is left. Raise it in Settings to keep working.`;
}
