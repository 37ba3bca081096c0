import { describe, expect, test } from 'vitest';
import * as core from './watch_core.js';
import type { Verdict } from './watch_core.js';

const good = '{"status":"ok","reason":"none","confidence":0.876}';

describe('the AI’s answer', () => {
  test.each([
    good,
    ` ${good}\n`,
    `\`\`\`json\n${good}\n\`\`\``,
    `The print looks fine. ${good}`,
    `${good}\n${good}`,
  ])('%j is read', (text) => {
    expect(core.parseVerdict(text)).toEqual({
      ok: true,
      v: { status: 'ok', reason: 'none', confidence: 0.88 },
    });
  });

  test.each([
    [7, 'not text'],
    [good.padEnd(4001), 'too long'],
    ['Looks fine', 'not one object'],
    [`${good} or ${good.replace('0.876', '0.9')}`, 'not one object'],
    [good.replace('{', '{"status":"failed",'), 'fields repeated or missing'],
    [good.replace('}', ',"say":"hi"}'), 'wrong fields'],
    [good.replace('"ok"', '"OK"'), 'unknown status'],
    [good.replace('none', 'toString'), 'unknown reason'],
    [good.replace('0.876', '"0.9"'), 'bad confidence'],
    [good.replace('0.876', '1.2'), 'bad confidence'],
    [good.replace('none', 'spaghetti'), 'status and reason disagree'],
    [good.replace('ok', 'failed'), 'status and reason disagree'],
  ])('%j is refused: %s', (text, why) => {
    expect(core.parseVerdict(text)).toEqual({ ok: false, why });
  });
});

test('two sure failures raise one alert, until the print looks fine again', () => {
  const answers: Record<string, Verdict | null> = {
    F: { status: 'failed', reason: 'blob', confidence: 0.6 },
    f: { status: 'failed', reason: 'blob', confidence: 0.59 },
    // A blocked camera is no failure.
    b: { status: 'failed', reason: 'camera_blocked', confidence: 0.9 },
    w: { status: 'warning', reason: 'stringing', confidence: 0.9 },
    o: { status: 'ok', reason: 'none', confidence: 0.9 },
    '?': null,
  };
  const run = (letters: string) => {
    let seen = core.UNSEEN;
    return [...letters]
      .map((letter) => {
        const next = core.afterCheck(seen, answers[letter]!, 0);
        seen = next.seen;
        return next.alert ? '!' : core.judge(seen, false) === 'check' ? 'c' : '.';
      })
      .join('');
  };
  expect(run('FF')).toBe('c!');
  expect(run('FfFF')).toBe('c.c!');
  expect(run('F?F')).toBe('cc!');
  expect(run('FFFwFF')).toBe('c!....');
  expect(run('bbb')).toBe('...');
  expect(run('FFoFF')).toBe('c!.c!');
});

describe('the check on this PC', () => {
  const flat = (grey: number) => new Uint8Array(core.PW * core.PH).fill(grey);
  const stripes = (step: number) => flat(100).map((grey, i) => ((i % core.PW) % step === 0 ? 200 : grey));

  test('a dark picture is flagged only once', () => {
    expect(core.precheck(flat(5))).toMatchObject({ flag: true, why: 'dark', diffPrev: Infinity });
    expect(core.precheck(flat(5), null, null, flat(6))).toMatchObject({
      flag: false,
      why: null,
      sameAsAi: true,
    });
  });

  test('loose strands and big changes need a good picture to compare with', () => {
    expect(core.precheck(stripes(8), null, flat(100))).toMatchObject({ flag: true, why: 'noise' });
    expect(core.precheck(stripes(8), null, flat(100), stripes(8))).toMatchObject({ flag: false });
    expect(core.precheck(flat(200), flat(200), flat(100))).toMatchObject({
      flag: true,
      why: 'big_change',
      same: true,
    });
    expect(core.precheck(stripes(8))).toMatchObject({ flag: false, refEdges: null });
  });

  test('colors count by their brightness, and a missing picture is black', () => {
    expect([...core.toGray([255, 0, 0, 0, 0, 255, 0, 0], 2, 1)]).toEqual([76, 149]);
    expect(core.toGray(null)).toHaveLength(19_200);
  });
});

describe('when the AI is asked', () => {
  type Asked = { confirm: boolean; aiTimes: number[] };
  const min = 60_000;
  const now = 100 * min;
  const pre = (more: object) => ({ ...core.precheck(new Uint8Array(19_200)), flag: false, ...more });
  const ask = (since: number, more: object = {}, { confirm = false, ...st }: Partial<Asked> = {}) =>
    core.plan({ lastAi: now - since, aiTimes: [], ...st }, now, { printing: true, confirm, pre: pre(more) });

  test.each([
    [ask(44_999, { flag: true }), { ai: false, skip: 'wait' }],
    [ask(45_000, { flag: true }), { ai: true, why: 'flag' }],
    [ask(min, {}, { confirm: true }), { ai: true, why: 'confirm' }],
    [ask(3 * min, { sameAsAi: true }), { ai: false, skip: 'unchanged' }],
    [ask(3 * min, { sameAsAi: false }), { ai: true, why: 'due' }],
    [ask(min, { diffAi: 0 }, { confirm: true }), { ai: false, skip: 'unchanged' }],
    [ask(15 * min, { sameAsAi: true }), { ai: true, why: 'due' }],
    [ask(5 * min, { flag: true }, { aiTimes: Array(30).fill(now - min) }), { ai: false, skip: 'hour' }],
    [core.plan(null, now, { printing: false }), { ai: false, skip: 'idle' }],
    [core.plan(null, now, { printing: true }), { ai: true, why: 'due' }],
  ])('case %#', (plan, expected) => {
    expect(plan).toEqual(expected);
  });

  test('checks from more than an hour ago are forgotten', () => {
    const st = core.noteAi({ aiTimes: [now - 61 * min, now - min] }, now);
    expect(st).toEqual({ lastAi: now, aiTimes: [now - min, now] });
  });
});

describe('money', () => {
  test('what a printer-hour costs', () => {
    const hour = core.perHour('anthropic', { in: 2, out: 10 });
    expect([hour.low, hour.typ, hour.high].map(core.money)).toEqual(['2.8¢', '5.6¢', '8.5¢']);
    // An office without a price still has a limit that works.
    expect(core.ratesFor('anthropic', { in: 0 }).in).toBeGreaterThan(0);
    expect(core.perCheck('anthropic', { in: 1, out: 0 }, { n: 4, inTok: 4000, outTok: 0 })).toBe(0.001);
  });

  test.each([
    [0, 'nothing'],
    [0.0005, 'less than 0.1¢'],
    [0.00282, '0.3¢'],
    [0.00999, '1.0¢'],
    [0.05, '5¢'],
    [0.099, '9.9¢'],
    [0.0999, '10¢'],
    [0.5, '$0.50'],
  ])('%d reads %s', (usd, words) => {
    expect(core.money(usd)).toBe(words);
  });

  test.each([
    [{ cap: 0, officeLeft: 0 }, 'cap', "Print watch's monthly limit is $0."],
    [{ cap: 12, spent: 11.99, held: 0.01 }, 'cap', 'limit of $12.00'],
    [{ cap: 12, officeLeft: 0.01, held: 0.01 }, 'office', 'app-wide'],
    [{ cap: 12, dayChecks: 400, perDay: 400 }, 'day', "Today's 400 AI checks"],
  ])('%j stops the checks', (state, why, words) => {
    expect(core.capStop(state)).toMatchObject({ why, say: expect.stringContaining(words) });
  });

  test('otherwise a check may run', () => {
    expect(
      core.capStop({ cap: 12, spent: 3, officeLeft: 5, dayChecks: 10, perDay: 400, est: 0.003 }),
    ).toBeNull();
  });
});
