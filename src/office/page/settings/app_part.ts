import { sysText } from '../../../base/core/system_words.js';
import { attempt } from '../../../base/page/attempt.js';
import { calls } from '../../../base/page/bridge.js';
import type { ErrreportCalls } from '../../../errreport/core/channels.js';
import type { Result } from '../../../base/core/result.js';
import type { DesignsCalls } from '../../../parts/core/channels.js';
import { h } from '../../../base/page/dom.js';
import { button, say, tick } from '../../../base/page/kit/controls.js';
import { appLine, checkButton, restartButton, sayInApp } from '../frame/update.js';
import { loadedFrom, S } from '../state/office.js';
import { backupLine, backupPart } from './backup.js';
import { forgetPart } from './forget_keys.js';
import { openLicenses } from './licenses.js';
import { bringOver, storeStartUp, storeUpdates } from './store_part.js';
import { WHATS_NEW } from './whats_new.js';

const NOT_KEPT = "Pelmora couldn't save its own settings. Try again, or restart Pelmora.";

const designs = calls<DesignsCalls>('designs');
const errreport = calls<ErrreportCalls>('errreport');

const box = (id: string) => h(`input#${id}`, { type: 'checkbox' });
const tray = box('setTray');
const login = box('setLogin');
const notify = box('setNotify');
const share = box('setShare');
const designUse = box('setDesigns');
const errors = box('setErrors');
const errorsLine = h('p.message', { role: 'status' });
const version = h('span.hint.num');

/**
 * Switches whose setting could be read from the back end. The others must not be saved, because they don't show
 * the real setting.
 */
const readSwitches = new Set<HTMLInputElement>();

export const loginRow = tick(
  login,
  sysText`Start Pelmora in the tray when Windows starts`,
  undefined,
  'switch',
);

export const appPart = [
  tick(
    tray,
    sysText`Keep running in the system tray when I close the window (needed for scheduled jobs)`,
    undefined,
    'switch',
  ),
  loginRow,
  storeStartUp,
  tick(
    notify,
    sysText`Show a Windows notification when an agent finishes while Pelmora is in the background`,
    undefined,
    'switch',
  ),
  h(
    'fieldset.set-group',
    h('legend', 'Help improve Pelmora'),
    h(
      'p.hint',
      'Separate switches, each one your choice. None of them send your text, files, keys, business details or models.',
    ),
    tick(share, 'Usage counts', 'Counts which features are used, such as "a task was sent".', 'switch'),
    tick(
      designUse,
      'Share anonymous design usage',
      'Counts which ready-made designs are put into models.',
      'switch',
    ),
    tick(
      errors,
      'Send error reports to help fix problems',
      'Sends what went wrong inside Pelmora, with names, paths and texts taken out.',
      'switch',
    ),
    errorsLine,
  ),
  h('div.set-group', h('h4', sysText`Your office on this PC`), backupPart, bringOver, backupLine, forgetPart),
  h(
    'div.set-group',
    h(
      'div.row',
      version,
      h('button.link', { type: 'button', onclick: openLicenses }, 'Open-source licenses'),
    ),
    h(
      'details.fold',
      h('summary', "What's new"),
      h(
        'ul.set-news',
        WHATS_NEW.map((news) => h('li', news)),
      ),
    ),
    h(
      'div.row',
      checkButton,
      storeUpdates,
      restartButton,
      button('Save a support report', () => supportReport()),
    ),
    appLine,
  ),
];

export function openAppPart(): void {
  share.checked = S.settings.share === true;
  notify.checked = S.settings.notify !== false;
  void readSwitch(designUse, designs.get(), (answer) => answer.share !== false);
  void readSwitch(errors, errreport.get(), (answer) => {
    say(errorsLine, notYet(answer.unsaved), 'bad');
    return answer.on;
  });
  const prefs = plm.prefs.get().then((prefs) => ({ ok: true as const, ...prefs }));
  void readSwitch(tray, prefs, ({ trayOnClose }) => trayOnClose);
  void readSwitch(login, prefs, (prefs) => prefs.startAtLogin ?? prefs.startWithWindows ?? false);
  void plm.app.info().then((info) => (version.textContent = `Version ${info.version}`));
}

const notYet = (why: string) =>
  why && `Your choice about error reports isn't saved yet, and Pelmora keeps trying. ${why}`;

async function readSwitch<T extends object>(
  box: HTMLInputElement,
  call: Promise<Result<T>>,
  isOn: (answer: T) => boolean,
): Promise<void> {
  readSwitches.delete(box);
  box.disabled = true;
  try {
    const answer = await call;
    if (!answer.ok) return;
    box.checked = isOn(answer);
    readSwitches.add(box);
    box.disabled = false;
  } catch {
    // The feature is missing or doesn't answer: the switch stays disabled.
  }
}

/** Saves the switches. Returns '' or why they couldn't be saved. */
export async function saveAppPart(): Promise<string> {
  S.settings.share = share.checked;
  S.settings.notify = notify.checked;
  const counts = readSwitches.has(designUse)
    ? await attempt<object>(designs.set({ share: designUse.checked }))
    : { ok: true };
  const choice = readSwitches.has(errors)
    ? await errreport.set({ on: errors.checked }).catch(() => null)
    : null;
  const unsaved = choice?.ok ? notYet(choice.unsaved) : '';
  say(errorsLine, unsaved, 'bad');
  const start = login.checked;
  const prefs = { trayOnClose: tray.checked, startWithWindows: start, startAtLogin: start };
  const answer = readSwitches.has(tray) && (await attempt(plm.prefs.set(prefs), NOT_KEPT));
  if (answer && 'ok' in answer) return answer.error || NOT_KEPT;
  return unsaved || ('ok' in counts && counts.ok ? '' : NOT_KEPT);
}

async function supportReport(): Promise<void> {
  const { settings, usage, inbox, schedules } = S;
  const answer = await attempt(
    plm.app.report({
      type: settings.biz.type,
      provider: settings.provider,
      inbox: inbox.length,
      schedules: schedules.length,
      budget: settings.budget,
      spent: Math.round(usage.cost * 100) / 100,
      loadedFrom,
      zoom: devicePixelRatio,
      screen: `${screen.width}x${screen.height}`,
    }),
    "The report couldn't be saved. Try again.",
  );
  if (answer.ok) sayInApp(`Saved to ${answer.path}. Attach it when you contact support.`);
  else sayInApp(answer.error ?? '', true);
}
