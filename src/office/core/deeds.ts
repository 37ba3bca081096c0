import { sysText } from '../../base/core/system_words.js';
import { CHIEF } from './desks.js';
import type { JobExtra, JobKind } from './job.js';
import type { InboxItem, TeamEntry } from './state.js';

/**
 * What the owner can do with a result. `change` sends the agent a message, and they answer it or make a new
 * version.
 */
export type Deed = 'change' | 'retry' | 'approve' | 'report' | 'make3d' | 'phone';

const FAILED = sysText`That task couldn't be finished. Click Try again on your PC.`;

/**
 * Returns why this can't be done with a result, or '' if it can. The Inbox then leaves out the button, and a
 * phone shows the message.
 */
export function whyNot(deed: Deed, { kind, error, studio, model, pics }: InboxItem): string {
  if (deed === 'retry') return error ? '' : 'That task is done.';
  if (error) return FAILED;
  switch (deed) {
    case 'change':
      // These results contain buyers' words, which no AI may read.
      if (kind === 'biz') return sysText`That can't be sent back. It goes on by its own buttons on your PC.`;
      return studio
        ? sysText`That was made in the 3D Studio. Click Make another on your PC to change it.`
        : '';
    case 'report':
      return kind === 'biz' ? 'No AI answer stands in there.' : '';
    case 'make3d':
      return kind === 'img' ? '' : "That isn't a picture.";
    case 'phone':
      if (kind === '3d') return model?.blend ? '' : sysText`That model was removed on your PC.`;
      return kind === 'img' && pics?.length ? '' : 'There is no file to send.';
    default:
      return '';
  }
}

interface Office {
  team: Readonly<Record<string, TeamEntry>>;
  ids: readonly string[];
}

const DOES: Record<JobKind, (agent?: TeamEntry) => boolean> = {
  text: (agent) => !(agent?.t3d || agent?.img),
  picture: (agent) => agent?.img === true,
  model: (agent) => agent?.t3d === true,
  managed: () => true,
};

/**
 * The agent who does work of this kind that was given to `id`: the same agent, or another one if `id` now has a
 * different role. Returns undefined if the agent has left the office, except for 3D models: another 3D designer
 * can take these over.
 */
export function workerFor(id: string, kind: JobKind, { team, ids }: Office): string | undefined {
  const does = (one: string) => DOES[kind](team[one]);
  const isHere = ids.includes(id);
  if (isHere ? does(id) : kind !== 'model') return isHere ? id : undefined;
  return [CHIEF, ...ids].find((one) => ids.includes(one) && does(one)) ?? (isHere ? id : undefined);
}

/**
 * Whether a result was made after the owner had asked for something. A date in the future comes from a computer
 * with a wrong clock. Nobody knows when such a result was made, so it doesn't count as newer until that day has
 * come.
 */
export const cameAfter = ({ at }: Pick<InboxItem, 'at'>, asked: number): boolean =>
  at > asked && at <= Date.now();

/**
 * The result that a change starts from. It is looked up when the job runs, so that changes build on each other:
 * if the owner asks for a second change before the first one is done, the second starts from the first's result.
 */
export function startOf(
  inbox: readonly InboxItem[],
  { changes, asked = 0 }: JobExtra,
): InboxItem | undefined {
  let item = inbox.find(({ uid }) => uid === changes);
  const visited = new Set<string>();
  for (let uid = changes; uid && !visited.has(uid); uid = item!.uid) {
    visited.add(uid);
    item = inbox.find((one) => one.changeOf === uid && cameAfter(one, asked)) ?? item;
    if (!item) return undefined;
  }
  return item;
}
