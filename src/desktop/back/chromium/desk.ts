import { existsSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { freeFile } from '../../../base/back/free_file.js';
import { PlainError } from '../../../base/core/plain_error.js';
import type { Box, DesktopHost } from '../host.js';
import { personFolders } from './folders.js';

/** Everything that involves the person at the desk, or other programs on their computer. */
export interface Desk {
  openFile: DesktopHost['openFile'];
  saveFile: DesktopHost['saveFile'];
  ask: DesktopHost['ask'];
  /**
   * Asks whether to leave a page that wants to stay. Resolves to the button's number. Returns null if Chromium shows a
   * question of its own instead.
   */
  leave(box: Box): Promise<number> | null;
  notify: DesktopHost['notify'];
  /** Opens an address or a path with the program that the desktop uses for it. */
  open: (target: string) => Promise<void>;
}

type Native = 'alert' | 'confirm' | 'prompt';

/** Uses Chromium's own small dialogs in place of native ones. `show` opens one of them over the window. */
export function personDesk(
  show: (kind: Native, message: string, proposed?: string) => Promise<unknown>,
  open: Desk['open'],
): Desk {
  const desk: Desk = {
    open,
    async openFile({ title, dir, folder, many }) {
      const what = folder
        ? 'Path of the folder:'
        : many
          ? 'Paths of the files, with ; between:'
          : 'Path of the file:';
      const answer = await show('prompt', `${title ?? 'Open'}\n\n${what}`, dir ? join(dir, '/') : '');
      if (typeof answer !== 'string') return [];
      const paths = many ? answer.split(';') : [answer];
      return paths.filter((p) => p.trim() !== '').map((p) => placeOf(p, dir));
    },
    async saveFile({ title, path: proposed, filters }) {
      const path = proposed && placeOf(proposed);
      const answer = await show('prompt', `${title ?? 'Save'}\n\nPath of the file:`, path && untaken(path));
      const typed = typeof answer === 'string' ? answer.trim() : '';
      if (!typed) return null;
      // A typed name without a folder means a file of the proposed type in the proposed folder.
      const ending = filters?.[0]?.extensions[0];
      const chosen = placeOf(typed, path && dirname(path)) + (ending && !extname(typed) ? `.${ending}` : '');
      if (!existsSync(chosen) || !statSync(chosen).isFile()) return chosen;
      const button = await desk.ask({
        message: `"${basename(chosen)}" already exists. Replace it?`,
        detail: 'What that file holds now will be lost.',
        buttons: ['Replace it', 'Pick another name'],
      });
      return button === 0 ? chosen : desk.saveFile({ title, path: chosen, filters });
    },
    async ask({ message, detail, buttons, defaultId = 0, cancelId = buttons.length - 1 }) {
      const text = detail ? `${message}\n\n${detail}` : message;
      if (buttons.length < 2) {
        await show('alert', text);
        return 0;
      }
      if (buttons.length === 2) {
        const yes = cancelId === 0 ? 1 : 0;
        const answer = await show('confirm', `${text}\n\nOK: ${buttons[yes]}\nCancel: ${buttons[1 - yes]}`);
        return answer === true ? yes : 1 - yes;
      }
      const list = buttons.map((b, i) => `${i + 1}  ${b}`).join('\n');
      const answer = Number(await show('prompt', `${text}\n\n${list}`, String(defaultId + 1)));
      return answer >= 1 && answer <= buttons.length ? Math.floor(answer) - 1 : cancelId;
    },
    leave: () => null,
    notify: () => false,
  };
  return desk;
}

/**
 * Turns a typed path into an absolute one. "~" is the home folder. Without a folder, the file is in Documents, not
 * where Pelmora was started.
 */
const placeOf = (typed: string, dir = personFolders().documents): string =>
  resolve(dir, typed.trim().replace(/^~(?=\/|$)/, homedir()));

/**
 * Adds a number to a name that is taken. These dialogs don't show what is in the folder, and Enter means OK in each of
 * them, so an existing file would be replaced too easily.
 */
function untaken(path: string): string {
  const name = basename(path);
  const ending = /(?:\.gcode)?\.\w+$/.exec(name)?.[0] ?? '';
  return freeFile(dirname(path), basename(name, ending), ending);
}

/** For a run without a display: every question gets its safe answer. */
export function emptyDesk(): Desk {
  return {
    openFile: () => Promise.resolve([]),
    saveFile: () => Promise.resolve(null),
    ask: ({ buttons, cancelId }) => Promise.resolve(cancelId ?? buttons.length - 1),
    leave: () => Promise.resolve(1),
    notify: () => false,
    open: (target) =>
      Promise.reject(new PlainError(`There is no display to open ${basename(target) || target} on.`)),
  };
}

/**
 * A question that a test answers in place of a person. The answer is what the method of that name returns, or undefined
 * if the dialog is canceled.
 */
export interface DeskQuestion {
  id: number;
  desk: 'openFile' | 'saveFile' | 'ask' | 'leave' | 'notify' | 'open';
  options: unknown;
}

/** For a run that a test has started. The test answers the questions over Node's channel between the two processes. */
export function testDesk(): Desk {
  const waiting = new Map<number, (answer: unknown) => void>();
  let next = 1;
  process.on('message', (m: { id: number; answer?: unknown }) => {
    waiting.get(m.id)?.(m.answer);
    waiting.delete(m.id);
  });
  // The channel alone must not keep the process alive.
  process.channel?.unref();
  const put = (desk: DeskQuestion['desk'], options: unknown) =>
    new Promise<unknown>((done) => {
      waiting.set(next, done);
      process.send?.({ id: next++, desk, options } satisfies DeskQuestion);
    });
  const button = async (desk: 'ask' | 'leave', box: Box) => {
    const answer = await put(desk, box);
    return typeof answer === 'number' ? answer : (box.cancelId ?? box.buttons.length - 1);
  };
  return {
    openFile: async (o) => ((await put('openFile', o)) ?? []) as string[],
    saveFile: async (o) => ((await put('saveFile', o)) ?? null) as string | null,
    ask: (box) => button('ask', box),
    // If the test was interrupted, nobody is left to answer.
    leave: (box) => (process.connected ? button('leave', box) : Promise.resolve(1)),
    notify(o) {
      const { title, body, silent } = o;
      void put('notify', { title, body, silent }).then((answer) => answer === 'click' && o.onClick?.());
      return true;
    },
    async open(target) {
      await put('open', target);
    },
  };
}
