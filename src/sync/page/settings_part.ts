import { shortDay } from '../../base/core/dates.js';
import { sysText } from '../../base/core/system_words.js';
import { $, h } from '../../base/page/dom.js';
import { button, say, tick } from '../../base/page/kit/controls.js';
import type { Result } from '../../base/core/result.js';
import { ANSWERS, questionOf } from '../core/question.js';
import type { SyncState } from '../core/status.js';
import { codeBox } from './code_box.js';
import { mayJoin } from './may_join.js';
import { allowLoading } from './swap.js';
import { newsOf } from './words.js';

const FAILED = { ok: false as const, error: 'Something went wrong. Try again, or restart Pelmora.' };

const syncSwitch = h('input', {
  type: 'checkbox',
  onchange: () => void act(syncSwitch, () => plm.sync.set(syncSwitch.checked)),
});
const news = h('p.message', { role: 'status' });

const codeInput = codeBox('Sync code from your other computer', () => void useCode());
const noCodeButton = button(
  "I don't have the code",
  () => void act(noCodeButton, () => plm.sync.startOver()),
);
const useCodeButton = button('Use this code', () => void useCode());
const codeRow = h('div.row', { hidden: true }, codeInput, useCodeButton, noCodeButton);

const startOverButton = button(sysText`Start over from this PC`, () => void startOver());
const startOverRow = h(
  'div.notice.stack',
  { hidden: true },
  h(
    'p',
    sysText`If this stays for more than a day, start over: this PC sends its office anew. Your other computers then need the new sync code.`,
  ),
  h('div.row', startOverButton),
);

const removedText = { there: h('p'), here: h('p') };
const removedRows = { there: removedRow('there'), here: removedRow('here') };

const syncNowButton = button(
  'Sync now',
  () => void act(syncNowButton, () => allowLoading('unless typing', () => plm.sync.now())),
);
const showCodeButton = button('Show sync code', () => void showCode());
const loadButton = button('Load changes now', () => void loadNow());
const codeShown = h('p.sync-code.num', { hidden: true });

$('#syncSet').append(
  h('legend', 'Sync across computers'),
  h(
    'p.hint',
    sysText`Keeps your team of agents, Inbox, schedules, business details and My shop the same on all your computers, and every file in Documents\\Pelmora up to 250 MB. It's encrypted on this PC with a sync code only your computers have, so nobody else can read it, including us. AI keys and printer access codes aren't synced: enter them once on each computer.`,
  ),
  tick(syncSwitch, sysText`Sync this PC`, undefined, 'switch'),
  news,
  startOverRow,
  removedRows.there,
  removedRows.here,
  h('div.row', syncNowButton, loadButton, showCodeButton),
  codeShown,
  codeRow,
);

plm.sync.onStatus((status) => draw(status));
void refresh();

async function refresh(): Promise<void> {
  const status = await plm.sync.status().catch(() => null);
  if (status) draw(status);
}

function draw(status: SyncState): void {
  const { state, question } = status;
  const isSyncing = state !== 'off' && state !== 'code';
  syncSwitch.checked = status.on;
  const { text, bad } = newsOf(status, clock);
  say(news, text, bad && 'bad');
  // While this office's code is shown, the owner can also type another one to join that office instead.
  codeRow.hidden = state !== 'code' && codeShown.hidden;
  noCodeButton.hidden = state !== 'code';
  syncNowButton.hidden = showCodeButton.hidden = !isSyncing;
  startOverRow.hidden = !status.damaged;
  loadButton.hidden = !status.load;
  if (!isSyncing) codeShown.hidden = true;
  for (const side of ['there', 'here'] as const) {
    removedRows[side].hidden = question?.side !== side;
    if (question?.side === side) removedText[side].textContent = questionOf(question);
  }
}

function clock(ms: number): string {
  const then = new Date(ms);
  const time = then.toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' });
  return then.toDateString() === new Date().toDateString() ? `at ${time}` : `on ${shortDay(ms)} at ${time}`;
}

function removedRow(side: 'there' | 'here'): HTMLElement {
  return h(
    'div.notice.stack',
    { hidden: true },
    removedText[side],
    h(
      'div.row',
      ANSWERS[side].map(([label, choice]) =>
        button(label, (it) => void act(it, () => plm.sync.mass(choice))),
      ),
    ),
  );
}

/**
 * Runs a control's call, then shows the new status, or the error if the call failed. False if it failed or is
 * still running.
 */
async function act(control: HTMLElement, call: () => Promise<Result | object>): Promise<boolean> {
  if (control.ariaBusy) return false;
  control.ariaBusy = 'true';
  const answer = await call().catch(() => FAILED);
  control.ariaBusy = null;
  await refresh();
  const failed = 'ok' in answer && !answer.ok;
  if (failed && 'error' in answer) say(news, String(answer.error), 'bad');
  return !failed;
}

async function useCode(): Promise<void> {
  if (useCodeButton.ariaBusy || !(await mayJoin(codeInput.value))) return;
  if (!(await act(useCodeButton, () => allowLoading('yes', () => plm.sync.join(codeInput.value))))) return;
  codeInput.value = '';
  codeShown.hidden = true;
  await refresh();
}

async function loadNow(): Promise<void> {
  await act(loadButton, () => allowLoading('yes', () => plm.sync.now()));
  if (!loadButton.hidden)
    say(
      news,
      'The changes load by themselves once no agent is at work, no file is attached to a new task, and no 3D model is unsaved.',
    );
}

async function startOver(): Promise<void> {
  if (!(await act(startOverButton, () => plm.sync.startOver()))) return;
  codeShown.hidden = true;
  await showCode();
}

async function showCode(): Promise<void> {
  const answer = await plm.sync.code().catch(() => FAILED);
  if (!answer.ok) return say(news, answer.error, 'bad');
  codeShown.hidden = !codeShown.hidden;
  codeShown.textContent = answer.code;
  await refresh();
}
