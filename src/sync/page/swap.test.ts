import { beforeEach, expect, test } from 'vitest';
import { fakeBack } from '../../office/page/testing/fake_back.js';

const did: string[] = [];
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
    prepare: async () => did.push('prepare') > 0 && office.prepares,
    release: () => did.push('release'),
    reload: () => did.push('reload'),
  },
});
const back = fakeBack({
  'sync.officeReady': (_id: number, ready: boolean) => {
    did.push(`ready ${ready}`);
    return ready ? result : 'busy';
  },
});
const { letIn } = await import('./swap.js');

async function ask(): Promise<string[]> {
  did.length = 0;
  back.emit('sync.onOffice', { id: 1 });
  for (let i = 0; i < 10; i++) await Promise.resolve();
  return [...did];
}

const type = (id: string) =>
  document.getElementById(id)!.dispatchEvent(new Event('input', { bubbles: true }));

beforeEach(async () => {
  Object.assign(office, { busy: false, dirty: false, prepares: true });
  [result, visible] = ['applied', false];
  await ask();
});

test('the office goes only when nothing on screen would be lost', async () => {
  expect(await ask()).toEqual(['prepare', 'ready true', 'reload']);
  office.busy = true;
  expect(await ask()).toEqual(['ready false']);
  office.busy = false;
  office.dirty = true;
  expect(await ask()).toEqual(['prepare', 'ready false', 'release']);
  office.dirty = false;
  result = 'stale';
  expect(await ask()).toEqual(['prepare', 'ready true', 'release']);
  office.prepares = false;
  expect(await ask()).toEqual(['prepare', 'ready false']);
});

test('open Settings stay, unless the owner asks for the changes; what was typed there needs a clear yes', async () => {
  visible = true;
  expect(await ask()).toEqual(['ready false']);
  type('code');
  expect((await letIn('unless typing', ask)).at(-1)).toBe('reload');
  type('key');
  expect(await letIn('unless typing', ask)).toEqual(['ready false']);
  expect((await letIn('yes', ask)).at(-1)).toBe('reload');
});
