import { attempt } from '../../../base/page/attempt.js';
import { money } from '../../../base/core/money.js';
import type { Failure } from '../../../base/core/result.js';
import { whyNot, workerFor } from '../../core/deeds.js';
import type { AgentJob, JobExtra } from '../../core/job.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide, type SentBack } from '../actions.js';
import { changed } from '../events.js';
import { track } from '../frame/notices.js';
import { neighbours } from '../neighbours.js';
import { IDS } from '../room/agents.js';
import { picFile } from '../runner/pic_file.js';
import { extras } from '../schedule/check.js';
import { S, save } from '../state/office.js';

const no = (error: string): Failure => ({ ok: false, error });
/** Attachments go with the page. */
export const filesOf = (uid?: string) => (uid && office.keptJob(uid)?.files) || [];
const nameOf = (id: string): string => S.team[id]?.name || 'That agent';

/** Gives an agent more to do about an entry, under the rules of a new task. */
function handOver(
  item: InboxItem,
  task: string,
  files: AgentJob['files'],
  extra: JobExtra,
  says: { queued: string; started: string },
): SentBack {
  const id = workerFor(item, { team: S.team, ids: IDS });
  const problem = id
    ? office.whyNotWork(id, task, files, extra)
    : `${nameOf(item.id)} isn't in your office anymore.`;
  if (!id || problem) return no(problem);
  const queued = office.assign(id, task, files, extra) === 'queued';
  office.working(id, `${nameOf(id)} ${queued ? says.queued : says.started}`);
  return { ok: true, queued, by: nameOf(id) };
}

/**
 * The agent answers the owner's next message about a text, or does a picture or model again. Nothing is begun, and
 * nothing paid for, when that isn't possible.
 */
async function sendBack(
  item: InboxItem,
  feedback: string,
  watch: boolean,
  extra: JobExtra = {},
): Promise<SentBack> {
  const refused = whyNot('change', item);
  if (refused) return no(refused);
  if (item.kind === 'img') {
    const picture = await attempt(picFile(item), "That picture couldn't be read.");
    if (!picture.ok) return no(picture.error ?? "That picture couldn't be read.");
    const task = `${feedback}\n\n(Change the attached picture. It was made for: ${item.task.slice(0, 600)})`;
    return handOver(
      item,
      task,
      [picture.file],
      { for3d: item.for3d },
      {
        queued: "is busy. It's next in their queue.",
        started: 'is changing the picture.',
      },
    );
  }
  if (item.kind === '3d') {
    const task = `${feedback}\n\n(Original request: ${item.task})`;
    const job = { t3d: true, from: item.model?.blend, watch, ...extra };
    const says = 'is reopening the model to revise it.';
    return handOver(item, task, [], job, { queued: says, started: says });
  }
  track('chat');
  return handOver(
    item,
    feedback,
    filesOf(item.uid),
    { threadOf: item.uid },
    {
      queued: 'is busy. Your message is next in their queue.',
      started: 'is working on your reply.',
    },
  );
}

/** Tries a failed task again. The failure stays until that has begun. */
export function retry(item: InboxItem): void {
  if (item.studio && neighbours.studio?.again) {
    drop(item);
    void neighbours.studio.again(item);
    return;
  }
  const job = office.keptJob(item.uid);
  const billed = item.cost ? ` The first try may have been billed too (about ${money(item.cost)}).` : '';
  if (!job && item.files.length && !item.threadOf && S.team[item.id] && IDS.includes(item.id)) {
    office.chooseAgent(item.id, item.task);
    const names = item.files.join(', ');
    const why = "Files aren't kept after Pelmora restarts.";
    office.note(`Attach ${names} again, then click Send. ${why}${billed}`, true);
    return;
  }
  const { task, files, ...extra } = job ?? {
    task: item.task,
    files: filesOf(item.threadOf),
    ...startedWith(item),
  };
  // Its kind says what came of it, and nothing did: who had the job has it again.
  const says = `is trying again.${billed}`;
  const begun = handOver({ ...item, kind: undefined }, task, files, extra, { queued: says, started: says });
  if (!begun.ok) return office.note(begun.error ?? '', true);
  drop(item);
  office.showTab('assign');
}

/** Versions before kept no more of a failure than its task. */
function startedWith({ id, task, from, threadOf }: InboxItem): JobExtra {
  if (from || threadOf) return { ...from, ...(threadOf && { threadOf }) };
  const schedule = S.schedules.find((one) => one.agent === id && one.task === task);
  return schedule ? extras(schedule) : {};
}

function drop(item: InboxItem): void {
  S.inbox = S.inbox.filter((other) => other !== item);
  save();
  changed('inbox');
}

provide({ sendBack });
