import { attempt } from '../../../base/page/attempt.js';
import { money } from '../../../base/core/money.js';
import type { Failure } from '../../../base/core/result.js';
import { whyNot } from '../../core/deeds.js';
import { madeAs, type JobExtra } from '../../core/job.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide, type SentBack } from '../actions.js';
import { changed } from '../events.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { IDS } from '../room/agents.js';
import { give } from '../runner/give.js';
import { whoDoes } from '../runner/may_work.js';
import { picFile } from '../runner/pic_file.js';
import { extras } from '../schedule/check.js';
import { S, save } from '../state/office.js';
import { backInBox } from '../view/unsent.js';

const no = (error: string): Failure => ({ ok: false, error });
/** Notes from the web are reused for a day. After that, prices and dates may have changed. */
const NOTES_MS = 86_400_000;

/**
 * The files that a result was made with. There are none after a restart, because attachments are kept in memory
 * only.
 */
export const filesOf = (uid?: string) => (uid && office.keptJob(uid)?.files) || [];

/**
 * Sends the owner's message about a result to the agent, who answers it, or makes a new version of a picture or
 * model. If the agent can't, nothing is started or paid for, and the reason is returned. Which version the
 * change starts from is decided when the job runs.
 */
async function sendBack(
  item: InboxItem,
  feedback: string,
  watch: boolean,
  extra: JobExtra = {},
): Promise<SentBack> {
  const refused = whyNot('change', item);
  if (refused) return no(refused);
  const kind = madeAs(item);
  if (kind === 'text') {
    track('chat');
    return give(
      item.id,
      feedback,
      filesOf(item.uid),
      { kind, threadOf: item.uid, calledOff: () => backInBox(item.uid, feedback) },
      { queued: 'is busy. Your message is next in their queue.', started: 'is working on your reply.' },
    );
  }
  const change = { kind, changes: item.uid, asked: Date.now(), ...extra };
  if (kind === 'picture') {
    const picture = await attempt(picFile(item), "That picture couldn't be read.");
    if (!picture.ok) return no(picture.error ?? '');
    const task = `${feedback}\n\n(Change the attached picture. It was made for: ${item.task.slice(0, 600)})`;
    return give(
      item.id,
      task,
      // The original files go along. A logo that came out wrong can't be corrected without the real one.
      filesOf(item.uid),
      { ...change, for3d: item.for3d },
      { queued: "is busy. It's next in their queue.", started: 'is changing the picture.' },
    );
  }
  const task = `${feedback}\n\n(Original request: ${item.task})`;
  const says = 'is reopening the model to revise it.';
  return give(
    item.id,
    task,
    extra.pieces ? [] : filesOf(item.uid),
    { ...change, from: item.model?.blend, watch },
    { queued: says, started: says },
  );
}

/** Tries a failed task again. Its Inbox entry stays if the agent can't take the task now. */
export function retry(item: InboxItem): void {
  if (item.studio && neighbours.studio?.again) {
    void neighbours.studio.again(item);
    return;
  }
  const job = office.keptJob(item.uid);
  const { task, files, ...extra } = job ?? {
    task: item.task,
    files: filesOf(item.threadOf),
    ...startedWith(item),
  };
  const billedNote = item.cost ? ` The first try may have been billed too (about ${money(item.cost)}).` : '';
  if (!job && item.files.length && !item.threadOf && IDS.includes(item.id)) {
    office.chooseAgent(whoDoes(item.id, extra), task, extra);
    const names = item.files.join(', ');
    const why = "Files aren't kept after Pelmora restarts.";
    office.note(`Attach ${names} again, then click Send. ${why}${billedNote}`, true);
    return;
  }
  const says = `is trying again.${billedNote}`;
  const again = { ...extra, calledOff: () => setInbox([item, ...S.inbox]) };
  const begun = give(item.id, task, files, again, { queued: says, started: says });
  if (!begun.ok) return office.note(begun.error ?? '', true);
  setInbox(S.inbox.filter((other) => other !== item));
  office.showTab('assign');
}

/**
 * What a failed job was started with. Entries from older versions don't have that, so it is taken from a
 * schedule with the same task.
 */
function startedWith({ id, task, from: kept = {}, threadOf, at }: InboxItem): JobExtra {
  const { notes, ...rest } = kept;
  const from = notes && Date.now() - at < NOTES_MS ? kept : rest;
  if (threadOf) return { ...from, threadOf };
  const isBare = Object.keys(from).every((name) => name === 'kind');
  const schedule = isBare && S.schedules.find((one) => one.agent === id && one.task === task);
  return { ...from, ...(schedule && extras(schedule)) };
}

function setInbox(items: InboxItem[]): void {
  S.inbox = items;
  save();
  changed('inbox');
}

provide({ sendBack });
