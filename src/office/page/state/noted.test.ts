import { expect, test, vi } from 'vitest';
import { fakeBack } from '../testing/fake_back.js';

const never = () => new Promise(() => {});

test('after a crash at any moment, each task is in the Inbox once and its cost is counted once', async () => {
  Object.defineProperty(document, 'hidden', { value: true, configurable: true });
  const disk = { office: '{}', note: {}, asked: '' };
  /** What is on disk after each step: a crash at that moment would leave exactly this. */
  const moments: (typeof disk)[] = [];
  const write = (part: Partial<typeof disk>) => moments.push(Object.assign(disk, part) && { ...disk });
  const back = fakeBack({
    'keys.status': () => ({ anthropic: true }),
    'ai.call': async ({ task }: { task: string }) => {
      write({ asked: disk.asked + task });
      return { ok: true, text: 'Done', inTok: 1000, outTok: 1000, searches: 0 };
    },
    'state.load': () => ({ from: 'file', data: JSON.parse(disk.office) as unknown }),
    'state.save': (pieces: string[]) => write({ office: pieces.join('') }) && { ok: true },
    'state.underWay': () => disk.note,
    'state.noteUnderWay': (note: object) => write({ note }) > 0,
  });
  /** Starts the page from what is on disk. */
  async function start() {
    vi.resetModules();
    const { provide } = await import('../actions.js');
    provide({ note: () => {}, freshResult: () => {}, checkReview: () => {} });
    const { S } = await import('./office.js');
    await (await import('./keys.js')).refreshKeys();
    const { assign } = await import('../runner/run.js');
    await (await import('../runner/unfinished.js')).tellUnfinished();
    return { S, assign };
  }
  const { S, assign } = await start();
  S.settings.rates.anthropic = { in: 2, out: 10 };
  const tasks = ['Ann', 'Ben', 'Cleo'];
  for (const name of tasks) assign('01', name);
  await vi.waitFor(() => expect([disk.note, S.settled]).toEqual([{ tasks: [], bills: [] }, []]));
  expect(S.usage.cost).toBeCloseTo(0.036);

  Object.assign(back.answers, { 'state.save': never, 'state.noteUnderWay': never });
  for (const moment of moments) {
    const known = JSON.stringify(moment);
    Object.assign(disk, moment);
    const { S } = await start();
    expect(S.inbox.map(({ task }) => task).toSorted(), known).toEqual(
      tasks.filter((name) => known.includes(name)),
    );
    // The task is on the list, but the AI wasn't asked yet. The cost may be counted or not.
    if (S.inbox.some(({ task, cost }) => cost && !moment.asked.includes(task))) continue;
    const told = S.inbox.reduce((sum, { cost = 0 }) => sum + cost, 0);
    expect(S.usage.cost, known).toBeCloseTo(told);
  }
});

test('a late answer to an earlier list removes nothing that has ended since', async () => {
  vi.resetModules();
  const answers: ((noted: boolean) => void)[] = [];
  fakeBack({ 'state.noteUnderWay': () => new Promise((done) => answers.push(done)) });
  const { S } = await import('./office.js');
  const { noteUnderWay } = await import('./noted.js');
  const [ann, ben] = [{ uid: 'ann' }, { uid: 'ben' }];
  for (const tasks of [[ann], [ann, ben], [ann]]) noteUnderWay({ tasks });
  answers[0]!(true);
  await new Promise((done) => setTimeout(done));
  expect(S.settled).toEqual(['ben']);
});
