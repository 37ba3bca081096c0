import { existsSync, mkdirSync, readdirSync, rmSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServices, type Services } from '../../../e2e/services/services.js';
import type { Fields } from '../../base/core/result.js';
import { openComputer, pair, type Computer } from '../fixtures/open_computer.js';

let services: Services;
beforeAll(async () => {
  services = await startServices();
});
afterAll(() => services.close());

const PHOTO = `${'ab'.repeat(32)}.png`;
/**
 * A computer with an office of its own, where a cat keychain was made, sold and printed. Each file contains `who`,
 * which shows whose it is. The folder's name has no date and tag, so all offices use the same one.
 */
function catOffice(who: string, version = 'model'): Computer {
  const computer = openComputer(services, who);
  const names = [`Cat keychain/${version}.stl`, `Cat keychain/${version}.blend`, 'tag.stl'] as const;
  for (const name of names) computer.write(`Models/${name}`, who);
  const [stl, blend, tag] = names.map((name) => join(computer.docs, 'Models', ...name.split('/')));
  const model = { dir: join(computer.docs, 'Models', 'Cat keychain'), blend, stl };
  const madeFor = { note: '', items: [{ count: 1, names: '', file: names[0] }], pieces: [] };
  const plates = [{ id: `pl-${who}`, stl, state: 'todo' }];
  const write = (name: string, content: Fields) =>
    writeFileSync(join(computer.dir, name), JSON.stringify(content));
  computer.edit(
    'state.json',
    (office) => (office.inbox = [{ uid: who, id: '02', task: who, text: who, at: 1, model }]),
  );
  write('money.json', {
    v: 2,
    products: [
      { id: `pd-${who}`, name: `Cat of ${who}`, model: stl },
      { id: `tag-${who}`, name: `Tag of ${who}`, model: tag },
    ],
    orders: [{ id: `or-${who}`, ref: who, added: 1, items: [], file: { madeFor, plates } }],
  });
  write('libphoto_index.json', { v: 1, copies: {}, refs: { [PHOTO]: [blend] } });
  write('bizmgr.json', { orders: { mine: { CODE: { stl } } } });
  return computer;
}

const read = (path: unknown) => (existsSync(String(path)) ? readFileSync(String(path), 'utf8') : 'nobody');

/** Lists the records on this computer, and whose file each of them names: "card of ann: ann". */
function filesNamedOn(computer: Computer): string[] {
  const shop = computer.json('money.json') as unknown as { products: Fields[]; orders: Fields[] };
  const uses = (computer.json('libphoto_index.json') as unknown as { refs: Record<string, string[]> }).refs;
  return [
    ...uses[PHOTO]!.map((path) => `photo in the model of ${read(path)}`),
    ...computer.office().inbox.flatMap(({ uid, model }) => {
      const { dir, blend, stl } = model as Record<string, string>;
      return [join(dir!, basename(stl!)), blend, stl].map((path) => `card of ${String(uid)}: ${read(path)}`);
    }),
    ...shop.products.map(({ name, model }) => `${String(name)}: ${read(model)}`),
    ...shop.orders.flatMap(({ ref, file }) => {
      const { madeFor, plates } = file as { madeFor: { items: Fields[] }; plates: Fields[] };
      const made = join(computer.docs, 'Models', String(madeFor.items[0]!.file));
      return [made, plates[0]!.stl].map((path) => `order of ${String(ref)}: ${read(path)}`);
    }),
  ].sort();
}

const ownFilesOf = (...names: string[]) =>
  names
    .flatMap((who) => [
      `photo in the model of ${who}`,
      ...Array<string>(3).fill(`card of ${who}: ${who}`),
      ...Array<string>(2).fill(`order of ${who}: ${who}`),
      ...['Cat', 'Tag'].map((thing) => `${thing} of ${who}: ${who}`),
    ])
    .sort();

/** Syncs until all computers have everything. */
async function syncAll(...computers: Computer[]): Promise<void> {
  for (const computer of [...computers, ...computers, ...computers]) {
    await computer.restart();
    await computer.sync.now();
  }
}

test.each<[string, (a: Computer, b: Computer) => unknown]>([
  ['at once', pair],
  [
    'while the files of the first are still on their way',
    async (a, b) => {
      a.sync.startOver();
      await a.restart();
      await b.sync.join(a.syncCode);
      await b.sync.now();
    },
  ],
  [
    'while somebody works in the second',
    async (a, b) => {
      b.page = 'busy';
      await pair(a, b);
      await b.sync.now();
      b.page = 'ready';
    },
  ],
  [
    'with a crash in between',
    async (a, b) => {
      const part = join(b.dir, `state.json.${process.pid}.tmp`);
      mkdirSync(join(part, 'held'), { recursive: true });
      b.write('Models/tag.stl', 'as it was before');
      a.sync.startOver();
      await a.sync.now();
      expect(await b.sync.join(a.syncCode)).toMatchObject({ ok: false });
      rmSync(part, { recursive: true });
      b.write('Models/tag.stl', 'bo');
    },
  ],
])('when offices are joined %s, each card, product and order keeps its own 3D file', async (_, meet) => {
  const [a, b, c] = [catOffice('ann'), catOffice('bo', 'model_v2'), catOffice('cy')];
  await meet(a, b);
  await syncAll(a, b);
  await c.sync.join(a.syncCode);
  await syncAll(a, b, c);
  for (const computer of [a, b, c]) expect(filesNamedOn(computer)).toEqual(ownFilesOf('ann', 'bo', 'cy'));
  const notes = [a, b, c].map(
    (computer) => computer.json('bizmgr.json') as unknown as { orders: { mine: { CODE: Fields } } },
  );
  expect(notes.map(({ orders }) => read(orders.mine.CODE.stl))).toEqual(['ann', 'bo', 'cy']);
  const names = readdirSync(join(a.docs, 'Models'));
  expect(names).toHaveLength(6);

  // Joining again copies no models, not even with a new code.
  b.sync.setOn(false);
  a.sync.startOver();
  await a.restart();
  for (const computer of [b, c]) await computer.sync.join(a.syncCode);
  await syncAll(a, b, c);
  for (const computer of [a, b, c]) {
    expect(filesNamedOn(computer)).toEqual(ownFilesOf('ann', 'bo', 'cy'));
    expect(readdirSync(join(computer.docs, 'Models'))).toEqual(names);
  }
});

test.each(['joined offices', 'an office and its copy', 'a backup without 3D files and its office'])(
  'when %s have new versions of the same model, each sells its own',
  async (situation) => {
    const [a, b] = [openComputer(services, 'ann'), openComputer(services, 'bo')];
    const folder = '2026-05-01 0930 lamp k4m9t';
    const save = (computer: Computer, name: string, who: string, ...products: string[]) => {
      computer.write(`Models/${folder}/${name}`, who);
      const stl = join(computer.docs, 'Models', folder, name);
      const card = { uid: 'lamp', id: '02', task: 'lamp', text: 'lamp', at: 1, thumb: who, model: { stl } };
      computer.edit('state.json', (office) => (office.inbox = [card]));
      const book = existsSync(join(computer.dir, 'money.json')) ? computer.json('money.json') : {};
      const old = (book as { products?: Fields[] }).products ?? [];
      const added = products.map((id) => ({ id, name: id, model: stl }));
      writeFileSync(join(computer.dir, 'money.json'), JSON.stringify({ v: 2, products: [...old, ...added] }));
    };
    const isCopy = situation !== 'joined offices';
    save(a, 'model.stl', 'first', 'lamp');
    if (isCopy) save(b, 'model.stl', 'first', 'lamp');
    else await pair(a, b);
    await b.restart();
    const isBare = situation.startsWith('a backup');
    if (isBare) rmSync(join(a.docs, 'Models'), { recursive: true });
    else save(a, 'model_v2.stl', 'ann', 'lamp of ann');
    save(b, 'model_v2.stl', 'bo', 'lamp of bo');
    if (isCopy) await pair(a, b);
    await syncAll(a, b);

    for (const computer of [a, b]) {
      const { products } = computer.json('money.json') as unknown as { products: Fields[] };
      const sold = products.map(
        ({ name, model }) => `${String(name)}: ${readFileSync(String(model), 'utf8')}`,
      );
      const ofAnn = isBare ? [] : ['lamp of ann: ann'];
      expect(sold.sort()).toEqual([...ofAnn, 'lamp of bo: bo', 'lamp: first']);
      expect(readdirSync(join(computer.docs, 'Models'))).toHaveLength(2);
      // The newest file in a folder counts as the model, so the other computer's version must not be there.
      expect(readdirSync(join(computer.docs, 'Models', folder))).toHaveLength(isBare ? 1 : 2);
    }
  },
);
