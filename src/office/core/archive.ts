import { readable } from './for_you.js';
import type { InboxItem } from './state.js';

/** An old result as it goes into the Inbox archive. */
export interface ArchiveItem {
  at: number;
  agent: string;
  task: string;
  text: string;
}

export function archiveItem(item: InboxItem, agentName: string | undefined): ArchiveItem {
  const turns = item.turns ?? [];
  // The last turn's answer is replaced by the item's text, which has the owner's edits.
  const answers = turns.map((turn, i) => (i === turns.length - 1 ? item.text : turn.answer));
  const text = turns.length
    ? [item.first ?? '', ...turns.map((turn, i) => `**Follow-up:** ${turn.ask}\n\n${answers[i]}`)].join(
        '\n\n',
      )
    : item.text;
  // The files stay in their folder. Name it, because the archived text has no other link to them.
  const folder = (item.model?.dir ?? item.out?.dir)?.split(/[\\/]/).at(-1);
  const files = folder ? `\n\n**Files:** Models › ${folder}` : '';
  return { at: item.at, agent: agentName || item.id, task: item.task, text: readable(text) + files };
}
