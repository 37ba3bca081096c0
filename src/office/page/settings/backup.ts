import { sysText } from '../../../base/core/system_words.js';
import { attempt } from '../../../base/page/attempt.js';
import { h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { restoredOffice } from '../../core/restored.js';
import { office } from '../actions.js';
import { track } from '../frame/notices.js';
import { rollMonth, S, saving } from '../state/office.js';

export const backupLine = h('p.message', { role: 'status' });
const UNWRITTEN = "Couldn't write the restored office to disk.";
const FAILED = 'Something went wrong. Try again, or restart Pelmora.';

export const backupPart = h(
  'div.row',
  button('Back up my office', () => backUp()),
  button('Restore from a backup', () => restore(backupLine, { replaces: true })),
  button('Open inbox archive', () => plm.state.openArchive()),
);

async function backUp(): Promise<void> {
  say(backupLine);
  const answer = await attempt(plm.app.backup(JSON.stringify(S)), FAILED);
  if (answer.ok) {
    track('backup');
    say(backupLine, `Backup saved: ${answer.path}`);
  } else if (answer.error) say(backupLine, answer.error, 'bad');
}

/** `replaces`: there is an office here that would be gone. */
export async function restore(line: HTMLElement, { replaces }: { replaces: boolean }): Promise<void> {
  say(line);
  const answer = await attempt(plm.app.restore(), FAILED);
  if (!answer.ok) {
    if (answer.error) say(line, answer.error, 'bad');
    return;
  }
  if (replaces && !(await isSure(answer.at))) return;
  rollMonth();
  const error = await putInPlace(() => JSON.stringify(restoredOffice(answer.state, S)));
  if (error) say(line, error, 'bad');
  else location.reload();
}

function isSure(at?: number | string): Promise<boolean> {
  const date = at ? new Date(at).toLocaleString() : 'an earlier date';
  return office.confirm({
    title: 'Replace your office with the backup?',
    text:
      "This office's team, inbox, schedules, business details and My shop are replaced with the backup from " +
      sysText`${date}. Your personalized offers stay, and the backup's are added. Your AI keys, models and spending limits on this PC stay as they are.`,
    yes: 'Replace my office',
  });
}

/** No save of the office on screen may follow the restored one to the disk. */
async function putInPlace(text: () => string): Promise<string> {
  if (!(await saving.prepare())) return UNWRITTEN;
  const rest = await attempt(plm.app.putBack(), FAILED);
  if (rest.ok && plm.state.saveNow(text())) {
    saving.replace();
    return '';
  }
  saving.release();
  return rest.ok ? UNWRITTEN : (rest.error ?? FAILED);
}
