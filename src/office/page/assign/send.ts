import type { Attachment } from '../../../ai/core/request.js';
import type { JobExtra } from '../../core/job.js';
import type { Schedule } from '../../core/state.js';
import { office } from '../actions.js';
import { neighbours } from '../neighbours.js';
import { keyProblem } from '../runner/may_work.js';
import { makeSchedule } from '../schedule/make.js';
import { savedKeys, provOf, refreshKeys } from '../state/keys.js';
import { isUnfilled } from '../../core/library/shapes.js';
import { S } from '../state/office.js';
import { offerBack, offerLast } from './called_off.js';
import { chosenAgent, nameSend } from './choose.js';
import { extraOfTried, triedAgain } from './tried_again.js';
import { allRead, pending, removeFiles } from './files.js';
import { taskSent } from './fill_task.js';
import * as form from './form.js';
import { keepHalfWritten } from './half_written.js';

let sending = false;

/** Sends the task in the form. Clicks and changes while this runs don't affect the task that is being sent. */
export async function send(): Promise<void> {
  if (sending) return;
  sending = true;
  try {
    await sendNow();
  } finally {
    sending = false;
  }
}

async function sendNow(): Promise<void> {
  const id = chosenAgent();
  if (!id) return neighbours.manager?.open();
  const typed = form.taskBox.value;
  const task = typed.trim();
  if (!task) {
    office.note('Type a task first.', true);
    return form.taskBox.focus();
  }
  const [freq, time, dow] = [form.repeat.value, form.time.value, form.weekday.value];
  const meshy = form.asksMeshy();
  const for3d = form.for3d.checked;
  if (!(await allRead())) return;
  const files = [...pending];
  if (files.length === 0 && isUnfilled(task)) {
    office.note('Paste your details at the end of the task first, then click Send.', true);
    return form.taskBox.focus();
  }

  // If this fails, use the result of the last check.
  await refreshKeys().catch(() => {});
  const agent = S.team[id]!;
  const noKey = keyProblem(id);
  if (noKey) {
    office.note(noKey, true);
    return office.openSettings({ provider: provOf(id), hint: noKey });
  }
  if (freq !== 'once') {
    if (files.length)
      return office.note(
        "Scheduled jobs can't carry attachments yet. Put the details in the task text.",
        true,
      );
    makeSchedule({ agent: id, task, freq: freq as Schedule['freq'], time, dow });
    form.repeat.value = 'once';
    nameSend();
    return clear(typed, []);
  }
  const extra: JobExtra = {
    ...extraOfTried(id, task),
    watch: true,
    ...(meshy && { meshy }),
    ...(agent.img && for3d && { for3d }),
  };
  const problem = office.whyNotWork(id, task, files, extra);
  if (problem) return office.note(problem, true);
  if (meshy && !savedKeys.meshy) {
    const hint = 'Add your Meshy key in Settings first (3D Workshop → Meshy API key).';
    office.note(hint, true);
    return office.openSettings({ section: 'meshy', hint });
  }
  const firstSetup = agent.t3d && (await engineMissing());

  const calledOff = () => offerBack({ id, task, files, extra });
  const answer = office.assign(id, task, files, { ...extra, calledOff });
  offerLast();
  office.working(
    id,
    `${agent.name} ${answer === 'queued' ? 'is busy. Task added to their queue.' : doing()}`,
  );
  triedAgain();
  form.for3d.checked = false;
  form.pictureUse.value = 'design';
  clear(typed, files);

  function doing(): string {
    if (firstSetup)
      return "is setting up the 3D engine first (one time, about 400 MB). The build starts as soon as it's ready.";
    if (meshy) return 'is sending the picture to Meshy. Watch it in the 3D Workshop.';
    if (agent.t3d) return 'is opening the 3D Workshop.';
    return agent.img ? 'is making the picture.' : 'is on it.';
  }
}

async function engineMissing(): Promise<boolean> {
  const status = await plm.t3d.status().catch(() => null);
  return status?.found === false;
}

/** Clears what was sent. Text and files that the owner has added since the click stay for the next task. */
function clear(sent: string, files: readonly Attachment[]): void {
  if (form.taskBox.value === sent) taskSent();
  keepHalfWritten();
  removeFiles(files);
}
