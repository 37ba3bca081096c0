import { beforeEach, expect, test, vi } from 'vitest';
import type { OfficeApi } from '../../office/core/context.js';
import { defaults } from '../../office/core/defaults.js';
import { READ_FIRST } from '../../office/core/for_you.js';
import type { InboxItem } from '../../office/core/state.js';
import { neighbours, startFeatures } from '../../office/page/api.js';
import { fakeBack } from '../../office/page/testing/fake_back.js';
import type { PhoneListEntry } from '../core/channels.js';
import type { FromPhone, PhoneItem, ToPhone } from '../core/messages.js';

const CODE = { ok: true, room: 'new', url: '', qr: 'data:,', minutes: 10 };
const entry = (more: Partial<PhoneListEntry> = {}): PhoneListEntry => ({
  room: 'new',
  name: 'Phone',
  created: 1,
  claimed: 0,
  pending: true,
  held: false,
  code: '',
  peerSeen: 0,
  active: false,
  ...more,
});
const LIVE = entry({ room: 'old', name: 'Pixel 9', pending: false, code: '4831', active: true });
const HELD = entry({ held: true, code: '0042' });

document.body.innerHTML = '<main id="app"></main><fieldset id="phoneSet"></fieldset><ul id="inbox"></ul>';
let phones: PhoneListEntry[] = [];
const back = fakeBack({ 'phone.list': () => phones, 'phone.pair': () => CODE });
const redraws: (() => void)[] = [];
const office = {
  S: defaults(0),
  IDS: ['01', '02'],
  A: Object.fromEntries(['01', '02'].map((id) => [id, { state: 'idle', job: null, queue: [] }])),
  KS: { anthropic: true, openai: false } as Record<string, boolean>,
  provOf: (id: string) => (id === '02' ? 'openai' : 'anthropic'),
  refreshKeys: async () => ({}),
  rollMonth() {},
  save() {},
  changed: () => redraws.forEach((redraw) => redraw()),
  note: vi.fn(),
  assign: vi.fn<() => string>(() => 'started'),
  sendBack: vi.fn<() => Promise<object>>(async () => ({ ok: true, queued: true, by: 'Ann' })),
  whyNotWork: vi.fn(() => ''),
  atWork: vi.fn(() => () => {}),
};
await import('./phone.js');
startFeatures(office as unknown as OfficeApi);
await import('./pairing_box.js');

const $ = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;
const status = (...now: PhoneListEntry[]) => {
  phones = now;
  back.emit('phone.onStatus', now);
};
const settled = () => vi.advanceTimersByTimeAsync(0);

vi.useFakeTimers();
beforeEach(() => {
  status();
  office.note.mockClear();
  office.assign.mockClear();
});

async function openPairing(): Promise<void> {
  phones = [entry()];
  $('#pairPhone').click();
  await expect.poll(() => $('#pairBox').hidden).toBe(false);
}
const canceled = () => back.asked('phone.cancel').length;

test('the pairing window follows the phone, and closing it cancels only an unfinished pairing', async () => {
  await openPairing();
  expect($('#pairMsg').textContent).toBe('Waiting for your phone…');
  status(HELD);
  expect($('#pairCode').textContent).toBe('0042');
  expect($('#pairCheck').hidden).toBe(false);
  back.answers['phone.confirm'] = () => ({ ok: false, error: 'Not now.' });
  $('#pairYes').click();
  await settled();
  expect($('#pairMsg').textContent).toBe('Not now.');
  expect($<HTMLButtonElement>('#pairYes').disabled).toBe(false);
  back.answers['phone.confirm'] = () => ({ ok: true });
  $('#pairYes').click();
  await settled();
  expect($('#pairMsg').textContent).toBe(
    'Your phone is connected. Open Pelmora on your phone to give tasks and see results.',
  );
  expect($('#pairClose').textContent).toBe('Done');
  $('#pairClose').click();
  await settled();
  expect(canceled()).toBe(0);

  await openPairing();
  status();
  expect($('#pairMsg').textContent).toContain("isn't active anymore");
  $('#pairClose').click();
  await settled();
  expect(canceled()).toBe(0);

  await openPairing();
  $('#pairClose').click();
  await settled();
  expect(canceled()).toBe(1);

  await openPairing();
  status(HELD);
  $('#pairNo').click();
  await settled();
  expect(canceled()).toBe(2);
  expect($('#pairMsg').textContent).toContain('Nothing was connected');
  $('#pairClose').click();
});

test('a send shows its progress beside its button, and only one runs at a time', async () => {
  const phone = neighbours.phone!;
  const row = (uid: string) => `<li>${phone.buttonHtml('tophone', '', uid)}${phone.messageHtml(uid)}</li>`;
  const list = $('#inbox');
  redraws.push(() => (list.innerHTML = ['a', 'b'].map(row).join('')));
  office.changed();
  expect(list.textContent).toBe('');
  status(LIVE);
  const [a, b] = [0, 1].map((i) => () => list.children[i]!.textContent);
  expect(a!()).toBe('Send to phone');

  let end: (answer: object) => void = () => {};
  back.answers['z48:phone:send_file'] = () => new Promise((done) => (end = done));
  const send = (uid: string) =>
    phone.send(list.querySelector(`[data-phone^="${uid} "]`)!, 'send_file', { path: 'x.png', uid });
  const first = send('a');
  back.emit('z48:phone:progress', { text: '', pct: 62, stage: 'sending' });
  office.changed();
  expect(a!()).toBe('Sending… 62%StopSending…');
  await send('b');
  expect(b!()).toContain('Something is already being sent');
  list.querySelector<HTMLElement>('[data-phone-stop]')!.click();
  expect(a!()).toContain('Stopping…');
  expect(back.asked('z48:phone:stop')).toHaveLength(1);

  end({
    ok: true,
    phones: ['Pixel 9'],
    files: ['f1'],
    failed: [{ room: '', name: "Sam's iPhone", error: '' }],
  });
  await first;
  expect(a!()).toBe(
    "Sent to phoneSent to 1 of your 2 phones (Pixel 9). It didn't reach Sam's iPhone: try again later.",
  );
  expect(b!()).toBe('Send to phone');
  back.emit('z48:phone:file', { f: 'f1', state: 'on-phone', name: 'x.png', error: '' });
  expect(a!()).toContain("It's on your phone now.");
  back.emit('z48:phone:file', { f: 'f0', state: 'on-phone', name: 'Frog.glb', error: '' });
  expect(office.note).toHaveBeenCalledWith('"Frog" is on your phone now.');

  const fromDialog = (uid: string) => {
    document.querySelector('#photos')?.remove();
    const photo = phone.buttonHtml('photophone', '', uid, 0);
    document.body.insertAdjacentHTML(
      'beforeend',
      `<div class="modal" id="photos">${photo}<p class="message">`,
    );
    return phone.send($('#photos button'), 'send_file', { path: 'x.png', uid });
  };
  const closed = fromDialog('b');
  await settled();
  await fromDialog('a');
  const dialogMessage = $('#photos .message');
  expect(dialogMessage.textContent).toContain('already being sent');
  end({ ok: false, error: 'Too big.' });
  await closed;
  expect(dialogMessage.textContent).toBe('');
  expect(b!()).toContain('Too big.');
});

test('a phone’s requests follow the same rules as the office itself', async () => {
  const item = { uid: 'one', id: '01', task: 'Quote', files: [], text: 'x'.repeat(500), at: 1 } as InboxItem;
  office.S.inbox = [item];
  office.S.team['02']!.name = 'Painter';
  const answerTo = async (msg: Record<string, unknown>) => {
    back.emit('phone.onMessage', { room: 'old', msg: { i: 'q', ...msg } as unknown as FromPhone });
    await settled();
    return back.asked<[room: string, message: ToPhone]>('phone.send').at(-1)![1];
  };
  const no = (error: string) => ({ t: 'ack', ok: false, error, re: 'q' });

  expect(await answerTo({ t: 'task', agent: '01', task: '  ' })).toEqual(
    no('Pick an agent and type a task.'),
  );
  expect(await answerTo({ t: 'task', agent: '07', task: 'x' })).toEqual(no('Pick an agent and type a task.'));
  expect(await answerTo({ t: 'task', agent: '02', task: 'x' })).toEqual(
    no('Add your ChatGPT key in Settings on your PC first.'),
  );
  office.whyNotWork.mockReturnValueOnce('Monthly limit reached.');
  expect(await answerTo({ t: 'task', agent: '01', task: 'x' })).toEqual(no('Monthly limit reached.'));
  expect(await answerTo({ t: 'redo', uid: 'one' })).toEqual(no('Say what should change.'));
  expect(await answerTo({ t: 'want', uid: 'one' })).toEqual(no('That model was removed on your PC.'));
  expect(office.assign).not.toHaveBeenCalled();
  expect(office.sendBack).not.toHaveBeenCalled();

  expect(await answerTo({ t: 'redo', uid: 'one', feedback: 'Shorter' })).toMatchObject({ ok: true });
  expect(office.sendBack).toHaveBeenCalledWith(item, 'Shorter', false, {
    asked: expect.any(Number) as unknown,
  });
  item.text = 'Dear Jo\n\nFor you:\n- Check the date';
  expect(await answerTo({ t: 'get', uid: 'one' })).toMatchObject({
    item: { text: item.text.replace('- ', `${READ_FIRST}\n\n- `), work: 7 },
  });
  office.sendBack.mockResolvedValueOnce({ ok: false, error: 'No.' });
  expect(await answerTo({ t: 'redo', uid: 'one', feedback: 'x' })).toEqual(no('No.'));
  // The phone showed an earlier answer, not the latest.
  Object.assign(item, { at: 2000, turns: [{ ask: 'Shorter', answer: 'Short', at: 2000, cost: 0 }] });
  expect(await answerTo({ t: 'approve', uid: 'one', at: 1000 })).toMatchObject({ ok: false });
  expect(await answerTo({ t: 'approve', uid: 'one', at: 3000 })).toMatchObject({ ok: true });
  item.error = true;
  expect(await answerTo({ t: 'approve', uid: 'one' })).toMatchObject({ ok: false });
  expect(await answerTo({ t: 'get', uid: 'two' })).toEqual({
    t: 'error',
    error: 'That item was removed on your PC.',
    re: 'q',
  });
  const alert = { uid: 'watch-00000001', kind: 'watch' } as PhoneItem;
  neighbours.watch = { told: (uid) => (uid === alert.uid ? alert : undefined) };
  expect(await answerTo({ t: 'get', uid: alert.uid })).toEqual({ t: 'item', item: alert, re: 'q' });
  // An alert from before Pelmora's last start.
  expect(await answerTo({ t: 'get', uid: 'watch-00000002' })).toMatchObject({
    error: 'That was an alert. Open Print watch on your PC to see more.',
  });
  expect(await answerTo({ t: 'want', uid: 'one' })).toEqual(no('That model was removed on your PC.'));
});

test('open phones get one snapshot for several changes, and none if nothing changed', async () => {
  const thumb = 'data:image/jpeg;base64,AAAA';
  office.S.inbox = Array.from({ length: 50 }, (_, i) => {
    const item = { uid: `${i}`, id: '01', task: 'Frog', files: [], text: 'x'.repeat(500), at: i };
    return { ...item, kind: 'img', thumb } as InboxItem;
  });
  const sent = () =>
    back
      .asked<[string | null, ToPhone]>('phone.send')
      .flatMap(([, message]) => (message.t === 'state' ? [message] : []));
  const before = sent().length;
  neighbours.phone!.stateSoon!();
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent()).toHaveLength(before);

  status(LIVE);
  await vi.advanceTimersByTimeAsync(500);
  neighbours.phone!.stateSoon!();
  await vi.advanceTimersByTimeAsync(899);
  expect(sent()).toHaveLength(before);
  await vi.advanceTimersByTimeAsync(1);
  neighbours.phone!.stateSoon!();
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent()).toHaveLength(before + 1);
  const { inbox } = sent().at(-1)!;
  expect(inbox).toHaveLength(40);
  expect(inbox.filter((item) => item.thumb)).toHaveLength(8);
  expect(inbox[0]).toMatchObject({ text: 'x'.repeat(360), full: false });
});
