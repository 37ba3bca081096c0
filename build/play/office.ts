// Random tests of the office: the real page and its real files, with AI services that answer only when the game says
// so.
// Everything that the owner writes or pays for contains a unique marker, such as "task12x" or "answer13x". After each
// action the game checks that all these markers still exist somewhere, and that no service was paid twice.
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openDataFolder } from '../../src/base/back/data_folder.js';
import { defaults } from '../../src/office/core/defaults.js';
import { MAX_INBOX } from '../../src/office/core/state.js';
import { openStateFile } from '../../src/shell/back/office/state_file.js';
import { openUnderWay } from '../../src/shell/back/office/under_way.js';
import { openPage, type Page } from './office_page.js';
import { markersIn, Services } from './office_services.js';
import type { Chance, Room } from './play.js';

const START = Date.UTC(2026, 5, 1, 8);
/** A memory disk if there is one, because the office writes a file after each change. */
const DISK = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();
const KEYS = { anthropic: true, openai: true, meshy: true };

export const room: Room = async (chance) => {
  const dir = mkdtempSync(join(DISK, 'play-office-'));
  const data = openDataFolder(() => dir);
  const state = openStateFile(data, () => {});
  const underWay = openUnderWay(data, () => {});
  const faults: string[] = [];
  let markerCount = 0;
  /** Markers of texts that must not get lost, such as "task12x". */
  const markers = new Set<string>();
  let removed: string[] = [];
  let keys = KEYS;

  function newMarker(kind: string): string {
    const marker = `${kind}${++markerCount}x`;
    markers.add(marker);
    return marker;
  }

  const office = defaults(START);
  office.settings.setupDone = true;
  office.team['08']!.t3d = true;
  // With a full Inbox, each new result moves the oldest one to the archive.
  if (chance.is(0.1))
    office.inbox = Array.from({ length: MAX_INBOX }, (_, i) => {
      return { uid: `old${i}`, id: '01', task: 'Write', files: [], text: newMarker('answer'), at: START - i };
    });
  state.saveNow(JSON.stringify(office));
  let archive = '';

  const services = new Services(underWay, () => page, newMarker, faults);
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
    'app.log': (line: string) => faults.push(`The page failed: ${line}`),
  };
  const rejected = (error: Error) => void faults.push(`The page failed: ${error.stack}`);
  process.on('unhandledRejection', rejected);
  let page: Page = await openPage(back, { now: START, kept: {} });

  const agents = () => Object.values(page.A);
  /**
   * The tasks that agents are working on or have queued. A result that an agent is still carrying to the owner isn't
   * counted here, because it is already in the Inbox.
   */
  const work = () => agents().map(({ state, job, queue }) => [state === 'working' && job, queue]);
  const kept = () => JSON.stringify([page.S, work(), page.attached(), page.typed()]) + archive;
  const missing = (places = kept() + page.offered()) =>
    [...markers].filter((marker) => !places.includes(marker));
  /** Called when the owner has given up these texts: they may be lost from now on. */
  function giveUp(given: readonly string[]): void {
    for (const marker of missing(kept())) if (given.includes(marker)) markers.delete(marker);
  }
  /**
   * Checks that the last stopped task can be restored if it was written at this computer. All other stopped tasks may
   * be lost.
   */
  function checkStopped(): void {
    const lost = missing().filter((marker) => !/^(phone|file)/.test(marker));
    faults.push(...lost.map((marker) => `Stopped, and not offered back: "${marker}"`));
    giveUp([...markers]);
  }

  /** What each button does to the markers next to it: a click can remove a text, restore it or send it to a service. */
  const BUTTONS: Record<string, (nearby: string[], click: () => Promise<void>, chance: Chance) => unknown> = {
    async Stop([marker, result], click, chance) {
      // A stopped request for changes returns to the text box of its result. It is lost if the result has been
      // removed, or if the box already contains another request.
      const isTaken = markersIn(page.offered()).some((one) => one.startsWith('wish'));
      if (result && (isTaken || !markers.has(result))) markers.delete(marker!);
      giveUp(markersIn(page.offered()));
      services.stopsAtOnce = chance.is(0.7);
      await click();
      if (services.stopsAtOnce) checkStopped();
    },
    async 'Cancel queued'(_, click) {
      const queued = markersIn(JSON.stringify(agents().map(({ queue }) => queue)) + page.offered());
      await click();
      giveUp(queued);
    },
    async 'Bring it back'(_, click) {
      const [marker] = markersIn(page.offered());
      for (const one of [marker, services.fileOf.get(marker!)]) if (one) markers.add(one);
      await click();
    },
    async 'Try again'([marker], click) {
      services.requested.add(marker!);
      await click();
    },
    /**
     * The 3D model is made for the picture's task, but from the picture alone, without the file attached to the task.
     */
    async 'Make it 3D'([marker], click) {
      services.requested.add(marker!);
      services.fileOf.delete(marker!);
      await click();
    },
    async Reply(_, click, chance) {
      await click();
      if (chance.is(0.4)) {
        await page.press('Edit');
        const editor = page.find('.vw-editor');
        if (!editor.hidden) page.type('.vw-editor', `${editor.value} ${newMarker('edit')}`);
        if (chance.is(0.7)) await page.press('Save edits');
      } else if (!page.find('#viewBox .spinner')) {
        if (!page.find('#vwAsk').value)
          page.type('#vwAsk', `${chance.one(['Shorter', 'Look up postage, too:'])} ${newMarker('wish')}`);
        services.requested.add(markersIn(page.find('#vwAsk').value)[0]!);
        await page.press('Send to agent', '#viewBox');
      }
      await page.press('Close', '#viewBox');
    },
    async 'Send back'(_, click) {
      await click();
      const box = '.entry-feedback:not([hidden]) textarea';
      const marker = page.find(box).value || newMarker('wish');
      page.type(box, marker);
      services.requested.add(marker);
      await page.press('Send feedback');
      if (page.find(box)?.value) services.requested.delete(marker);
    },
    async Remove(nearby, click) {
      removed = nearby.filter((marker) => markers.has(marker));
      await click();
      for (const marker of removed) markers.delete(marker);
    },
    async Undo(_, click) {
      await click();
      for (const marker of removed) markers.add(marker);
    },
    async Delete(nearby, click) {
      await click();
      for (const marker of nearby) markers.delete(marker);
    },
  };

  return {
    actions: {
      async give(chance) {
        if (!page.find('#task').value) {
          page.choose('#agentSel', chance.one(['01', '02', '08', '13', '17']));
          page.type(
            '#task',
            `${chance.one(['Write', 'Look up what medals cost now:'])} ${newMarker('task')}`,
          );
          if (chance.is(0.3)) await page.drop(`${newMarker('file')}.png`);
        }
        const [marker] = markersIn(page.find('#task').value);
        const [file] = markersIn(page.attached().join());
        const offered = markersIn(page.offered());
        services.requested.add(marker!);
        if (file) services.fileOf.set(marker!, file);
        await page.press('Send to agent', '#tab-assign');
        if (!page.find('#task').value) giveUp(offered);
        else services.requested.delete(marker!);
        return `${marker} ${file ?? ''} ${page.find('#note').textContent}`;
      },
      async phone(chance) {
        const marker = newMarker('phone');
        services.requested.add(marker);
        const agent = chance.one(['01', '08', '17']);
        const { uid } = (chance.is(0.4) && page.S.inbox.length > 0 && chance.one(page.S.inbox)) || {};
        const { ok, note, error } = await page.fromPhone(
          uid ? { t: 'redo', uid, feedback: marker } : { t: 'task', agent, task: marker },
        );
        if (!ok) services.requested.delete(marker);
        if (!ok) markers.delete(marker);
        return `${marker} ${uid ? 'sent back: ' : ''}${note ?? error}`;
      },
      async schedule(chance) {
        if (page.find('#task').value) return 'a task is being written';
        const time = new Date(page.now() + chance.whole(1, 90) * 60_000).toTimeString().slice(0, 5);
        const plan = newMarker('plan');
        services.requested.add(plan);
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
        const nearby = markersIn(item ? JSON.stringify([item, typedThere]) : (entry?.textContent ?? ''));
        const times = chance.is(0.1) ? 2 : 1;
        const typed = markersIn(page.find('#task').value);
        await BUTTONS[name]!(nearby, () => page.click(button, times), chance);
        // The click may have put another task into the text box. The old text then comes back only with Undo.
        giveUp(typed);
        return `${name}${times > 1 ? ', twice' : ''} (${nearby.join(' ')})`;
      },
      async answer(chance) {
        if (services.pending.length === 0) return 'nobody was asked';
        const request = chance.one(services.pending);
        const ends = request.isStopping
          ? ['answers', 'stopped']
          : ['answers', 'answers', 'fails', 'says nothing'];
        const how = chance.one(ends);
        services.answer(request, how);
        await page.pass(0);
        if (request.isStopping) checkStopped();
        return `${request.marker} ${how}`;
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
        const lost = markersIn(page.offered() + page.attached().join());
        // After a restart only the text of an unsent task is left, so its web look-up is made and paid for again.
        for (const marker of markersIn(page.find('#task').value)) services.lookedUp.delete(marker);
        if (isCrash) {
          // The office collects changes for a moment before it writes them, but writes paid results at once. The
          // crash comes in the middle of that.
          await page.pass(300);
          if (services.pending[0] && !services.pending[0].isStopping)
            services.answer(services.pending[0], 'answers');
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
        for (let i = 0; i < 100 && (i < 3 || services.pending.length > 0); i++) {
          for (const one of services.pending) services.answer(one, 'answers');
          await page.pass(20_000);
        }
        const busy = agents().filter(({ state, queue }) => state !== 'idle' || queue.length > 0);
        faults.push(...busy.map(({ id, state }) => `${id} is still ${state}`));
        return 'everything is answered';
      },
    },
    async faults() {
      const { cost } = page.S.usage;
      if (Math.abs(cost - services.billed) > 1e-6)
        faults.push(`Billed $${services.billed}, counted $${cost}`);
      return [...faults.splice(0), ...missing().map((marker) => `Gone: "${marker}"`)];
    },
    async close() {
      await page.end();
      process.off('unhandledRejection', rejected);
      rmSync(dir, { recursive: true, force: true });
    },
  };
};
