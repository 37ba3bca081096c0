import { sysText } from '../../base/core/system_words.js';
import { text } from '../../base/core/read.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { OfficeApi } from '../../office/core/context.js';
import { cameAfter, whyNot } from '../../office/core/deeds.js';
import { provName } from '../../office/core/providers.js';
import { neighbours } from '../../office/page/api.js';
import { shortTitle } from '../../office/core/short_title.js';
import type { InboxItem } from '../../office/core/state.js';
import type { PhoneCalls } from '../core/channels.js';
import type { FromPhone, ToPhone } from '../core/messages.js';
import { printTrouble } from '../../printer/core/printable.js';
import { printable } from '../../printer/page/api.js';
import { itemForPhone, type TroubleOf } from '../core/snapshot.js';

/** Alerts of Print watch are never in the Inbox, so "removed" would be wrong for them. */
const missing = (uid: string): string =>
  uid.startsWith('watch-')
    ? sysText`That was an alert. Open Print watch on your PC to see more.`
    : sysText`That item was removed on your PC.`;

/** `changed` is called when the model's files have been checked. */
export const troubleOf =
  (changed = () => {}): TroubleOf =>
  (model) =>
    printTrouble(model, printable(model, changed));

/** The result of a phone's request: a short note if it was carried out, or why it wasn't. */
type Done = { ok: true; note: string } | { ok: false; error: string };
const yes = (note: string): Done => ({ ok: true, note });
const no = (error: string): Done => ({ ok: false, error });

/**
 * Carries out a phone's request, under the same rules as in the office itself. Returns null if there is nothing to
 * answer.
 */
export async function answerPhone(office: OfficeApi, room: string, msg: FromPhone): Promise<ToPhone | null> {
  const re = msg.i;
  const uid = 'uid' in msg ? text(msg.uid) : '';
  const item = office.S.inbox.find((candidate) => candidate.uid === uid);
  const ack = (done: Done): ToPhone => ({ t: 'ack', ...done, re });
  // When the owner sent the request. It may have been on its way for days.
  const askedAt = Math.min(msg.at ?? Date.now(), Date.now());
  switch (msg.t) {
    case 'get': {
      const fullItem = item
        ? itemForPhone(item, office.S.team, 'whole', troubleOf())
        : neighbours.watch?.told(uid);
      return fullItem ? { t: 'item', item: fullItem, re } : { t: 'error', error: missing(uid), re };
    }
    case 'task':
      return ack(await giveTask(office, text(msg.agent), text(msg.task).trim().slice(0, 8000)));
    case 'want':
      return ack(await sendModel(office, room, item));
    case 'approve':
      return ack(item ? approve(office, item, askedAt) : no(missing(uid)));
    case 'redo':
      return ack(
        item
          ? await sendBack(office, item, text(msg.feedback).trim().slice(0, 4000), askedAt)
          : no(missing(uid)),
      );
    default:
      return null;
  }
}

async function giveTask(office: OfficeApi, id: string, task: string): Promise<Done> {
  if (!office.IDS.includes(id) || !task) return no('Pick an agent and type a task.');
  // If this fails, go by the keys that were known before.
  await office.refreshKeys().catch(() => {});
  const provider = office.provOf(id);
  if (!office.KS[provider])
    return no(sysText`Add your ${provName(provider)} key in Settings on your PC first.`);
  const problem = office.whyNotWork(id, task, []);
  if (problem) return no(problem);
  const name = office.S.team[id]?.name;
  const answer = office.assign(id, task);
  office.note(`From your phone: ${name} got a new task.`);
  return yes(answer === 'queued' ? inQueue(name) : `${name} is on it.`);
}

const inQueue = (name = 'The agent') => `${name} is busy, so it's next in their queue.`;

async function sendModel(office: OfficeApi, room: string, item: InboxItem | undefined): Promise<Done> {
  const blend = item?.kind === '3d' && !whyNot('phone', item) && item.model?.blend;
  if (!blend) return no(sysText`That model was removed on your PC.`);
  const { task, thumb, uid, studio } = item;
  const request = {
    blend,
    title: shortTitle(task),
    thumb,
    uid,
    room,
    src: studio ? 'studio' : 'models',
  } as const;
  const phone = calls<PhoneCalls>('phone');
  const end = office.atWork({
    id: uid,
    by: 'Send to phone',
    state: 'Sending',
    task: () => request.title,
    stop: () => void attempt(phone.stop()),
  });
  const answer = await attempt(phone.send_model(request));
  end();
  return answer.ok
    ? yes('The 3D model is on its way.')
    : no(answer.error || 'Something went wrong. Try again.');
}

function approve(office: OfficeApi, item: InboxItem, asked: number): Done {
  const refused = whyNot('approve', item);
  if (refused) return no(refused);
  if (item.turns?.length && cameAfter(item, asked))
    return no('This has a newer answer by now. Read it, then approve it.');
  item.status = 'approved';
  office.save();
  office.changed('inbox');
  return yes('Approved.');
}

async function sendBack(office: OfficeApi, item: InboxItem, feedback: string, asked: number): Promise<Done> {
  if (!feedback) return no('Say what should change.');
  await office.refreshKeys().catch(() => {});
  const answer = await office.sendBack(item, feedback, false, { asked });
  if (!answer.ok) return no(answer.error || 'Something went wrong. Try again.');
  return yes(answer.queued ? inQueue(answer.by) : `${answer.by} is revising it.`);
}
