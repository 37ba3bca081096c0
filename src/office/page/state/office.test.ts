import { expect, test, vi } from 'vitest';
import { fakeBack } from '../testing/fake_back.js';

const OLD = 'pelmora.state.v1';

async function open(file: unknown, written = true, damaged: string[] = []) {
  vi.resetModules();
  localStorage.setItem(OLD, JSON.stringify({ inbox: [{ uid: 'old' }] }));
  const back = fakeBack({
    'state.damaged': () => damaged,
    'state.load': () => file,
    'state.save': () => ({ ok: written }),
  });
  const { provide } = await import('../actions.js');
  const notes: string[] = [];
  provide({ note: (text) => void notes.push(text), unsaved: () => {} });
  const { S, tellLoaded } = await import('./office.js');
  await tellLoaded();
  return { uids: S.inbox.map((item) => item.uid), notes, back };
}

test.each([
  ['file', ['new'], /^$/],
  ['backup', ['new'], /^Your last save couldn't be read/],
  // A dialog has already told the owner about this one.
  ['damaged', [], /^$/],
])('an office from "%s"', async (from, uids, said) => {
  const data = from === 'damaged' ? null : { inbox: [{ uid: 'new' }] };
  const opened = await open({ data, from });
  expect(opened.uids).toEqual(uids);
  expect(opened.notes.join()).toMatch(said);
  expect(localStorage.getItem(OLD)).not.toBeNull();
});

test('an office from an early version is deleted from localStorage only after it is in the state file', async () => {
  expect((await open(null, false)).uids).toEqual(['old']);
  expect(localStorage.getItem(OLD)).not.toBeNull();
  const { back } = await open(null);
  expect(back.asked<[string[]]>('state.save')[0]![0].join('')).toContain('"old"');
  expect(localStorage.getItem(OLD)).toBeNull();
});

test('all other damaged files are reported in one message', async () => {
  const { notes } = await open({ data: {}, from: 'file' }, true, ['saved printers', 'Print watch settings']);
  expect(notes).toEqual([
    expect.stringMatching(/^Your saved printers and Print watch settings couldn't be read\./),
  ]);
});
