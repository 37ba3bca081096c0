import { expect, test } from 'vitest';
import { defaults } from './defaults.js';
import { loadRepair } from './repair.js';
import { restoredOffice } from './restored.js';
import { limitReached, priceOf } from './spend.js';

const NOW = new Date(2026, 11, 20).getTime();

test('restoring a backup raises no spending limit, and its schedules wait for the owner', () => {
  const now = defaults(NOW);
  now.usage.cost = now.settings.budget;
  now.team['02']!.budget = 5;
  now.biz = { on: true, cap: 3, day: '2026-12-20', used: 3 };
  const theirs = defaults(NOW);
  theirs.settings.budget = 1e9;
  theirs.settings.model.anthropic = 'the-dearest';
  theirs.settings.rates.anthropic = { in: 0, out: 0 };
  const due = { uid: 's', agent: '02', task: 'Spend', freq: 'daily', time: '00:00', dow: '1' };
  theirs.biz = { on: true, time: '03:00', cap: 30, day: '2026-12-20', used: 0 };
  const backup = { ...theirs, schedules: [due], usage: { month: '2026-12', cost: 0 } };

  const office = loadRepair(restoredOffice(structuredClone(backup), now), NOW);
  expect(limitReached(office, '02', 0, 0)).toMatch(/^Monthly limit/);
  expect(office.team['02']!.budget).toBe(5);
  expect(office.biz).toMatchObject({ time: '03:00', cap: 3, used: 3 });
  const million = { inTok: 1e6, outTok: 1e6 };
  expect(priceOf(office.settings, million, 'anthropic')).toBe(priceOf(now.settings, million, 'anthropic'));
  expect(office.settings.model).toEqual(now.settings.model);
  expect(office.schedules).toMatchObject([{ task: 'Spend', restored: true }]);
});

test('restoring a backup does not turn usage counts on', () => {
  const [now, backup] = [defaults(NOW), defaults(NOW)];
  backup.settings.share = true;
  const after = () =>
    loadRepair(restoredOffice(structuredClone({ ...backup }), now), NOW).settings.share === true;
  now.settings.share = false;
  expect(after()).toBe(false);
  // The owner hasn't been asked on this computer yet.
  delete now.settings.share;
  expect(after()).toBe(false);
});

test('restoring a backup keeps the AI services of this computer, unless it was never set up', () => {
  const [now, backup] = [defaults(NOW), defaults(NOW)];
  backup.settings.provider = backup.team['02']!.provider = 'grok';
  const after = () => loadRepair(restoredOffice({ ...structuredClone(backup) }, now), NOW);
  // No office was set up here, so the backup's service is used.
  expect(after().settings.provider).toBe('grok');
  Object.assign(now.settings, { setupDone: true, provider: 'openai' });
  expect([after().settings.provider, after().team['02']!.provider]).toEqual(['openai', '']);
});
