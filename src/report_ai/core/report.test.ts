import { expect, test } from 'vitest';
import { clean } from './clean.js';
import { allowedOpen, build } from './report.js';

const KEY = 'Xy1'.repeat(12);

test('a very long text is cut after a whole word before its secrets are removed, so that no half key remains', () => {
  const text = `${'word '.repeat(5000)}sk-${KEY}${'x'.repeat(1e6)}`;
  expect(clean(text, 6000)).toBe('word '.repeat(1200));
  expect(clean('x'.repeat(1e6), 6000)).toBe('');
});

const about = {
  kind: 'img',
  agent: 'Mia\nWolf',
  provider: 'Claude',
  model: 'claude-x',
  task: `Draw it with sk-${KEY}, wifi password: hunter2, for ann@mail.example at 192.168.1.20, 3 @ 4.50.`,
  note: 'Wrong',
  answer: 'é 😀 '.repeat(1500),
  at: Date.UTC(2026, 4, 3, 9, 5),
};
const app = { version: '1.2.3', store: true, now: Date.UTC(2026, 0, 1) };
const bodyOf = (mailto: string) => new URL(mailto).searchParams.get('body')!;

test('the email link contains as much of the answer as fits, and the copied text contains more', () => {
  const { text, mailto, fits } = build(about, app);
  expect(text).toContain(
    "What's wrong: Wrong\n\n--- Details (you can delete anything you don't want to send) ---\nAgent: Mia Wolf\n" +
      'Type: Picture\nAI it runs on: Claude (claude-x)\nWhen: 2026-05-03 09:05 UTC\nApp: Pelmora 1.2.3 (Microsoft Store)\n\n' +
      'Task: Draw it with [removed], wifi password: [removed], for [removed] at [removed], 3 @ 4.50.\n\nAnswer (start): é 😀 é',
  );
  expect(text.split('Answer (start): ')[1]).toHaveLength(2500);
  expect(fits).toBe(true);
  expect(mailto.length).toBeLessThanOrEqual(1900);
  expect(mailto.length).toBeGreaterThan(1900 - 150 * 6);
  expect(bodyOf(mailto)).toMatch(/Answer \(start\): é 😀 .* …$/);
  expect(allowedOpen(mailto)).toBe(true);
  expect(allowedOpen(mailto.replace('pelmora', 'other'))).toBe(false);
});

test('with a long note, the email only asks to paste the copied report', () => {
  const { mailto, fits } = build({ ...about, note: 'é'.repeat(1500) }, app);
  expect(fits).toBe(false);
  expect(bodyOf(mailto)).toMatch(/^I want to report[^\n]*\n\n\(The report was too long/);
});

test('the report lacks what the owner left out, and invalid fields get their defaults', () => {
  const { text, mailto } = build({ ...about, include: false, kind: 'constructor', at: -5, agent: '' }, app);
  expect(text).toMatch(/\n\n\(Task and answer not included\.\)$/);
  expect(text).toContain('Agent: Agent\nType: Written answer');
  expect(text).toContain('When: 2026-01-01 00:00 UTC');
  expect(text + bodyOf(mailto)).not.toMatch(/Draw|😀/);
});
