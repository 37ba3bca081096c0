// The whole page of the office on its real files. AI services answer when the game lets them.
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { NO_TEXT, type AiRequest, type Attachment } from '../../src/ai/core/request.js';
import { openDataFolder } from '../../src/base/back/data_folder.js';
import { list } from '../../src/base/core/read.js';
import type { Fields } from '../../src/base/core/result.js';
import { defaults } from '../../src/office/core/defaults.js';
import { MAX_INBOX } from '../../src/office/core/state.js';
import { openStateFile } from '../../src/shell/back/office/state_file.js';
import { openUnderWay } from '../../src/shell/back/office/under_way.js';
import { openPage } from './office_page.js';
import type { Chance, Room } from './play.js';

const START = Date.UTC(2026, 5, 1, 8);
/** In memory, where there is one: the office writes each change at once. */
const DISK = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();
const KEYS = { anthropic: true, openai: true };

type Request = AiRequest & { attachments: Attachment[] };
interface Asked {
  request: Request;
  kind: 'text' | 'picture' | 'model';
  /** The words that it is about. */
  word: string;
  /** US dollars, as the office expects it. */
  cost: number;
  isStopping?: boolean;
  end: (answer: object) => void;
}

/** Whatever is written by the owner or paid for has a word of its own in it, by which it is found again. */
const wordsIn = (text: string): string[] =>
  text.match(/(?:task|phone|plan|wish|edit|file|answer)\d+x/g) ?? [];

export const room: Room = async (chance) => {
  const dir = mkdtempSync(join(DISK, 'play-office-'));
  const data = openDataFolder(() => dir);
  const state = openStateFile(data, () => {});
  const underWay = openUnderWay(data, () => {});
  const wrong: string[] = [];
  let words = 0;
  /** Has to be somewhere. */
  const owned = new Set<string>();
  /** Was sent by the owner, and no service has been asked since. */
  const wishes = new Set<string>();
  const fileOf = new Map<string, string>();
  let removed: string[] = [];
  let asked: Asked[] = [];
  let billed = 0;
  let keys = KEYS;
  let stopsAtOnce = true;

  function owns(kind: string): string {
    const word = `${kind}${++words}x`;
    owned.add(word);
    return word;
  }

  function ask(request: Request, kind: Asked['kind'] = 'text'): Promise<object> {
    const about = wordsIn(request.task).filter((word) => !/^(file|answer|edit)/.test(word));
    // A message comes after its conversation, and before what a picture or model was made for.
    const word = about.at(kind === 'text' ? -1 : 0)!;
    if (!wishes.delete(word)) wrong.push(`Asked again without the owner's wish: "${word}"`);
    const file = fileOf.get(word);
    if (file && !request.attachments.some(({ name }) => name.startsWith(file)))
      wrong.push(`Asked without "${file}"`);
    const bills = list(underWay.read().bills) as Fields[];
    const bill = bills.find(({ job }) => job === request.jobId);
    if (!bill) wrong.push(`Asked before its price was noted: "${word}"`);
    return new Promise((end) => {
      asked.push({ request, kind, word, cost: Number(bill?.cost), end });
    });
  }

  /** A build tells by and by what it costs. */
  async function build(request: Request): Promise<object> {
    const { jobId } = request;
    const tell = (news: object) => page.tell('t3d.onProgress', { jobId, ...news });
    const first = 0.2;
    tell({ type: 'usage', cost: first, mayCost: 0.3 });
    billed += first;
    void ask(request, 'model').then((end) => {
      const { ok, text, cost, ...more } = end as { ok: boolean; text: string; cost: number };
      const files = { blend: `${text}.blend`, dir: text };
      tell({
        ...more,
        type: ok ? 'done' : 'error',
        summary: text,
        files: ok ? files : null,
        cost: first + cost,
      });
    });
    return { ok: true };
  }

  function answer(one: Asked, how: string): void {
    asked = asked.filter((other) => other !== one);
    const cost = how === 'fails' || how === 'stopped' ? 0 : one.cost;
    billed += cost;
    const perToken = page.S.settings.rates[one.request.provider]!.in / 1e6;
    const used = one.kind === 'text' ? { inTok: cost / perToken, outTok: 0, searches: 0 } : { cost };
    if (how === 'answers') {
      const text = owns('answer');
      one.end({ ok: true, text, images: [{ path: `${text}.png`, mime: 'image/png', data: '' }], ...used });
    } else if (how === 'says nothing' && one.kind !== 'model')
      one.end({ ok: true, text: NO_TEXT, images: [], ...used });
    else one.end({ ok: false, stopped: how === 'stopped', error: 'Overloaded.', ...used });
  }

  function stop(jobId: string): void {
    const one = asked.find(({ request }) => request.jobId === jobId);
    if (one) one.isStopping = true;
    if (one && stopsAtOnce) answer(one, 'stopped');
  }

  const office = defaults(START);
  office.settings.setupDone = true;
  office.team['08']!.t3d = true;
  // So many that the oldest go to the archive.
  if (chance.is(0.1))
    office.inbox = Array.from({ length: MAX_INBOX }, (_, i) => {
      return { uid: `old${i}`, id: '01', task: 'Write', files: [], text: owns('answer'), at: START - i };
    });
  state.saveNow(JSON.stringify(office));
  let archive = '';

  const back = {
    'state.load': () => state.load(),
    'state.save': (pieces: string[]) => state.save(pieces).then(() => ({ ok: true })),
    'state.saveNow': (whole: string) => [state.saveNow(whole)].length > 0,
    'state.damaged': () => [],
    'state.underWay': () => underWay.read(),
    'state.noteUnderWay': (now: unknown) => underWay.write(now),
    'state.archive': (items: object[]) => ({ ok: (archive += JSON.stringify(items)) !== '' }),
    'keys.status': () => keys,
    'keys.trouble': () => '',
    'phone.list': () => [],
    'ai.call': (request: Request) => ask(request),
    'ai.stop': stop,
    'img.generate': (request: Request) => ask(request, 'picture'),
    'img.stop': stop,
    't3d.run': build,
    't3d.stop': stop,
    'img.load': () => ({ ok: true, name: 'old.png', mime: 'image/png', data: 'AAAA' }),
    'app.log': (line: string) => wrong.push(`The page failed: ${line}`),
  };
  const rejected = (error: Error) => void wrong.push(`The page failed: ${error.stack}`);
  process.on('unhandledRejection', rejected);
  let page = await openPage(back, { now: START, kept: {} });

  const agents = () => Object.values(page.A);
  /** What an agent carries to the owner is in the Inbox already. */
  const work = () => agents().map(({ state, job, queue }) => [state === 'working' && job, queue]);
  const kept = () => JSON.stringify([page.S, work(), page.attached(), page.typed()]) + archive;
  const missing = (places = kept() + page.offered()) => [...owned].filter((word) => !places.includes(word));
  /** The owner has given these up: they needn't be anywhere any more. */
  function giveUp(given: readonly string[]): void {
    for (const word of missing(kept())) if (given.includes(word)) owned.delete(word);
  }
  /** Only the last task that was stopped is offered back, and only if it was written at the desk. */
  function hasStopped(): void {
    const lost = missing().filter((word) => !/^(phone|file)/.test(word));
    wrong.push(...lost.map((word) => `Stopped, and not offered back: "${word}"`));
    giveUp([...owned]);
  }

  /** What a click on a button means for the words that it is about. */
  const BUTTONS: Record<string, (words: string[], click: () => Promise<void>, chance: Chance) => unknown> = {
    async Stop(_, click, chance) {
      giveUp(wordsIn(page.offered()));
      stopsAtOnce = chance.is(0.7);
      await click();
      if (stopsAtOnce) hasStopped();
    },
    async 'Cancel queued'(_, click) {
      const queued = wordsIn(JSON.stringify(agents().map(({ queue }) => queue)) + page.offered());
      await click();
      giveUp(queued);
    },
    async 'Bring it back'(_, click) {
      const [word] = wordsIn(page.offered());
      for (const one of [word, fileOf.get(word!)]) if (one) owned.add(one);
      await click();
    },
    async 'Try again'([word], click) {
      wishes.add(word!);
      await click();
    },
    async Reply(_, click, chance) {
      await click();
      if (chance.is(0.4)) {
        await page.press('Edit');
        const editor = page.find('.vw-editor');
        if (!editor.hidden) page.type('.vw-editor', `${editor.value} ${owns('edit')}`);
        if (chance.is(0.7)) await page.press('Save edits');
      } else if (!page.find('#viewBox .spinner')) {
        if (!page.find('#vwAsk').value) page.type('#vwAsk', `Now ${owns('wish')}`);
        wishes.add(wordsIn(page.find('#vwAsk').value)[0]!);
        await page.press('Send to agent', '#viewBox');
      }
      await page.press('Close', '#viewBox');
    },
    async 'Send back'(_, click) {
      await click();
      const box = '.entry-feedback:not([hidden]) textarea';
      const word = page.find(box).value || owns('wish');
      page.type(box, word);
      wishes.add(word);
      await page.press('Send feedback');
      // Not taken: it isn't kept there for long.
      if (page.find(box)?.value) for (const all of [owned, wishes]) all.delete(word);
    },
    async Remove(words, click) {
      removed = words.filter((word) => owned.has(word));
      await click();
      giveUp(removed);
    },
    async Undo(_, click) {
      await click();
      for (const word of removed) owned.add(word);
    },
    async Delete(words, click) {
      await click();
      giveUp(words);
    },
  };

  return {
    deeds: {
      async give(chance) {
        if (!page.find('#task').value) {
          page.choose('#agentSel', chance.one(['01', '02', '08', '13', '17']));
          page.type('#task', `Write ${owns('task')}`);
          if (chance.is(0.3)) await page.drop(`${owns('file')}.png`);
        }
        const [word] = wordsIn(page.find('#task').value);
        const [file] = wordsIn(page.attached().join());
        const offered = wordsIn(page.offered());
        wishes.add(word!);
        if (file) fileOf.set(word!, file);
        await page.press('Send to agent', '#tab-assign');
        if (!page.find('#task').value) giveUp(offered);
        else wishes.delete(word!);
        return `${word} ${file ?? ''} ${page.find('#note').textContent}`;
      },
      async phone(chance) {
        const task = owns('phone');
        wishes.add(task);
        const { ok, note, error } = await page.fromPhone({
          t: 'task',
          agent: chance.one(['01', '08', '17']),
          task,
        });
        if (!ok) wishes.delete(task);
        if (!ok) owned.delete(task);
        return `${task} ${note ?? error}`;
      },
      async schedule(chance) {
        if (page.find('#task').value) return 'a task is being written';
        const time = new Date(page.now() + chance.whole(1, 90) * 60_000).toTimeString().slice(0, 5);
        const plan = owns('plan');
        wishes.add(plan);
        page.choose('#agentSel', chance.one(['01', '08', '17']));
        page.type('#task', plan);
        page.choose('#repeat', 'daily');
        page.choose('[aria-label="Time"]', time);
        await page.press('Save schedule');
        return `${plan} at ${time}`;
      },
      async press(chance) {
        const names = Object.keys(BUTTONS).filter((name) => page.buttons(name).length > 0);
        if (names.length === 0) return 'nothing';
        const name = chance.one(names);
        const button = chance.one(page.buttons(name));
        const entry = button.closest<HTMLElement>('li');
        const item = page.S.inbox.find(({ uid }) => uid === entry?.dataset.uid);
        const words = wordsIn(item ? JSON.stringify(item) : (entry?.textContent ?? ''));
        const times = chance.is(0.1) ? 2 : 1;
        const typed = wordsIn(page.find('#task').value);
        await BUTTONS[name]!(words, () => page.click(button, times), chance);
        // Another task may have taken its place, and Undo there brings it back.
        giveUp(typed);
        return `${name}${times > 1 ? ', twice' : ''} (${words.join(' ')})`;
      },
      async answer(chance) {
        if (asked.length === 0) return 'nobody was asked';
        const one = chance.one(asked);
        const ends = one.isStopping
          ? ['answers', 'stopped']
          : ['answers', 'answers', 'fails', 'says nothing'];
        const how = chance.one(ends);
        answer(one, how);
        await page.pass(0);
        if (one.isStopping) hasStopped();
        return `${one.word} ${how}`;
      },
      async wait(chance) {
        const isAway = chance.is(0.5);
        const seconds = chance.whole(1, isAway ? 3600 : 60);
        if (isAway) await page.hide(true);
        await page.pass(seconds * 1000);
        if (chance.is(0.8)) await page.hide(false);
        return `${seconds} s ${isAway ? 'with the window closed' : ''}`;
      },
      async settings(chance) {
        keys = { anthropic: chance.is(0.8), openai: chance.is(0.8) };
        page.S.settings.budget = chance.one([0.05, 20, 20]);
        return `${JSON.stringify(keys)}, a limit of $${page.S.settings.budget}`;
      },
      async restart(chance) {
        const isCrash = chance.is(0.5);
        const lost = wordsIn(page.offered() + page.attached().join());
        if (isCrash) {
          // Changes are gathered for a moment before they are written, but not what is paid for.
          await page.pass(300);
          if (asked[0] && !asked[0].isStopping) answer(asked[0], 'answers');
          for (let moments = chance.whole(10, 60); moments > 0; moments--) await Promise.resolve();
        } else page.leave();
        const left = page.end();
        for (const { cost, isStopping, word } of asked) {
          billed += cost;
          if (isStopping) lost.push(word, fileOf.get(word) ?? '');
        }
        asked = [];
        fileOf.clear();
        page = await openPage(back, await left);
        giveUp(lost);
        return isCrash ? 'after a crash' : '';
      },
      async evening() {
        keys = KEYS;
        for (let i = 0; i < 100 && (i < 3 || asked.length > 0); i++) {
          for (const one of asked) answer(one, 'answers');
          await page.pass(20_000);
        }
        const busy = agents().filter(({ state, queue }) => state !== 'idle' || queue.length > 0);
        wrong.push(...busy.map(({ id, state }) => `${id} is still ${state}`));
        return 'everything is answered';
      },
    },
    async faults() {
      const { cost } = page.S.usage;
      if (Math.abs(cost - billed) > 1e-6) wrong.push(`Billed $${billed}, counted $${cost}`);
      return [...wrong.splice(0), ...missing().map((word) => `Gone: "${word}"`)];
    },
    async close() {
      await page.end();
      process.off('unhandledRejection', rejected);
      rmSync(dir, { recursive: true, force: true });
    },
  };
};
