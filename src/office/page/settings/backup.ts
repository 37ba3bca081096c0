import { shortDate } from '../../../base/core/dates.js';
import { listed } from '../../../base/core/listed.js';
import { sysText } from '../../../base/core/system_words.js';
import { attempt } from '../../../base/page/attempt.js';
import { h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { office } from '../actions.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { S, saving } from '../state/office.js';
import { isAtWork } from '../state/under_way.js';

export const backupLine = h('p.message', { role: 'status' });
const UNWRITTEN = "Couldn't write the restored office to disk.";
const UNSAVED_MODEL = 'A model in the 3D Workshop has unsaved changes. Save or discard them there first.';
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
    // Name what the backup lacks. An owner who then wipes the old computer would lose it.
    say(
      backupLine,
      `Backup saved: ${answer.path}. Your 3D models and pictures aren't in it: to move to another computer, copy the ` +
        'folder Documents › Pelmora there, too, and the photos that you put into models.',
    );
  } else if (answer.error) say(backupLine, answer.error, 'bad');
}

/**
 * Restores a backup. With `replaces`, the owner always has to confirm, because there is an office here already.
 * Otherwise they are asked only if something would be lost.
 */
export async function restore(line: HTMLElement, { replaces }: { replaces: boolean }): Promise<void> {
  say(line);
  if (neighbours.workshop?.unsaved?.()) return say(line, UNSAVED_MODEL, 'bad');
  const answer = await attempt(plm.app.restore(), FAILED);
  if (!answer.ok) {
    if (answer.error) say(line, answer.error, 'bad');
    return;
  }
  if ((replaces || answer.lost.length > 0) && !(await confirmRestore(answer))) return;
  // Pause saving. Otherwise the office on screen could overwrite the restored one.
  if (!(await saving.prepare())) return say(line, UNWRITTEN, 'bad');
  const done = await attempt(plm.app.putBack(), FAILED);
  if (done.ok) {
    saving.replace();
    location.reload();
    return;
  }
  saving.release();
  say(line, done.error, 'bad');
}

function confirmRestore({ at, lost }: { at?: number | string; lost: string[] }): Promise<boolean> {
  const date = (at && shortDate(new Date(at).getTime())) || 'an earlier date';
  const here = lost.length > 0 ? `: ${listed(lost)}` : '';
  return office.confirm({
    title: 'Replace your office with the backup?',
    text:
      `The backup from ${date} takes the place of what is here now${here}. A copy of that is kept in the app's data ` +
      "folder. Your personalized offers stay, and the backup's are added. " +
      sysText`Your AI keys, AI services, models and spending limits on this PC stay as they are.` +
      (isAtWork() ? ' Work that is under way now ends, and your AI service may bill it all the same.' : ''),
    yes: 'Replace my office',
  });
}
