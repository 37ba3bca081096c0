import { sysText } from '../../../base/core/system_words.js';
import { archiveItem } from '../../core/archive.js';
import { madeBy } from '../../core/made_by.js';
import { MAX_INBOX, MOST_ARCHIVED } from '../../core/state.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { S, save } from '../state/office.js';

let trimBusy = false;

/**
 * Moves the oldest results of a full Inbox to the archive folder. They are removed from the Inbox only after
 * the archive is written.
 */
export async function trimInbox(): Promise<void> {
  const old = S.inbox.slice(MAX_INBOX).slice(-MOST_ARCHIVED);
  if (!old.length || trimBusy) return;
  trimBusy = true;
  const sent = old.map((item) => archiveItem(item, madeBy(item, S.team)));
  const moved = await plm.state
    .archive(sent)
    .then((answer) => answer.ok)
    .catch(() => false);
  trimBusy = false;
  if (moved) {
    // If a follow-up was answered meanwhile, that conversation moved back to the top of the Inbox and stays.
    const archived = new Set(old.filter((item, i) => item.at === sent[i]!.at));
    S.inbox = S.inbox.filter((item) => !archived.has(item));
    changed('inbox');
    if (!S.archivedNote)
      office.note(
        sysText`Your inbox is full, so the oldest results were moved to Documents\\Pelmora\\Inbox archive.`,
      );
    S.archivedNote = true;
  } else {
    if (!S.archiveWarned)
      office.note(
        sysText`Your inbox has over 500 results, and the oldest couldn't be moved to Documents\\Pelmora\\Inbox archive (Windows may be blocking that folder). They're kept for now.`,
        true,
      );
    S.archiveWarned = true;
  }
  save();
}
