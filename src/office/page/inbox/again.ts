import { money } from '../../../base/core/money.js';
import { followUpPrompt } from '../../core/conversation.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide, type OfficeActions } from '../actions.js';
import { changed } from '../events.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { A } from '../room/agents.js';
import { picFile } from '../runner/pic_file.js';
import { extras } from '../schedule/check.js';
import { S, save } from '../state/office.js';

type Answer = ReturnType<OfficeActions['assign']>;

const nameOf = (item: InboxItem): string => S.team[item.id]?.name || 'That agent';

function isHere(item: InboxItem): boolean {
  if (A[item.id]) return true;
  office.note(`${nameOf(item)} isn't in your office anymore.`, true);
  return false;
}

/** Sends the owner's next message in the conversation of a text result; its answer joins the same item. */
export function followUp(item: InboxItem, ask: string): Answer {
  if (!isHere(item)) return 'gone';
  track('chat');
  const answer = office.assign(item.id, ask, office.keptJob(item.uid)?.files ?? [], {
    threadOf: item.uid,
    prompt: followUpPrompt(item, ask),
  });
  if (answer === 'queued')
    office.working(item.id, `${nameOf(item)} is busy. Your message is next in their queue.`);
  if (answer === 'started') office.working(item.id, `${nameOf(item)} is working on your reply.`);
  return answer;
}

export const sendBack: OfficeActions['sendBack'] = (item, feedback, watch, extra) => {
  if (!isHere(item)) return 'gone';
  if (item.kind === 'img') {
    void changePicture(item, feedback);
    return 'revising';
  }
  if (item.kind === '3d') {
    const task = `${feedback}\n\n(Original request: ${item.task})`;
    const answer = office.assign(item.id, task, [], { from: item.model?.blend, watch, ...extra });
    if (answer !== 'gone') office.working(item.id, `${nameOf(item)} is reopening the model to revise it.`);
    return 'revising';
  }
  return followUp(item, feedback);
};

async function changePicture(item: InboxItem, feedback: string): Promise<void> {
  const picture = await picFile(item).catch(() => null);
  const task = `${feedback}\n\n(Change the attached picture. It was made for: ${item.task.slice(0, 600)})`;
  const answer = office.assign(item.id, task, picture?.ok ? [picture.file] : [], { for3d: item.for3d });
  if (answer === 'queued') office.working(item.id, `${nameOf(item)} is busy. It's next in their queue.`);
  if (answer === 'started') office.working(item.id, `${nameOf(item)} is changing the picture.`);
}

/** Tries a failed task again. */
export function retry(item: InboxItem): void {
  if (item.studio && neighbours.studio?.again) {
    drop(item);
    void neighbours.studio.again(item);
    return;
  }
  const job = office.keptJob(item.uid);
  const thread = S.inbox.find(({ uid }) => uid === item.threadOf);
  if (!job && thread && A[item.id]) {
    drop(item);
    followUp(thread, item.task);
    office.showTab('assign');
    return;
  }
  if (!isHere(item)) return;
  const billed = item.cost ? ` The first try may have been billed too (about ${money(item.cost)}).` : '';
  if (!job && item.files.length) {
    office.chooseAgent(item.id, item.task);
    const names = item.files.join(', ');
    const why = "Files aren't kept after Pelmora restarts.";
    office.note(`Attach ${names} again, then click Send. ${why}${billed}`, true);
    return;
  }
  drop(item);
  const schedule = S.schedules.find((one) => one.agent === item.id && one.task === item.task);
  const { task, files, ...extra } = job ?? { task: item.task, files: [], ...(schedule && extras(schedule)) };
  office.assign(item.id, task, files, extra);
  office.showTab('assign');
  office.working(item.id, `${nameOf(item)} is trying again.${billed}`);
}

function drop(item: InboxItem): void {
  S.inbox = S.inbox.filter((other) => other !== item);
  save();
  changed('inbox');
}

provide({ sendBack });
