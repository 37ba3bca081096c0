import { expect, test } from 'vitest';
import { defaults } from './defaults.js';
import { setAll, sharedProvider, teamRow } from './team_row.js';

const office = () => defaults(Date.now());
const KEYS = { anthropic: true, deepseek: true };

test("a row shows the agent's provider, usual price and spending", () => {
  const state = office();
  state.usage.agents['01'] = 1.2;
  state.settings.rates.anthropic = { in: 2, out: 10 };
  Object.assign(state.team['01']!, { budget: 7.5, provider: 'gemini', web: false });
  const row = teamRow(state, '01', KEYS);
  expect(row).toMatchObject({
    label: 'Claude !',
    tip: "Set to Gemini, but there's no Gemini key yet, so it uses Claude",
    money: '~1–2¢/task · $1.20 of $7.50 this month',
  });
  expect(teamRow(state, '02', KEYS)).toMatchObject({ label: 'Claude', tip: 'Runs on Claude', own: false });
});

test('switching all agents to one provider warns about what it lacks', () => {
  const state = office();
  const ids = Object.keys(state.team);
  state.team['01']!.provider = 'deepseek';
  expect(sharedProvider(state, ids, KEYS)).toBeNull();

  state.team['02']!.web = true;
  state.team['04']!.t3d = true;
  expect(setAll(state, ids, 'deepseek')).toBe(
    "All agents now run on DeepSeek. Heads up: DeepSeek can't do web search or 3D models. Click those agents to pick another AI for them.",
  );
  expect(sharedProvider(state, ids, KEYS)).toBe('deepseek');

  expect(setAll(state, ids, 'anthropic')).toBe('All agents now run on Claude.');
  expect(ids.every((id) => state.team[id]!.provider === '')).toBe(true);
});
