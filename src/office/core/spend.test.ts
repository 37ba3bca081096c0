import { expect, test, vi } from 'vitest';
import { defaults } from './defaults.js';
import { MODELS, PROV } from './providers.js';
import { addSpend, joinedMonths, limitReached, moneyLeft, priceOf, rollUsage } from './spend.js';
import { costNote, typicalCost } from './typical_cost.js';
import type { MonthlyUsage, OfficeState } from './state.js';

const NOW = new Date(2026, 11, 20).getTime();

function spent(cost: number, agent = 0, agentBudget = 0): OfficeState {
  const state = defaults(NOW);
  Object.assign(state.usage, { cost, agents: { '02': agent } });
  state.team['02']!.budget = agentBudget;
  return state;
}

function priced(): OfficeState {
  const state = defaults(NOW);
  Object.assign(state.settings.rates, { anthropic: { in: 2, out: 10 }, openai: { in: 0.2, out: 1.2 } });
  Object.assign(PROV.anthropic, { search: 0.01 });
  return state;
}

test('prices tokens and searches', () => {
  const { settings } = priced();
  expect(priceOf(settings, { inTok: 1e6, outTok: 0 }, 'anthropic')).toBe(2);
  expect(priceOf(settings, { inTok: 1e6, outTok: 0, searches: 3 }, 'anthropic')).toBeCloseTo(2.03);
  expect(priceOf(settings, { inTok: 1e6, outTok: 1e6 }, 'unknown')).toBe(0);
});

test('a list price can change while the office is open, but a price set by the owner stays', () => {
  const price = (model = '') => priceOf(settings, { inTok: 1e6, outTok: 0 }, 'grok', model);
  const [usual, other] = MODELS.grok as [string, string];
  Object.assign(PROV.grok.models[usual]!, { price: [4, 8], first: { price: [2, 4], until: NOW + 1000 } });
  const { settings } = defaults(NOW);
  vi.useFakeTimers({ now: NOW });
  const before = price();
  vi.advanceTimersByTime(1000);
  expect([before, price()]).toEqual([2, 4]);

  settings.rates.grok = { in: 3, out: 4 };
  expect(price()).toBe(3);
  settings.model.grok = other;
  expect(price(usual)).toBe(4);
  vi.useRealTimers();
});

test.each([
  [10, 4.5, 5, 0.5],
  [25, 0, 0, 0],
  [19, 0, 5, 1],
  [10, 10, 0, 10],
])('with $%d spent, $%d by an agent limited to $%d, it may spend $%d', (cost, agent, budget, left) => {
  expect(moneyLeft(spent(cost, agent, budget), '02')).toBeCloseTo(left);
});

test.each([
  [19.99, 0, 0, 0.05, /^Monthly limit of \$20 for all agents reached\./],
  [20, 0, 0, 0, /^Monthly limit/],
  [19.99, 0, 0, 0, /^$/],
  [7, 5, 5, 0, /^Estimator reached their \$5 monthly budget and is paused\./],
  [7, 7, 0, 0, /^$/],
])('%d spent, %d by the agent limited to %d, %d reserved', (cost, agent, budget, reserved, answer) => {
  expect(limitReached(spent(cost, agent, budget), '02', reserved, 0)).toMatch(answer);
});

test('a price is accepted only if that much money is left', () => {
  const refused = (cost: number, price: number, agent = 0, budget = 0) =>
    limitReached(spent(cost, agent, budget), '02', 0, price);
  expect([refused(19.4, 0.6), refused(19.98, 0.01)]).toEqual(['', '']);
  expect(refused(19.99, 0.6)).toMatch(/^Monthly limit of \$20 .* costs about 60¢, and 1¢ is left/);
  expect(refused(10, 0.6, 4.5, 5)).toMatch(/^Estimator's monthly budget of \$5: .* 50¢ is left/);
});

test('a new month starts at zero', () => {
  const state = spent(20, 20);
  state.usage.watch = { cost: 1, n: 4 };
  rollUsage(state, new Date(2027, 0, 1).getTime());
  expect(state.usage).toEqual({ month: '2027-01', cost: 0, inTok: 0, outTok: 0, agents: {} });
});

test('says what work usually costs', () => {
  const { settings, team } = priced();
  expect(typicalCost(settings, false, 'anthropic')).toBe('about 1–2¢');
  expect(typicalCost(settings, false, 'openai')).toBe('under 1¢');
  expect(typicalCost(settings, true, 'anthropic')).toBe('about 7–16¢');
  expect(costNote(settings, team['08']!, 'openai', {})).toContain("ChatGPT can't search the web");
  expect(costNote(settings, { ...team['08']!, img: true }, 'openai', {})).toMatch(/^Makes pictures with/);
});

test('combining two offices keeps the spending of both', () => {
  const of = (month: string, cost: number, agents = {}): MonthlyUsage => ({
    month,
    cost,
    inTok: 1,
    outTok: 1,
    agents,
  });
  const here = { ...defaults(NOW), usage: of('2026-05', 20, { '01': 20 }) };
  const joined = (usage: unknown) => joinedMonths(here, { usage }).usage;
  expect(joined(of('2026-05', 2, { '02': 2 }))).toEqual(of('2026-05', 20, { '01': 20, '02': 2 }));
  expect(joined(of('2026-05', 25)).cost).toBe(25);
  for (const other of [of('2026-04', 90), undefined, 'x']) expect(joined(other)).toEqual(here.usage);
  expect(joinedMonths(here, { usage: of('2026-04', 90) }).otherMonths).toEqual([of('2026-04', 90)]);
});

const at = (year: number, month: number, day: number) => new Date(year, month - 1, day, 12).getTime();

test.each<[string, [when: number, cost: number, spent: number][]]>([
  [
    'travelling over a month’s end and back',
    [
      [at(2026, 12, 31), 18, 18],
      [at(2027, 1, 1), 1, 1],
      [at(2026, 12, 31), 0.5, 19.5],
      [at(2027, 1, 1), 0, 1.5],
      [at(2027, 2, 1), 0, 0],
    ],
  ],
  [
    'a start in 2019',
    [
      [at(2026, 12, 20), 19, 19],
      [at(2019, 12, 31), 0, 19],
      [at(2020, 1, 1), 0, 0],
      [at(2026, 12, 20), 0, 19],
      [at(2027, 1, 1), 0, 0],
    ],
  ],
  [
    'a clock that was in 2040 for a while',
    [
      [at(2026, 12, 20), 5, 5],
      [at(2040, 3, 1), 12, 12],
      [at(2026, 12, 20), 0, 17],
      [at(2027, 1, 1), 2, 2],
      [at(2027, 2, 1), 0, 0],
    ],
  ],
])('no money is forgotten and no month held back: %s', (_name, days) => {
  const state = defaults(days[0]![0]);
  for (const [when, cost, spent] of days) {
    rollUsage(state, when);
    addSpend(state, { cost });
    expect(state.usage.cost).toBe(spent);
  }
});
