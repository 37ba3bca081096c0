import { longDate } from '../../../base/core/dates.js';
import { attempt } from '../../../base/page/attempt.js';
import { copyText } from '../../../base/page/clipboard.js';
import { mdHtml, unmarked } from '../../core/md.js';
import type { InboxItem } from '../../core/state.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { S } from '../state/office.js';

/** What the view's message line says afterwards; a cancelled dialog leaves it empty. */
export interface Said {
  text: string;
  bad?: boolean;
}

const agentOf = (item: InboxItem): string => S.team[item.id]?.name || 'Agent';

function withSources(item: InboxItem, text: string): string {
  return item.kind ? text : text + (neighbours.research?.plainSources(item) ?? '');
}

/** In code, stars and hashes mean something: it goes out to the letter. */
const hasCode = (text: string): boolean => text.includes('```');

/** As it reads on the screen: a customer gets no stars and hashes. */
export function copyAnswer(item: InboxItem, text: string): Promise<boolean> {
  const whole = withSources(item, text);
  return hasCode(whole) ? copyText(whole) : copyText(unmarked(whole), mdHtml(whole));
}

export async function exportAs(kind: 'docx' | 'pdf', item: InboxItem, text: string): Promise<Said> {
  const title = `${agentOf(item)}: ${item.task.replace(/\s+/g, ' ').trim().slice(0, 70)}`;
  const subtitle = [S.settings.biz.name, longDate(item.at)].filter(Boolean).join(' · ');
  const answer = await attempt(
    plm.app.exportDoc(kind, title, withSources(item, text), subtitle),
    "Pelmora couldn't save the document. Try again.",
  );
  if (!answer.ok) return { text: answer.error ?? '', bad: true };
  track(`export:${kind}`);
  return { text: `Saved ${answer.path.split(/[\\/]/).pop()}.` };
}

export async function saveAsText(item: InboxItem, words: string): Promise<Said> {
  const name = agentOf(item).replace(/[^\p{L}\p{N}_]+/gu, '-');
  const day = new Date(item.at || Date.now()).toISOString().slice(0, 10);
  const whole = withSources(item, words);
  const text = `Task: ${item.task}\n\n${hasCode(whole) ? whole : unmarked(whole, ' | ')}\n`;
  const answer = await attempt(
    plm.app.save(`${name}-${day}.txt`, text),
    "Pelmora couldn't save the file. Try again.",
  );
  if (answer === true) return { text: 'Saved.' };
  return { text: (answer && !answer.ok && answer.error) || '', bad: true };
}
