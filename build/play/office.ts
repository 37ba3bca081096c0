// The whole page of the office on its real files. AI services answer when the game lets them.
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openDataFolder } from '../../src/base/back/data_folder.js';
import { defaults } from '../../src/office/core/defaults.js';
import { MAX_INBOX } from '../../src/office/core/state.js';
import { openStateFile } from '../../src/shell/back/office/state_file.js';
import { openUnderWay } from '../../src/shell/back/office/under_way.js';
import { openPage, type Page } from './office_page.js';
import { Services, wordsIn } from './office_services.js';
import type { Chance, Room } from './play.js';

const START = Date.UTC(2026, 5, 1, 8);
/** In memory, where there is one: the office writes each change at once. */
const DISK = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();
const KEYS = { anthropic: true, openai: true, meshy: true };

export const room: Room = async (chance) => {
  const dir = mkdtempSync(join(DISK, 'play-office-'));
  const data = openDataFolder(() => dir);
  const state = openStateFile(data, () => {});
  const underWay = openUnderWay(data, () => {});
  const wrong: string[] = [];
  let words = 0;
  /** Has to be somewhere. */
  const owned = new Set<string>();
  let removed: string[] = [];
  let keys = KEYS;

  function owns(kind: string): string {
    const word = `${kind}${++words}x`;
    owned.add(word);
    return word;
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

  const services = new Services(underWay, () => page, owns, wrong);
  const back = {
    ...services.calls,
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
    'img.load': () => ({ ok: true, name: 'old.png', mime: 'image/png', data: 'AAAA' }),
    'app.log': (line: string) => wrong.push(`The page failed: ${line}`),
  };
  const rejected = (error: Error) => void wrong.push(`The page failed: ${error.stack}`);
  process.on('unhandledRejection', rejected);
  let page: Page = await openPage(back, { now: START, kept: {} });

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
    async Stop([word, of], click, chance) {
      // A change goes back to the box of its result. That may be removed by now, or hold another one.
      const isTaken = wordsIn(page.offered()).some((one) => one.startsWith('wish'));
      if (of && (isTaken || !owned.has(of))) owned.delete(word!);
      giveUp(wordsIn(page.offered()));
      services.stopsAtOnce = chance.is(0.7);
      await click();
      if (services.stopsAtOnce) hasStopped();
    },
    async 'Cancel queued'(_, click) {
      const queued = wordsIn(JSON.stringify(agents().map(({ queue }) => queue)) + page.offered());
      await click();
      giveUp(queued);
    },
    async 'Bring it back'(_, click) {
      const [word] = wordsIn(page.offered());
      for (const one of [word, services.fileOf.get(word!)]) if (one) owned.add(one);
      await click();
    },
    async 'Try again'([word], click) {
      services.wishes.add(word!);
      await click();
    },
    /** The model is about the picture's own task, but has only the picture. */
    async 'Make it 3D'([word], click) {
      services.wishes.add(word!);
      services.fileOf.delete(word!);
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
        if (!page.find('#vwAsk').value)
          page.type('#vwAsk', `${chance.one(['Shorter', 'Look up postage, too:'])} ${owns('wish')}`);
        services.wishes.add(wordsIn(page.find('#vwAsk').value)[0]!);
        await page.press('Send to agent', '#viewBox');
      }
      await page.press('Close', '#viewBox');
    },
    async 'Send back'(_, click) {
      await click();
      const box = '.entry-feedback:not([hidden]) textarea';
      const word = page.find(box).value || owns('wish');
      page.type(box, word);
      services.wishes.add(word);
      await page.press('Send feedback');
      if (page.find(box)?.value) services.wishes.delete(word);
    },
    async Remove(words, click) {
      removed = words.filter((word) => owned.has(word));
      await click();
      for (const word of removed) owned.delete(word);
    },
    async Undo(_, click) {
      await click();
      for (const word of removed) owned.add(word);
    },
    async Delete(words, click) {
      await click();
      for (const word of words) owned.delete(word);
    },
  };

  return {
    deeds: {
      async give(chance) {
        if (!page.find('#task').value) {
          page.choose('#agentSel', chance.one(['01', '02', '08', '13', '17']));
          page.type('#task', `${chance.one(['Write', 'Look up what medals cost now:'])} ${owns('task')}`);
          if (chance.is(0.3)) await page.drop(`${owns('file')}.png`);
        }
        const [word] = wordsIn(page.find('#task').value);
        const [file] = wordsIn(page.attached().join());
        const offered = wordsIn(page.offered());
        services.wishes.add(word!);
        if (file) services.fileOf.set(word!, file);
        await page.press('Send to agent', '#tab-assign');
        if (!page.find('#task').value) giveUp(offered);
        else services.wishes.delete(word!);
        return `${word} ${file ?? ''} ${page.find('#note').textContent}`;
      },
      async phone(chance) {
        const word = owns('phone');
        services.wishes.add(word);
        const agent = chance.one(['01', '08', '17']);
        const { uid } = (chance.is(0.4) && page.S.inbox.length > 0 && chance.one(page.S.inbox)) || {};
        const { ok, note, error } = await page.fromPhone(
          uid ? { t: 'redo', uid, feedback: word } : { t: 'task', agent, task: word },
        );
        if (!ok) services.wishes.delete(word);
        if (!ok) owned.delete(word);
        return `${word} ${uid ? 'sent back: ' : ''}${note ?? error}`;
      },
      async schedule(chance) {
        if (page.find('#task').value) return 'a task is being written';
        const time = new Date(page.now() + chance.whole(1, 90) * 60_000).toTimeString().slice(0, 5);
        const plan = owns('plan');
        services.wishes.add(plan);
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
        const typedThere = entry?.querySelector('textarea')?.value;
        const words = wordsIn(item ? JSON.stringify([item, typedThere]) : (entry?.textContent ?? ''));
        const times = chance.is(0.1) ? 2 : 1;
        const typed = wordsIn(page.find('#task').value);
        await BUTTONS[name]!(words, () => page.click(button, times), chance);
        // Another task may have taken its place, and Undo there brings it back.
        giveUp(typed);
        return `${name}${times > 1 ? ', twice' : ''} (${words.join(' ')})`;
      },
      async answer(chance) {
        if (services.asked.length === 0) return 'nobody was asked';
        const one = chance.one(services.asked);
        const ends = one.isStopping
          ? ['answers', 'stopped']
          : ['answers', 'answers', 'fails', 'says nothing'];
        const how = chance.one(ends);
        services.answer(one, how);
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
        keys = { ...KEYS, anthropic: chance.is(0.8), openai: chance.is(0.8) };
        page.S.settings.budget = chance.one([0.05, 20, 20]);
        return `${JSON.stringify(keys)}, a limit of $${page.S.settings.budget}`;
      },
      async restart(chance) {
        const isCrash = chance.is(0.5);
        const lost = wordsIn(page.offered() + page.attached().join());
        // A task in the box is kept as its words alone.
        for (const word of wordsIn(page.find('#task').value)) services.looked.delete(word);
        if (isCrash) {
          // Changes are gathered for a moment before they are written, but not what is paid for.
          await page.pass(300);
          if (services.asked[0] && !services.asked[0].isStopping)
            services.answer(services.asked[0], 'answers');
          for (let moments = chance.whole(10, 60); moments > 0; moments--) await Promise.resolve();
        } else page.leave();
        const left = page.end();
        lost.push(...services.leave());
        page = await openPage(back, await left);
        giveUp(lost);
        return isCrash ? 'after a crash' : '';
      },
      async evening() {
        keys = KEYS;
        for (let i = 0; i < 100 && (i < 3 || services.asked.length > 0); i++) {
          for (const one of services.asked) services.answer(one, 'answers');
          await page.pass(20_000);
        }
        const busy = agents().filter(({ state, queue }) => state !== 'idle' || queue.length > 0);
        wrong.push(...busy.map(({ id, state }) => `${id} is still ${state}`));
        return 'everything is answered';
      },
    },
    async faults() {
      const { cost } = page.S.usage;
      if (Math.abs(cost - services.billed) > 1e-6) wrong.push(`Billed $${services.billed}, counted $${cost}`);
      return [...wrong.splice(0), ...missing().map((word) => `Gone: "${word}"`)];
    },
    async close() {
      await page.end();
      process.off('unhandledRejection', rejected);
      rmSync(dir, { recursive: true, force: true });
    },
  };
};
