import { longDate } from '../../../base/core/dates.js';
import { attempt } from '../../../base/page/attempt.js';
import { copyText } from '../../../base/page/clipboard.js';
import { documentName } from '../../core/document_name.js';
import { forYou, othersRead } from '../../core/for_you.js';
import { mdHtml, unmarked } from '../../core/md.js';
import { withoutStraySources } from '../../core/source_marks.js';
import type { InboxItem } from '../../core/state.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { S } from '../state/office.js';

/** A message for the view's message line. It is empty if the owner canceled the save dialog. */
export interface Said {
  text: string;
  bad?: boolean;
}

/**
 * The text to copy or save: the answer without the agent's notes to the owner. A text for others never gets the
 * list of sources. A text for the owner gets it, unless it has separate notes and cites no source.
 */
function workOf(item: InboxItem, text: string): string {
  if (item.kind) return text;
  const { work, notes, isMarked } = forYou(text);
  if (isMarked) return work;
  if (othersRead(item.task, text)) return withoutStraySources(work);
  return !notes || /\[\d{1,2}\]/.test(work) ? work + (neighbours.research?.plainSources(item) ?? '') : work;
}

/** Without these attributes, a table pasted into an email has no lines, and its columns touch. */
const TABLE = '<table border="1" cellpadding="6" style="border-collapse: collapse"';

/** Copies the answer as it looks on the screen, without Markdown's stars and hashes. */
export function copyAnswer(item: InboxItem, text: string): Promise<boolean> {
  const work = workOf(item, text);
  return copyText(unmarked(work), mdHtml(work).replaceAll('<table', TABLE));
}

export async function exportAs(kind: 'docx' | 'pdf', item: InboxItem, text: string): Promise<Said> {
  const work = workOf(item, text);
  const subtitle = [S.settings.biz.name, longDate(item.at)].filter(Boolean).join(' · ');
  const answer = await attempt(
    plm.app.exportDoc(kind, documentName(work, S.settings.biz.name), work, subtitle),
    "Pelmora couldn't save the document. Try again.",
  );
  if (!answer.ok) return { text: answer.error ?? '', bad: true };
  track(`export:${kind}`);
  return { text: `Saved ${answer.path.split(/[\\/]/).pop()}.` };
}

export async function saveAsText(item: InboxItem, words: string): Promise<Said> {
  const work = workOf(item, words);
  const name = documentName(work, S.settings.biz.name);
  const plain = `${unmarked(work, ' | ')}\n`;
  const isCsv = /^```csv\n(?:(?!```)[^])*```$/i.test(work);
  const answer = await attempt(
    // Without the byte order mark, Excel shows "ñ" as "Ã±".
    isCsv ? plm.app.save(`${name}.csv`, `\ufeff${plain}`) : plm.app.save(`${name}.txt`, plain),
    "Pelmora couldn't save the file. Try again.",
  );
  if (answer === true) return { text: 'Saved.' };
  return { text: (answer && !answer.ok && answer.error) || '', bad: true };
}
