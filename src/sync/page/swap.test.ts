import { beforeEach, expect, test } from 'vitest';
import { fakeBack } from '../../office/page/testing/fake_back.js';

const calls: string[] = [];
const office = { busy: false, dirty: false, prepares: true };
let result = 'applied';
let visible = false;

document.body.innerHTML =
  '<div id="settings"><input id="key" /><div id="syncSet"><input id="code" /></div></div>';
document.getElementById('settings')!.checkVisibility = () => visible;
Object.assign(globalThis, {
  PLM_SYNC: {
    busy: () => office.busy,
    dirty: () => office.dirty,
    prepare: async () => calls.push('prepare') > 0 && office.prepares,
    release: () => calls.push('release'),
    reload: () => calls.push('reload'),
  },
});
const back = fakeBack({
  'sync.officeReady': (_id: number, ready: boolean) => {
    calls.push(`ready ${ready}`);
    return ready ? result : 'busy';
  },
});
const { allowLoading } = await import('./swap.js');

async function askToReplace(): Promise<string[]> {
  calls.length = 0;
  back.emit('sync.onOffice', { id: 1 });
  for (let i = 0; i < 10; i++) await Promise.resolve();
  return [...calls];
}

const type = (id: string) =>
  document.getElementById(id)!.dispatchEvent(new Event('input', { bubbles: true }));

beforeEach(async () => {
  Object.assign(office, { busy: false, dirty: false, prepares: true });
  [result, visible] = ['applied', false];
  await askToReplace();
});

test('the office is replaced only when nothing on screen would be lost', async () => {
  expect(await askToReplace()).toEqual(['prepare', 'ready true', 'reload']);
  office.busy = true;
  expect(await askToReplace()).toEqual(['ready false']);
  office.busy = false;
  office.dirty = true;
  expect(await askToReplace()).toEqual(['prepare', 'ready false', 'release']);
  office.dirty = false;
  result = 'stale';
  expect(await askToReplace()).toEqual(['prepare', 'ready true', 'release']);
  office.prepares = false;
  expect(await askToReplace()).toEqual(['prepare', 'ready false']);
});

test('with Settings open, the office is replaced only if the owner asks for it, and not over typed text unless they insist', async () => {
  visible = true;
  expect(await askToReplace()).toEqual(['ready false']);
  type('code');
  expect((await allowLoading('unless typing', askToReplace)).at(-1)).toBe('reload');
  type('key');
  expect(await allowLoading('unless typing', askToReplace)).toEqual(['ready false']);
  expect((await allowLoading('yes', askToReplace)).at(-1)).toBe('reload');
});
