import { expect, onTestFinished, test, vi } from 'vitest';
import { answerRelay } from '../../../e2e/services/relay.js';
import type { Asked, Reply } from '../../../e2e/services/services.js';
import { computer, startRelay } from '../fixtures/computer.js';
import { PHONE } from '../core/channels.js';
import { openRelay, type RelayError } from './relay.js';

const ask = (text: string) => ({ agent: '02', task: text });

test('both screens show the same digits, and only Yes connects the phone', async () => {
  const { relay } = await startRelay();
  const pc = computer(relay);
  const phone = await pc.scan();
  await expect.poll(pc.list).toMatchObject([{ held: true, pending: true, code: phone.code }]);
  await phone.say('task', ask('too early'));
  expect(await pc.call(PHONE.send, null, { t: 'new' })).toBe(true);
  expect(pc.asked()).toEqual([]);

  expect(await pc.call(PHONE.confirm, phone.room)).toEqual({ ok: true });
  expect(await pc.call(PHONE.confirm, phone.room)).toEqual({ ok: true });
  expect(await pc.list()).toMatchObject([{ held: false, pending: false }]);
  await pc.call(PHONE.send, phone.room, { t: 'ack', note: 'Grüße' }, { notice: { title: 'Done', body: '' } });
  expect(await phone.next('ack')).toMatchObject({ note: 'Grüße' });
  expect(phone.notices).toMatchObject([{ title: 'Done' }]);

  expect(await pc.call(PHONE.unpair, phone.room)).toEqual({ ok: true });
  expect(await pc.list()).toEqual([]);
  await expect(phone.say('hello')).rejects.toThrow('410');
});

test('a task that arrives while the owner’s Yes is still being sent isn’t lost', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phone = await pc.scan();
  await expect.poll(pc.list).toMatchObject([{ held: true }]);
  services.always('maker', (asked: Asked) => {
    if (asked.body.op !== 'confirm') return undefined;
    answerRelay(asked);
    return { lost: 'before' };
  });
  await pc.call(PHONE.confirm, phone.room);
  services.always('maker', null);
  await phone.say('task', ask('first'));
  await pc.call(PHONE.ready);
  await new Promise((done) => setTimeout(done, 1000));
  await pc.call(PHONE.confirm, phone.room);
  await expect.poll(pc.asked, { timeout: 10_000 }).toMatchObject([{ task: 'first' }]);
});

test('tasks sent while Pelmora was closed arrive once each, in order, when the office is ready', async () => {
  const { relay } = await startRelay();
  const friday = computer(relay);
  const phone = await friday.pair();
  friday.quit();
  const tasks = Array.from({ length: 10 }, (_, i) => `task ${i}`);
  for (const task of tasks) await phone.say('task', ask(task));

  const monday = computer(relay, friday.dir);
  await new Promise((done) => setTimeout(done, 300));
  expect(monday.asked()).toEqual([]);
  await monday.call(PHONE.ready);
  await expect.poll(() => monday.asked().map(({ task }) => task)).toEqual(tasks);
  monday.quit();

  // The relay may not know yet that the last tasks were taken, and deliver them again.
  const tuesday = computer(relay, friday.dir);
  await tuesday.call(PHONE.ready);
  await phone.say('hello');
  await expect.poll(tuesday.asked).toMatchObject([{ t: 'hello' }]);
});

test('everything arrives exactly once, even if every third answer of the relay is lost', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phone = await pc.pair();
  let n = 0;
  // The relay carries out the request before its answer is lost, so it gets the computer's retry as a repeat.
  services.always('maker', (asked: Asked) => {
    if (asked.body.side !== 'pc' || n++ % 3) return undefined;
    answerRelay(asked);
    return { lost: 'before' };
  });
  const words = Array.from({ length: 20 }, (_, i) => `${i}`);
  for (const task of words) {
    await phone.say('task', ask(task));
    await pc.call(PHONE.send, null, { t: 'ack', note: task });
  }
  const looking = setInterval(() => void pc.call(PHONE.ready), 400);
  await expect.poll(() => pc.asked().map(({ task }) => task)).toEqual(words);
  for (const note of words) expect(await phone.next('ack')).toMatchObject({ note });
  clearInterval(looking);
  await expect(phone.next('ack', 500)).rejects.toThrow('no such message');
  expect(pc.asked()).toHaveLength(20);
});

test('snapshots of the office that can’t be sent don’t push a result out of the queue', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phone = await pc.pair();
  await phone.open();
  await pc.call(PHONE.ready);
  await expect.poll(pc.list).toMatchObject([{ active: true }]);
  services.always('maker', ({ body }: Asked) =>
    body.op === 'send' && body.side === 'pc' ? { status: 503 } : undefined,
  );
  await pc.call(PHONE.send, null, { t: 'new' });
  for (let i = 0; i < 100; i++) await pc.call(PHONE.send, null, { t: 'state', i }, { ifActive: true });
  services.always('maker', null);
  await phone.next('new');
});

test('a hostile relay can neither repeat, forge nor move a task', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const [phone, other] = [await pc.pair(), await pc.pair()];
  const old = await phone.seal({ t: 'task', i: 'old', at: Date.now() - 9 * 86_400_000 });
  const ahead = await phone.seal({ t: 'task', i: 'ahead', at: Date.now() + 25 * 3_600_000 });
  const once = await phone.seal({ t: 'task', i: 'once', at: Date.now() });
  const back = await phone.seal({ t: 'task', i: 'back', at: Date.now() }, 'pc>phone');
  const forged = [old, ahead, back, await other.seal({ t: 'task', i: 'other', at: Date.now() }), 'x', ''];
  let polls = 0;
  services.always('maker', (asked: Asked) => {
    if (asked.body.op !== 'poll' || asked.body.room !== phone.room) return undefined;
    polls++;
    const msgs = [...forged, once, once].map((c, i) => ({ k: `${polls} ${i}`, c }));
    return { body: { msgs: [...msgs, null, 7], more: true, peerSeen: 'never', claim: { phonePub: 'x' } } };
  });
  await pc.call(PHONE.ready);
  await expect.poll(() => polls).toBeGreaterThan(3);
  expect(pc.asked().map(({ i }) => i)).toEqual(['once']);
  // Both messages may be genuine ones with a wrong date, so they get an answer.
  for (const re of ['old', 'ahead'])
    expect(await phone.next((message) => message.re === re)).toMatchObject({
      ok: false,
      error: expect.stringContaining('date'),
    });
  await expect(phone.next('ack', 500)).rejects.toThrow('no such message');

  // An answer that is far too long, and a web page in place of the relay's answer.
  const nonsense = ['x'.repeat(20_000_000), '<html>Sign in</html>'];
  for (const body of nonsense) {
    services.always('maker', { body });
    await pc.call(PHONE.ready);
    await expect.poll(pc.list).toHaveLength(2);
  }
});

test.each([-1, 1])(
  'the office learns when a request was really made, even if the phone’s clock is %i hours off',
  async (hours) => {
    const { relay } = await startRelay();
    const pc = computer(relay);
    const phone = await pc.pair();
    await pc.call(PHONE.ready);
    const at = (ago = 0) => Date.now() + hours * 3_600_000 - ago;
    // The phone asks for the office now, and for a result half an hour ago, when it had no reception.
    for (const [i, [t, ago]] of (
      [
        ['hello', 0],
        ['get', 1_800_000],
      ] as const
    ).entries()) {
      await phone.say(t, { at: at(ago) });
      await expect.poll(pc.asked).toHaveLength(i + 1);
    }
    await phone.say('approve', { uid: 'one', at: at(60_000) });
    await expect.poll(pc.asked).toHaveLength(3);
    const ago = Date.now() - Number(pc.asked()[2]!.at);
    expect(ago).toBeGreaterThan(55_000);
    expect(ago).toBeLessThan(75_000);
  },
);

test('no task is done twice after the computer’s date was wrong for a while', async () => {
  const DAY = 86_400_000;
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { relay } = await startRelay();
  const pc = computer(relay);
  const phone = await pc.pair();
  await pc.call(PHONE.ready);
  const now = Date.now();
  const first = { ...ask('one'), i: 'one', at: now - DAY };
  await phone.say('task', first);
  await expect.poll(pc.asked).toHaveLength(1);
  vi.setSystemTime(now + 7.5 * DAY);
  await phone.say('task', { ...ask('two'), at: now });
  await expect.poll(pc.asked).toHaveLength(2);
  pc.quit();
  vi.setSystemTime(now);
  const later = computer(relay, pc.dir);
  await later.call(PHONE.ready);
  await phone.say('task', first);
  await phone.say('hello', { at: now });
  await expect.poll(later.asked).toMatchObject([{ t: 'hello' }]);
});

test('on a full disk, a phone still sees the office, and its task waits until there is space', async () => {
  const { relay } = await startRelay();
  const pc = computer(relay);
  const phone = await pc.pair();
  const kinds = () => pc.asked().map(({ t }) => t);
  pc.trouble.write = true;
  for (const t of ['hello', 'get', 'task', 'get']) await phone.say(t, ask('one'));
  await pc.call(PHONE.ready);
  await expect.poll(kinds).toEqual(['hello', 'get', 'get']);
  await new Promise((done) => setTimeout(done, 1000));
  pc.quit();
  const later = computer(relay, pc.dir);
  await later.call(PHONE.ready);
  await expect.poll(() => later.asked().filter(({ t }) => t === 'task')).toHaveLength(1);
  expect(kinds()).not.toContain('task');
});

test('a phone is removed at once even if the relay can’t be reached, which closes its room later', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phone = await pc.pair();
  services.always('maker', { body: '<html>Sign in</html>' });
  expect(await pc.call(PHONE.unpair, phone.room)).toEqual({ ok: true });
  expect(await pc.list()).toEqual([]);
  expect(JSON.stringify(pc.vault.read().phones)).toBe('[]');
  await expect.poll(() => services.requests.at(-1)!.body.op).toBe('unpair');
  services.always('maker', null);
  await phone.say('hello');
  pc.quit();

  computer(services.relay, pc.dir);
  await expect.poll(() => phone.say('hello').catch(String)).toContain('410');
});

test('a phone that repeats a request gets the same answer again, even after a restart', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phone = await pc.pair();
  await pc.call(PHONE.ready);
  const [answered, open] = [await phone.say('task', ask('one')), await phone.say('task', ask('two'))];
  await expect.poll(pc.asked).toHaveLength(2);
  services.always('maker', ({ body }: Asked) =>
    body.op === 'send' && body.side === 'pc' ? { status: 503 } : undefined,
  );
  await pc.call(PHONE.send, phone.room, { t: 'ack', ok: true, note: 'Maya is on it.', re: answered });
  await new Promise((done) => setTimeout(done, 400));
  pc.quit();
  services.always('maker', null);

  // The answer that couldn't be sent before the restart is sent now.
  const later = computer(services.relay, pc.dir);
  expect(await phone.next('ack')).toMatchObject({ re: answered, note: 'Maya is on it.' });
  await later.call(PHONE.ready);
  phone.forget();
  await phone.say('task', { ...ask('one'), i: answered });
  expect(await phone.next('ack')).toMatchObject({ re: answered, note: 'Maya is on it.' });
  await phone.say('task', { ...ask('two'), i: open });
  expect(await phone.next('ack')).toMatchObject({
    re: open,
    ok: false,
    error: expect.stringContaining('closed'),
  });
  expect(later.asked()).toEqual([]);

  // A repeated `hello` gets the current state of the office, not a saved answer.
  const hello = await phone.say('hello');
  await expect.poll(later.asked).toHaveLength(1);
  await phone.say('hello', { i: hello });
  await expect.poll(later.asked).toMatchObject([{ t: 'hello' }, { t: 'hello' }]);
});

test('a phone that hasn’t seen the QR code can’t be paired', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  services.always('maker', (asked: Asked) => {
    if (asked.body.op !== 'poll') return undefined;
    return { body: { msgs: [], claim: { phonePub: 'B'.repeat(87), mac: 'A'.repeat(43), at: 1 } } };
  });
  await pc.call(PHONE.pair);
  await pc.call(PHONE.ready);
  await expect.poll(pc.list).toEqual([]);
  // The computer forgets the phone first, then tells the relay.
  await expect.poll(() => services.requests.at(-1)!.body.op).toBe('unpair');
});

const OFFLINE = "Couldn't reach the Pelmora relay. Check your internet connection.";

test.each<[what: string, reply: Reply, error: Partial<RelayError>]>([
  ['a broken relay', { status: 500, body: '<html>' }, { message: 'Relay error 500', gone: false }],
  ['a refusal', { status: 403, body: { error: 'No.' } }, { message: 'No.', status: 403, gone: false }],
  ['a lost room', { status: 403, body: { gone: true } }, { status: 403, gone: true }],
  ['"gone" with an unrelated status', { status: 500, body: { gone: true } }, { status: 500, gone: false }],
  ['no answer', { silent: true }, { message: OFFLINE, offline: true }],
  ['half an answer', { body: { msgs: [] }, lost: 'half way' }, { message: OFFLINE, offline: true }],
  ['a hotel’s sign-in page', { body: '<html>' }, { message: OFFLINE, offline: true }],
])('the error says what went wrong: %s', async (_what, reply, error) => {
  const { next, env } = await startRelay();
  next('maker', reply);
  const { message, status, gone, offline } = await openRelay(env.PLM_API!)(
    { op: 'poll' },
    'silent' in reply ? { timeout: 500 } : {},
  ).then(
    () => expect.unreachable(),
    (failure: RelayError) => failure,
  );
  expect({ message, status, gone, offline }).toMatchObject(error);
});

test('a phone is forgotten only if the relay says that its room is gone', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  await pc.pair();
  for (const [reply, left] of [
    [{ status: 410, body: {} }, 1],
    [{ status: 410, body: { gone: true } }, 0],
  ] as const) {
    const before = services.requests.length;
    services.always('maker', reply);
    await pc.call(PHONE.ready);
    await expect.poll(() => services.requests.length).toBeGreaterThan(before);
    await expect.poll(pc.list).toHaveLength(left);
  }
});

test('no phone is lost while the vault can’t be read or written', async () => {
  const services = await startRelay();
  const pc = computer(services.relay);
  const phone = await pc.pair();
  const before = services.requests.length;
  // Without the polls, which may happen at any time.
  const ops = () =>
    services.requests.slice(before).flatMap(({ body }) => (body.op === 'poll' ? [] : [body.op]));

  pc.trouble.read = true;
  expect(await pc.call(PHONE.pair)).toMatchObject({
    ok: false,
    error: expect.stringContaining('Wait a moment'),
  });
  expect(await pc.list()).toMatchObject([{ room: phone.room }]);
  expect(ops()).not.toContain('prune');
  await pc.call(
    PHONE.send,
    null,
    { t: 'new' },
    { notice: { title: 'Your print may have failed', body: '' } },
  );
  pc.trouble.read = false;
  await pc.call(PHONE.ready);
  await phone.next('new');
  expect(phone.notices).toMatchObject([{ title: 'Your print may have failed' }]);

  pc.trouble.write = true;
  expect(await pc.call(PHONE.pair)).toMatchObject({
    ok: false,
    error: 'Your disk is full. Free up some space, then try again.',
  });
  expect(ops().at(-1)).toBe('cancel');
  pc.trouble.write = false;

  const second = await pc.scan();
  await expect.poll(pc.list).toMatchObject([{ name: 'Phone' }, { name: 'Phone 2', held: true }]);
  pc.trouble.write = true;
  expect(await pc.call(PHONE.confirm, second.room)).toMatchObject({ ok: false });
  await expect(second.say('hello')).rejects.toThrow('410');
  await phone.say('hello');
});

test('pairing on a second computer leaves the first one’s phones alone', async () => {
  const { relay } = await startRelay();
  const [desk, laptop] = [computer(relay), computer(relay)];
  const phone = await desk.pair();
  await laptop.pair();
  await phone.say('task', ask('still here'));
  await desk.call(PHONE.ready);
  await expect.poll(desk.asked).toMatchObject([{ task: 'still here' }]);
});

test('at most three phones can be paired, with one code at a time', async () => {
  const { relay } = await startRelay();
  const pc = computer(relay);
  await pc.call(PHONE.pair);
  for (let i = 0; i < 3; i++) await pc.pair();
  expect(await pc.list()).toHaveLength(3);
  expect(await pc.call(PHONE.pair)).toEqual({
    ok: false,
    error: 'You can pair up to 3 phones. Remove one first.',
  });
});

test('features that send messages to phones still work if the phone link can’t be loaded', async () => {
  vi.resetModules();
  vi.doMock('./phone.js', () => {
    throw new Error('broken');
  });
  const { phones, phoneLink } = await import('./api.js');
  expect(phones()).toBeNull();
  await expect(phoneLink()).rejects.toThrow();
});
