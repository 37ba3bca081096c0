import {
  copyFileSync,
  cpSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import { answerSync, syncBackup } from '../../../e2e/services/sync.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { Fields } from '../../base/core/result.js';
import { openComputer, pair, type Computer } from '../fixtures/open_computer.js';
import { monthKey } from '../../base/core/dates.js';
import { teamFrom } from '../../office/core/defaults.js';
import { applyStaged, check, stage } from '../../ms_store/back/api.js';
import { item } from '../core/records.js';
import { elsewhere, reopened, whyMissing } from './api.js';
import { openRoom } from './room.js';
import { digest, secretsOf } from './secrets.js';
import { openService } from './service.js';

let services: Services;
beforeAll(async () => {
  services = await startServices();
});
afterAll(() => services.close());

const newComputer = (name: string, office?: Fields, shop?: Fields) =>
  openComputer(services, name, office, shop);

const result = (uid: string, at = 1, more: Fields = {}) => ({
  uid,
  id: '02',
  task: uid,
  text: `The ${uid}.`,
  at,
  ...more,
});

test('a second computer gets the whole office, and the server can read nothing of it', async () => {
  const agent = { name: 'Quentin Quotewriter', budget: 3, provider: 'grok' };
  const settings = { setupDone: true, budget: 10 };
  const a = newComputer('aaaa', { settings, team: { '02': agent }, usage: { cost: 3 } });
  const model = join(a.docs, 'Models', 'lamp', 'model.stl');
  a.write('Models/lamp/model.stl', 'solid lamp '.repeat(1_000_000));
  a.write('Models/draft/.plm-draft', '');
  a.write('Models/draft/model.stl', 'unsaved');
  a.write('Models/saved/.plm-draft', '');
  a.write('Models/saved/model_v2.blend', 'saved');
  a.edit(
    'state.json',
    (office) =>
      (office.inbox = [
        result('lamp', 5, { model: { stl: model } }),
        result('quote', 1, { parts: ['a word'] }),
      ]),
  );
  const b = newComputer('bbbb', {
    settings: { budget: 20 },
    team: teamFrom('contractor'),
    usage: { cost: 1 },
  });
  const from = services.requests.length;
  await pair(a, b);

  expect(b.office()).toMatchObject({
    settings,
    team: { '02': agent },
    usage: { cost: 1 },
    inbox: [{ uid: 'lamp', model: { stl: join(b.docs, 'Models', 'lamp', 'model.stl') } }, { uid: 'quote' }],
  });
  expect(b.read('Models/lamp/model.stl')).toBe(a.read('Models/lamp/model.stl'));
  expect(readdirSync(join(b.docs, 'Models'))).toEqual(['lamp', 'saved']);
  expect(b.sync.status()).toMatchObject({ on: true, state: 'ok', left: 0, question: null });

  const requests = services.requests.slice(from);
  expect(requests.filter(({ path }) => path.includes('/blob/')).length).toBeGreaterThan(5);
  const text = requests
    .map(({ path, headers, raw }) => path + JSON.stringify(headers) + raw.toString('latin1'))
    .join();
  // The encrypted data is long enough to contain any four letters by chance, so only longer texts are searched for.
  for (const secret of [
    'Quentin',
    'The quote.',
    'solid lamp',
    'model.stl',
    a.syncCode,
    a.syncCode.slice(0, 8),
  ])
    expect(text).not.toContain(secret);
});

test('changes made on both computers, files included, arrive on both', async () => {
  const a = newComputer('aaaa', { inbox: [result('one'), result('two')] });
  for (const name of ['kept', 'edited', 'removed']) a.write(`${name}.md`, name);
  const b = newComputer('bbbb', { settings: {} });
  await pair(a, b);

  a.edit('state.json', (office) => office.inbox.splice(0, 1, result('three', 3)));
  b.edit('state.json', (office) => office.inbox.push(result('four', 4)));
  rmSync(join(a.docs, 'removed.md'));
  a.write('edited.md', 'by a');
  b.write('edited.md', 'by b');
  b.write('new/deep.md', 'new');
  for (const computer of [a, b, a, b, a]) await computer.sync.now();

  for (const computer of [a, b]) {
    expect(computer.office().inbox.map(({ uid }) => uid)).toEqual(['four', 'three', 'two']);
    expect(readdirSync(computer.docs).sort()).toEqual(['edited (2).md', 'edited.md', 'kept.md', 'new']);
    expect(computer.read('edited.md')).toBe('by a');
    expect(computer.read('edited (2).md')).toBe('by b');
    expect(computer.logged).toEqual([]);
  }
  expect(b.trash).toEqual(['removed.md']);
});

test('a full server learns which files were removed, even while new files wait for space', async () => {
  const [a, b] = [newComputer('aaaa'), newComputer('bbbb', { settings: {} })];
  for (const name of ['old film.mp4', 'kept.md']) a.write(name, name);
  await pair(a, b);
  const { fetch } = globalThis;
  const fullServer = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, asked) => {
    const isLarge = asked?.method === 'PUT' && (asked.body as Uint8Array).length > 1_000_000;
    return isLarge ? new Response(null, { status: 507 }) : fetch(url, asked);
  });
  // Each of these files alone fills a round.
  for (const name of ['new film.mp4', 'its copy.mp4']) a.write(name, 'new '.repeat(17_000_000));
  rmSync(join(a.docs, 'old film.mp4'));
  renameSync(join(a.docs, 'kept.md'), join(a.docs, 'renamed.md'));
  for (const computer of [a, b]) await computer.sync.now();
  fullServer.mockRestore();
  expect(a.sync.status()).toMatchObject({ trouble: expect.stringContaining('is full') });
  expect(readdirSync(b.docs)).toEqual(['renamed.md']);
});

test('a new file arrives in the existing folder, even if a Mac spelled its accents differently', async () => {
  const [a, b] = [newComputer('aaaa'), newComputer('bbbb')];
  a.write('Models/Cafe\u0301/model.stl', 'one');
  await pair(a, b);
  b.write('Models/Caf\u00e9/model_v2.stl', 'two');
  await b.sync.now();
  await a.sync.now();
  expect(readdirSync(join(a.docs, 'Models'))).toEqual(['Cafe\u0301']);
  expect(a.read('Models/Cafe\u0301/model_v2.stl')).toBe('two');
});

test('when a file and its copy are both changed on both computers, all four versions are kept', async () => {
  for (let run = 0; run < 5; run++) {
    const [a, b] = [newComputer('aaaa'), newComputer('bbbb', { settings: {} })];
    await pair(a, b);
    const texts: string[] = [];
    const write = (computer: Computer, name: string, words: string) => {
      texts.push(words);
      computer.write(name, words);
    };
    write(a, 'price list.md', 'first of a');
    write(b, 'price list.md', 'first of b');
    for (const computer of [a, b, a]) await computer.sync.now();
    texts.length = 0;
    for (const name of ['price list.md', 'price list (2).md'])
      for (const [computer, who] of [
        [a, 'a'],
        [b, 'b'],
      ] as const)
        write(computer, name, `${name} again by ${who}`);
    for (const computer of [a, b, a, b, a]) await computer.sync.now();
    for (const computer of [a, b])
      expect(readdirSync(computer.docs).map(computer.read).sort()).toEqual([...texts].sort());
  }
});

test('a model that both computers changed becomes two, each with its own files', async () => {
  const [a, b] = [newComputer('aaaa'), newComputer('bbbb', { settings: {} })];
  const folder = '2026-05-01 0930 lamp k4m9t';
  const show = (computer: Computer, version: string, thumb: string) =>
    computer.edit('state.json', (office) => {
      const dir = join(computer.docs, 'Models', folder);
      office.inbox = [result('lamp', 1, { thumb, model: { dir, stl: join(dir, `model${version}.stl`) } })];
    });
  a.write(`Models/${folder}/model.stl`, 'first');
  show(a, '', 'first');
  await pair(a, b);
  for (const [computer, who] of [
    [a, 'of a'],
    [b, 'of b'],
  ] as const) {
    computer.write(`Models/${folder}/model_v2.stl`, who);
    computer.write(`Models/${folder}/model_v2_pieces/${who}.stl`, who);
    show(computer, '_v2', who);
  }
  // Another result of the same model, which only one of them has.
  b.edit('state.json', (office) => office.inbox.push({ ...office.inbox[0]!, uid: 'also' }));
  await a.sync.now();
  // While the page is busy, the results have to wait, and their files with them.
  b.page = 'busy';
  await b.sync.now();
  b.page = 'ready';
  for (const computer of [b, a, b]) await computer.sync.now();

  for (const computer of [a, b]) {
    const models = computer
      .office()
      .inbox.map(({ thumb, model }) => ({ thumb, ...(model as { dir: string; stl: string }) }));
    expect(models.map(({ thumb }) => String(thumb)).sort()).toEqual(['of a', 'of b', 'of b']);
    for (const { thumb, dir, stl } of models) {
      expect(readFileSync(stl, 'utf8')).toBe(thumb);
      expect(readFileSync(join(dir, 'model.stl'), 'utf8')).toBe('first');
      expect(readdirSync(join(dir, 'model_v2_pieces'))).toEqual([`${thumb}.stl`]);
    }
    expect(readdirSync(join(computer.docs, 'Models'))).toHaveLength(2);
    expect(computer.logged).toEqual([]);
  }
});

test('a missing file may still arrive if it was never here, but not if it was removed', async () => {
  const [a, b] = [newComputer('aaaa'), newComputer('bbbb', { settings: {} })];
  a.write('Models/lamp/model.stl', 'lamp');
  await pair(a, b);
  b.sync.start();
  const reason = (path: string) => whyMissing(path, 'It is gone.');
  rmSync(join(b.docs, 'Models', 'lamp'), { recursive: true });
  expect(reason(join(b.docs, 'Models', 'lamp', 'model.stl'))).toBe('It is gone.');
  // The answer is the same after the removal was sent.
  await b.sync.now();
  expect(reason(join(b.docs, 'Models', 'lamp', 'model.stl'))).toBe('It is gone.');
  // The other computer makes a new file of that name.
  await a.sync.now();
  a.write('Models/lamp/model.stl', 'new lamp');
  await a.sync.now();
  await b.sync.startup(10_000);
  expect(reason(join(b.docs, 'Models', 'lamp', 'model.stl'))).toContain('it comes within a few minutes');
  expect(reason(join(b.docs, 'Models', 'owl', 'model.stl'))).toContain('it comes within a few minutes');
  expect(reason(join(b.dir, 'owl.stl'))).toBe('It is gone.');
  b.sync.setOn(false);
  expect(reason(join(b.docs, 'Models', 'owl', 'model.stl'))).toBe('It is gone.');
});

test('new files arrive even if many others cannot be removed here', async () => {
  const [a, b] = [newComputer('aaaa'), newComputer('bbbb', { settings: {} })];
  for (let n = 0; n < 200; n++) a.write(`Models/old/${n}.stl`, `${n}`);
  await pair(a, b);
  // As in a folder on a network drive, which has no recycle bin.
  b.trash.push = () => {
    throw new Error('no bin');
  };
  rmSync(join(a.docs, 'Models', 'old'), { recursive: true });
  for (const [computer, choice] of [
    [a, 'remove'],
    [b, 'accept'],
  ] as const) {
    await computer.sync.now();
    expect(computer.sync.mass(choice)).toEqual({ ok: true });
    await computer.sync.now();
  }
  a.write('Models/vase/model.stl', 'a vase');
  for (const computer of [a, b, b]) await computer.sync.now();
  expect(b.read('Models/vase/model.stl')).toBe('a vase');
});

test('other features go on without sync while another program has its files open', async () => {
  const a = newComputer('aaaa');
  a.sync.startOver();
  await a.sync.now();
  const base = join(a.dir, 'sync', 'base.json');
  rmSync(base);
  symlinkSync('base.json', base);
  await a.restart();
  a.sync.start();
  expect(await elsewhere().order('any')).toBe(null);
  expect(whyMissing(join(a.docs, 'owl.stl'), 'It is gone.')).toBe('It is gone.');
});

test('renaming a synced folder removes no files from any computer', async () => {
  const [a, b] = [newComputer('aaaa'), newComputer('bbbb', { settings: {} })];
  for (const name of ['lamp', 'owl']) a.write(`Models/${name}/model.stl`, name);
  await pair(a, b);
  renameSync(a.docs, `${a.docs} old`);
  a.write('Models/new/model.stl', 'new');
  for (const computer of [a, b, a]) await computer.sync.now();
  for (const computer of [a, b])
    expect(readdirSync(join(computer.docs, 'Models'))).toEqual(['lamp', 'new', 'owl']);

  renameSync(join(b.docs, 'Models'), join(b.dir, 'Models'));
  b.write('Models/newer/model.stl', 'newer');
  await b.restart();
  for (const computer of [b, a, b]) await computer.sync.now();
  for (const computer of [a, b]) expect(readdirSync(join(computer.docs, 'Models'))).toHaveLength(4);
  expect([...a.trash, ...b.trash]).toEqual([]);
});

test('blobs that the server damaged are sent again by the computer that has their content', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('one')] }), newComputer('bbbb', { settings: {} })];
  await pair(a, b);
  a.edit('state.json', (office) => office.inbox.unshift(result('two', 2)));
  a.write('notes.md', 'Notes');
  // From now on, the server damages every blob that it receives.
  services.always('maker', (asked) => {
    if (asked.method !== 'PUT' || !asked.path.includes('/blob/')) return undefined;
    return answerSync({ ...asked, raw: Buffer.alloc(asked.raw.length) });
  });
  await a.sync.now();
  services.always('maker', null);
  await b.sync.now();
  expect(b.sync.status()).toMatchObject({ state: 'trouble', damaged: true });

  // All other changes still go both ways.
  b.edit('state.json', (office) => office.inbox.unshift(result('three', 3)));
  b.write('own.md', 'Own');
  await b.sync.now();
  await a.sync.now();
  expect(a.office().inbox.map(({ uid }) => uid)).toEqual(['three', 'two', 'one']);
  expect(a.read('own.md')).toBe('Own');

  for (const computer of [b, a, b]) await computer.sync.now();
  expect(b.office().inbox.map(({ uid }) => uid)).toEqual(['three', 'two', 'one']);
  expect(b.read('notes.md')).toBe('Notes');
  expect(b.sync.status()).toMatchObject({ state: 'ok', damaged: false });
});

test('an office in use is not replaced until the page agrees, but its own changes are sent', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('one')] }), newComputer('bbbb', { settings: {} })];
  await pair(a, b);
  a.edit('state.json', (office) => office.inbox.unshift(result('two', 2)));
  await a.sync.now();
  b.page = 'busy';
  b.edit('state.json', (office) => office.inbox.unshift(result('three', 3)));
  await b.sync.now();
  expect(b.office().inbox).toHaveLength(2);
  expect(b.sync.status().load).toBe(true);
  await a.sync.now();
  expect(a.office().inbox).toHaveLength(3);
  b.page = 'ready';
  await b.sync.now();
  expect(b.office().inbox).toHaveLength(3);
  expect(b.sync.status().load).toBe(false);
});

test('records and settings that only a newer Pelmora knows stay in the shared office', async () => {
  const [a, b] = [openComputer(services, 'aaaa'), openComputer(services, 'bbbb', { settings: {} })];
  await pair(a, b);
  const secrets = secretsOf(a.syncCode);
  const room = openRoom(openService(`${services.url}/maker`, secrets), secrets, tempDir());
  const { signal } = new AbortController();
  await room.refresh(signal);
  const setup = item({ setupDone: true, boss: 'man', greeting: 'warm' }, digest);
  const customer = item({ uid: 'c1', name: 'Ann' }, digest);
  const newerRecords = new Map([
    ['details/setup', setup],
    ['customers/c1', customer],
  ]);
  await room.send(new Map([['office', newerRecords]]), 'cccc', '1', () => {}, signal);
  const { version } = room;
  for (const computer of [a, b, a]) await computer.restart();
  await room.refresh(signal);
  expect(room.version).toBe(version);
  expect(room.items('office').get('customers/c1')?.value).toEqual(customer.value);
  a.edit('state.json', (office) => Object.assign(office, { settings: { setupDone: true, boss: 'woman' } }));
  await a.restart();
  await room.refresh(signal);
  expect(room.items('office').get('details/setup')?.value).toEqual({ ...setup.value, boss: 'woman' });
});

test('values in the office and My shop that were changed on both computers are written to a file', async () => {
  const versionOf = (who: string) => [
    { team: { '02': { name: 'Quentin', instr: `Be brief, says ${who}` } } },
    {
      products: [
        {
          id: 'p1',
          name: `Lamp of ${who}`,
          recipe: { hours: who.length, colors: [{ spool: 'sp1', grams: 20 }] },
          model: `/home/ann/Documents/Pelmora/Models/${who}/model.stl`,
        },
      ],
    },
  ];
  const [office, shop] = versionOf('nobody');
  const spools = [{ id: 'sp1', color: 'Black' }];
  const [a, b] = [newComputer('aaaa', office, { ...shop, spools }), newComputer('bbbb')];
  await pair(a, b);
  await b.restart();
  for (const [computer, who] of [
    [a, 'Ann'],
    [b, 'Bo'],
  ] as const)
    versionOf(who).forEach((change, i) =>
      computer.edit(i ? 'money.json' : 'state.json', (content) => Object.assign(content, change)),
    );
  await a.sync.now();
  await b.restart();
  expect(b.json('money.json')).toMatchObject({ products: [{ name: 'Lamp of Ann' }] });
  const notes = readdirSync(b.docs).map((name) => b.read(name));
  expect(notes.join()).toContain('Be brief, says Bo');
  expect(notes.join()).toContain('Lamp of Bo\n\nrecipe: hours: 2, colors: spool: Black, grams: 20\n');
  expect(notes.join()).not.toMatch(/[{}\0]|sp1|model/);
  expect(b.sync.status().gaveWay!.about).toEqual(['Lamp of Ann', 'Quentin']);
});

test('the lists of My shop keep the order that the owner gave them', async () => {
  const spools = (...ids: string[]) => ids.map((id) => ({ id, grams: 1 }));
  const first = ['z', 'b', 'y', 'c', 'x', 'a', 'w', 'd'];
  const [a, b] = [newComputer('aaaa', {}, { spools: spools(...first) }), newComputer('bbbb')];
  await pair(a, b);
  await b.restart();
  a.edit('money.json', (shop) => shop.spools.push(...spools('of-a')));
  b.edit('money.json', (shop) => shop.spools.push(...spools('of-b')));
  for (const it of [a, b, a]) await it.restart();
  const ids = (computer: Computer) => computer.json('money.json').spools.map(({ id }) => id);
  expect(ids(a)).toEqual([...first, 'of-a', 'of-b']);
  expect(ids(b)).toEqual(ids(a));
});

test('stock used on both computers is subtracted once each, even if an answer of the server is lost', async () => {
  const book = { settings: {}, spools: [{ id: 'sp1', grams: 1000 }], orders: [] };
  const [a, b] = [newComputer('aaaa', {}, book), newComputer('bbbb', { settings: {} })];
  await pair(a, b);
  await b.restart();
  const use = (computer: Computer, grams: number) =>
    computer.edit('money.json', ({ spools, orders }) => {
      spools[0]!.grams -= grams;
      orders.push({ id: `or${grams}`, used: { finishing: [{ kind: 'spools', id: 'sp1', amount: grams }] } });
    });

  use(a, 100);
  // The server takes the change, but its answer never arrives.
  services.always('maker', (asked) => {
    if (asked.method !== 'PUT' || !asked.path.endsWith('/head')) return undefined;
    answerSync(asked);
    return { lost: 'before' };
  });
  await a.sync.now();
  expect(a.sync.status().state).toBe('trouble');
  services.always('maker', null);

  use(b, 30);
  await b.restart();
  use(a, 5);
  await a.sync.now();
  await b.sync.now();
  for (const computer of [a, b]) expect(computer.json('money.json').spools[0]!.grams).toBe(865);
});

test('when the server goes back to an old backup, no computer loses anything', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('one')] }), newComputer('bbbb', { settings: {} })];
  await pair(a, b);
  const restore = syncBackup();
  a.edit('state.json', (office) => office.inbox.unshift(result('two', 2)));
  await a.sync.now();
  await b.sync.now();
  b.edit('state.json', (office) => office.inbox.unshift(result('three', 3)));
  await b.sync.now();
  restore();
  for (const computer of [b, a, b, a]) {
    await computer.restart();
    await computer.sync.now();
  }
  for (const computer of [a, b])
    expect(computer.office().inbox.map(({ uid }) => uid)).toEqual(['three', 'two', 'one']);
});

test('after the server lost a change, the next change is not mistaken for it', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('one')] }), newComputer('bbbb', { settings: {} })];
  await pair(a, b);
  const restore = syncBackup();
  const add = async (computer: Computer, uid: string, at: number) => {
    computer.edit('state.json', (office) => office.inbox.unshift(result(uid, at)));
    await computer.sync.now();
  };
  await add(b, 'two', 2);
  restore();
  await add(a, 'three', 3);
  await add(b, 'four', 4);
  for (const computer of [a, b]) await computer.sync.now();
  for (const computer of [a, b]) {
    expect(computer.sync.status().trouble).toBe('');
    expect(computer.office().inbox.map(({ uid }) => uid)).toEqual(['four', 'three', 'two', 'one']);
  }
});

test.each(['a backup', 'an empty file'])(
  'replacing a damaged file by %s removes nothing on either computer',
  async (replacement) => {
    const inbox = ['one', 'two', 'three'].map((uid, i) => result(uid, 9 - i));
    const orders = [1, 2].map((n) => ({ id: `or0000000${n}`, ref: `${n}`, note: '', added: n, used: {} }));
    const [a, b] = [newComputer('aaaa', { inbox }, { orders }), newComputer('bbbb', { settings: {} })];
    await pair(a, b);
    await b.restart();
    const [office, book] = [a.json('state.json'), a.json('money.json')];
    a.edit('state.json', (content) => {
      content.inbox.push(result('four', 1));
      content.inbox[0]!.text = 'Edited.';
    });
    a.edit('money.json', (content) => {
      content.orders.push({ id: 'or00000003', ref: '3', added: 3, used: {} });
      content.orders[0]!.note = 'Gift';
    });
    for (const computer of [a, b]) await computer.restart();
    const newest = [a.json('state.json').inbox, a.json('money.json').orders];

    const isBackup = replacement === 'a backup';
    writeFileSync(join(a.dir, 'state.json'), '{"settings":');
    writeFileSync(join(a.dir, 'money.json'), '');
    await a.sync.now();
    reopened(a.dir, 'office');
    reopened(a.dir, 'shop');
    writeFileSync(join(a.dir, 'state.json'), JSON.stringify(isBackup ? office : { settings: {}, inbox: [] }));
    writeFileSync(join(a.dir, 'money.json'), JSON.stringify(isBackup ? book : { v: 2, orders: [] }));
    for (const computer of [a, b, a, b]) await computer.restart();
    for (const computer of [a, b]) {
      expect([computer.json('state.json').inbox, computer.json('money.json').orders]).toEqual(newest);
      // There is no file about replaced values, because nothing was changed on both computers.
      expect(readdirSync(computer.docs)).toEqual([]);
    }
  },
);

test('changes made to a backup after it replaced a damaged file are kept', async () => {
  const inbox = ['one', 'two', 'three'].map((uid, i) => result(uid, 9 - i));
  const [a, b] = [newComputer('aaaa', { inbox }), newComputer('bbbb')];
  await pair(a, b);
  const backup = a.json('state.json');
  a.edit('state.json', (office) => (office.inbox[0]!.text = 'Newer.'));
  for (const computer of [a, b]) await computer.sync.now();

  reopened(a.dir, 'office', 'older', backup);
  writeFileSync(join(a.dir, 'state.json'), JSON.stringify(backup));
  a.edit('state.json', (office) => {
    office.inbox[1]!.text = 'Worked on.';
    office.inbox.pop();
  });
  for (const computer of [a, b]) await computer.restart();
  for (const computer of [a, b])
    expect(computer.office().inbox.map(({ text }) => text)).toEqual(['Newer.', 'Worked on.']);
});

test('a backup that the owner restores undoes later edits on both computers, but removes no results', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('one')] }), newComputer('bbbb', { settings: {} })];
  await pair(a, b);
  const backup = readFileSync(join(a.dir, 'state.json'));
  a.edit('state.json', (office) => {
    office.inbox[0]!.text = 'Spoiled.';
    office.inbox.unshift(result('two', 2));
  });
  for (const computer of [a, b]) await computer.sync.now();
  reopened(a.dir, 'office', 'restored');
  writeFileSync(join(a.dir, 'state.json'), backup);
  for (const computer of [a, b, a]) await computer.sync.now();
  for (const computer of [a, b])
    expect(computer.office().inbox.map(({ text }) => text)).toEqual(['The two.', 'The one.']);
});

/** Another computer with a copy of this one's disk. */
function copyOf(original: Computer): Computer {
  const copy = newComputer(original.host);
  cpSync(original.dir, copy.dir, { recursive: true });
  return Object.assign(copy, { syncCode: original.syncCode, prefs: { ...original.prefs } });
}

test('copies of a computer get ids of their own, and what any of them removes stays removed', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('gone'), result('also')] }), newComputer('bbbb')];
  await pair(a, b);
  const copies = [a, copyOf(a), copyOf(a)];
  for (const computer of copies) await computer.restart();
  // Nothing has been changed yet. The copies still have to notice each other before all of them run the
  // day's schedules.
  for (let minute = 0; minute < 4; minute++) for (const computer of copies) await computer.sync.now();
  const hosts = copies.map((computer) => computer.sync.status().host);
  expect(new Set(hosts).size).toBe(3);
  // One computer keeps the old id, and goes on with the schedules.
  expect(hosts).toContain('aaaa');

  const all = [...copies, b];
  for (const [i, computer] of all.entries())
    computer.edit('state.json', (office) => {
      office.inbox = office.inbox.filter(({ uid }) => uid !== ['gone', 'also'][i]);
      office.inbox.unshift(result(`of ${i}`, 10 + i));
    });
  for (let minute = 0; minute < 3; minute++) for (const computer of all) await computer.sync.now();
  for (const computer of all)
    expect(computer.office().inbox.map(({ uid }) => uid)).toEqual(['of 3', 'of 2', 'of 1', 'of 0']);
});

test('a computer that was put back to an older state keeps its id, and gets its later changes back', async () => {
  const [a, b] = [newComputer('aaaa', { inbox: [result('gone')] }), newComputer('bbbb')];
  await pair(a, b);
  const older = copyOf(a);
  a.edit('state.json', (office) => (office.inbox = [result('new')]));
  for (const computer of [a, b, older, b, older, b, older]) await computer.sync.now();
  expect(older.sync.status().host).toBe('aaaa');
  for (const computer of [older, b]) expect(computer.office().inbox).toEqual([result('new')]);
});

test('a computer that joins with an old backup adds what is missing, and changes nothing else', async () => {
  const agent = { name: 'Maya', role: 'Ads', instr: 'Sell', budget: 3, provider: 'openai' };
  const daily = {
    uid: 'daily',
    agent: '02',
    task: 'Post',
    freq: 'daily',
    time: '09:00',
    host: 'aaaa',
    created: 1,
  };
  const [a, b] = [
    newComputer('aaaa', {
      settings: { setupDone: true, budget: 10 },
      team: { '02': agent },
      inbox: [result('one', 1, { text: 'Newer.' })],
      schedules: [daily],
    }),
    newComputer('bbbb', {
      settings: { setupDone: true, budget: 90 },
      team: { '02': { ...agent, instr: 'Sell more', img: true, budget: 50, provider: 'grok' } },
      inbox: [result('two', 2), result('one')],
      schedules: [{ ...daily, restored: true, paused: true }],
    }),
  ];
  const before = a.office();
  await pair(a, b);
  await a.sync.now();
  expect(a.office()).toEqual({ ...before, inbox: [result('two', 2), ...before.inbox] });
  // Each computer keeps its own monthly limit, and its own limit and AI service for an agent.
  expect(b.office()).toEqual({
    ...a.office(),
    settings: { setupDone: true, budget: 90 },
    team: { '02': { ...agent, budget: 50, provider: 'grok' } },
  });
  expect(b.read(readdirSync(b.docs)[0]!)).toMatch(/Sell more[^]*The one\./);
});

test('a computer that joins brings its newer work on shared results, but only once if several have it', async () => {
  const lamp = (uid: string, version: number, thumb: string, more: Fields = {}) =>
    result(uid, 1, { version, thumb, model: { thumb }, ...more });
  const photos = ['front.png'];
  const old = [
    lamp('newer', 3, 'b3', { status: 'approved' }),
    lamp('older', 1, 'a1'),
    lamp('both', 2, 'b2'),
    lamp('shot', 1, 'a1', { photos }),
    lamp('shot before', 1, 'b1', { photos }),
    result('asked', 1, { text: 'Yes.', turns: [{ at: 1 }] }),
    result('asked less', 1, { text: 'So.', turns: [{ at: 1 }] }),
    result('edited, then asked', 1, { text: 'Dear Ann.', turns: [{ at: 1, answer: 'Hi.' }] }),
  ];
  const a = newComputer('aaaa', {
    inbox: [
      lamp('newer', 2, 'a2'),
      lamp('older', 2, 'a2'),
      lamp('both', 2, 'a2'),
      lamp('shot', 1, 'a1', { status: 'approved' }),
      lamp('shot before', 2, 'a2'),
      result('asked'),
      result('asked less', 1, { turns: [{ at: 2 }, { at: 3 }] }),
      result('edited, then asked', 1, { turns: [{ at: 1, answer: 'Dear Ann.' }, { at: 2 }] }),
    ],
  });
  const [b, c] = [newComputer('bbbb', { inbox: old }), newComputer('cccc', { inbox: old })];
  const before = a.office().inbox;
  await pair(a, b);
  await a.sync.now();
  // The owner changes the added copy before the next computer joins with the same backup.
  a.edit('state.json', ({ inbox }) => (inbox.find(({ thumb }) => thumb === 'b3')!.status = 'new'));
  await a.sync.now();
  await c.sync.join(a.syncCode);
  for (const computer of [c, a, b]) await computer.sync.now();
  for (const computer of [a, b, c]) {
    const { inbox } = computer.office();
    expect(inbox).toEqual(expect.arrayContaining(before.map((item) => expect.objectContaining(item))));
    expect(inbox.find(({ uid }) => uid === 'shot')).toMatchObject({ photos });
    const added = inbox.filter(({ uid }) => !before.some((item) => item.uid === uid));
    const tasks = added.map(({ task }) => String(task)).sort();
    expect(tasks).toEqual(['asked', 'asked less', 'both', 'newer', 'shot before']);
  }
});

test('bringing over an older office from another installation removes nothing, and keeps what was spent', async () => {
  const spent = (cost: number) => ({ usage: { month: monthKey(), cost, inTok: 0, outTok: 0, agents: {} } });
  const orders = [{ id: 'or00000001', ref: '1', added: 1 }];
  const [a, b] = [
    newComputer('aaaa', { inbox: [result('one')], ...spent(2) }, { orders }),
    newComputer('bbbb', { settings: {} }),
  ];
  await pair(a, b);
  const oldDir = tempDir();
  for (const name of ['state.json', 'money.json']) copyFileSync(join(a.dir, name), join(oldDir, name));
  a.edit('state.json', (office) => {
    office.inbox.unshift(result('two', 2));
    Object.assign(office, spent(19.9));
  });
  a.edit('money.json', (book) => book.orders.push({ id: 'or00000002', ref: '2', added: 2 }));
  for (const computer of [a, b, a]) await computer.restart();

  expect(await check(oldDir, a.dir, true)).toMatchObject({ lost: ['2 results', '2 orders'] });
  await stage({ oldDir, newDir: a.dir, now: 7, onProgress() {} });
  applyStaged(a.dir, 9, () => {});
  expect(a.office().inbox).toHaveLength(1);
  expect(a.office()).toMatchObject({ usage: { cost: 19.9 } });
  for (const computer of [a, b, a]) await computer.restart();
  for (const computer of [a, b]) {
    expect(computer.office().inbox.map(({ uid }) => uid)).toEqual(['two', 'one']);
    expect(computer.json('money.json').orders).toHaveLength(2);
  }
});

test('an older copy on the server does not undo newer work', async () => {
  const [a, b] = [
    newComputer('aaaa', { inbox: [result('one'), result('gone')] }),
    newComputer('bbbb', { settings: {} }),
  ];
  await pair(a, b);
  const restore = syncBackup();
  for (const [writer, text] of [
    [a, 'Second.'],
    [b, 'Third.'],
  ] as const) {
    writer.edit('state.json', (office) => {
      office.inbox[0]!.text = text;
      office.inbox.splice(1);
    });
    for (const computer of [writer, a, b]) await computer.sync.now();
  }
  restore();
  a.edit('state.json', (office) => office.inbox.unshift(result('two', 2)));
  for (const computer of [a, b, a]) await computer.restart();
  for (const computer of [a, b])
    expect(computer.office().inbox.map(({ text }) => text)).toEqual(['The two.', 'Third.']);
});

test('work based on an older copy on the server is merged with the newer work of other computers', async () => {
  const book = { settings: {}, spools: [{ id: 'sp1', grams: 1000, name: 'White' }] };
  const [a, b, c] = [newComputer('aaaa', {}, book), newComputer('bbbb'), newComputer('cccc')];
  await pair(a, b);
  await c.sync.join(a.syncCode);
  for (const computer of [b, c]) await computer.restart();
  const refill = async (computer: Computer, grams: number, name = 'White') => {
    computer.edit('money.json', ({ spools }) => {
      const spool = spools[0]! as Fields;
      Object.assign(spool, {
        grams: Number(spool.grams) + grams,
        refills: { ...(spool.refills as Fields), [grams]: grams },
        name,
      });
    });
    await computer.restart();
  };
  await refill(a, 1000);
  await b.restart();
  const restore = syncBackup();
  await refill(a, 2000, 'Ivory');
  await b.restart();
  // While the server is being repaired, the room seems to be missing.
  services.always('maker', ({ method, path }) =>
    path.endsWith('/head') ? { status: method === 'GET' ? 404 : 503 } : undefined,
  );
  await b.restart();
  services.always('maker', null);
  restore();
  await refill(c, 50);
  for (const computer of [b, a, c, b]) await computer.restart();
  for (const computer of [a, b, c])
    expect(computer.json('money.json').spools[0]).toMatchObject({ grams: 4050, name: 'Ivory' });
});

test.each(['accept', 'keep', 'remove', 'restore'])(
  'after most results were removed at once, the other computer keeps them until the owner answers: %s',
  async (choice) => {
    const inbox = Array.from({ length: 12 }, (_, i) => result(`r${i}`, i));
    const [a, b] = [newComputer('aaaa', { inbox }), newComputer('bbbb', { settings: {} })];
    await pair(a, b);
    const counts = () => ({ a: a.office().inbox.length, b: b.office().inbox.length });
    a.edit('state.json', (office) => (office.inbox = []));
    await a.sync.now();
    await b.sync.now();
    expect(counts()).toEqual({ a: 0, b: 12 });
    expect(a.sync.status().question).toEqual({ side: 'here', kinds: { inbox: 12 } });

    let asked = a;
    if (choice === 'accept' || choice === 'keep') {
      // The owner has confirmed this on the first computer. The second one asks as well.
      a.sync.mass('remove');
      await a.sync.now();
      await b.sync.now();
      expect(b.sync.status().question?.side).toBe('there');
      asked = b;
    }
    expect(asked.sync.mass(choice)).toEqual({ ok: true });
    await asked.sync.now();
    for (const computer of [a, b, a]) {
      await computer.sync.now();
      if (computer.sync.status().question) computer.sync.mass('accept');
      await computer.sync.now();
    }
    const left = choice === 'accept' || choice === 'remove' ? 0 : 12;
    expect(counts()).toEqual({ a: left, b: left });
  },
);

test('results that moved to the archive are removed without a question', async () => {
  const inbox = (who: string) => Array.from({ length: 400 }, (_, i) => result(`${who}${i}`, 1000 - i));
  const [a, b] = [newComputer('aaaa', { inbox: inbox('a') }), newComputer('bbbb', { inbox: inbox('b') })];
  await pair(a, b);
  await a.sync.now();
  a.edit('state.json', (office) => (office.inbox = office.inbox.slice(0, 499)));
  for (const computer of [a, b]) {
    await computer.sync.now();
    expect(computer.office().inbox).toHaveLength(499);
    expect(computer.sync.status().question).toBeNull();
  }
});

test('a wrong code, an unknown code and an unreachable server each give their own error and change nothing', async () => {
  const a = newComputer('aaaa', { inbox: [result('one')] });
  const unknown = '00000-00000-00000-00000-00000';
  for (const [code, why] of [
    ['ABCDE-12345', "isn't a sync code"],
    [unknown, 'No office is synced'],
  ] as const)
    expect(await a.sync.join(code)).toMatchObject({ ok: false, error: expect.stringContaining(why) });
  services.always('maker', { lost: 'before' });
  expect(await a.sync.join(unknown)).toMatchObject({ ok: false, error: expect.stringContaining('reach') });
  services.always('maker', null);
  expect({ code: a.syncCode, prefs: a.prefs }).toEqual({ code: '', prefs: {} });
  expect(existsSync(join(a.dir, 'sync'))).toBe(false);
});

test('a laptop that lost its network before it slept syncs again soon after waking', async () => {
  const a = newComputer('aaaa');
  a.sync.startOver();
  await a.sync.now();
  a.sync.start();
  services.always('maker', { lost: 'before' });
  await a.sync.now();
  a.sleptFor = 8 * 3_600_000;
  await a.sync.now();
  services.always('maker', null);
  expect(a.waitsFor).toBeLessThan(5 * 60_000);
});
