import { sysText } from '../../base/core/system_words.js';
import { CHIEF } from './desks.js';
import type { JobExtra, JobKind } from './job.js';
import type { InboxItem, TeamEntry } from './state.js';

/** What can be done with an Inbox entry. `change`: the agent answers a message, or does the piece again. */
export type Deed = 'change' | 'retry' | 'approve' | 'report' | 'make3d' | 'phone';

const FAILED = sysText`That task couldn't be finished. Click Try again on your PC.`;

/**
 * Empty, or why an entry doesn't allow it. The Inbox leaves such a button out; who asks from elsewhere gets the
 * sentence.
 */
export function whyNot(deed: Deed, { kind, error, studio, model, pics }: InboxItem): string {
  if (deed === 'retry') return error ? '' : 'That task is done.';
  if (error) return FAILED;
  switch (deed) {
    case 'change':
      // It holds buyers' words, which no AI may read.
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
 * Who does work that was an agent's: the same one, or, when other work is done at that desk by now, whoever does this.
 * Nobody, when the agent has left.
 */
export function workerFor(id: string, kind: JobKind, { team, ids }: Office): string | undefined {
  const does = (one: string) => DOES[kind](team[one]);
  const isHere = ids.includes(id);
  if (isHere ? does(id) : kind !== 'model') return isHere ? id : undefined;
  return [CHIEF, ...ids].find((one) => ids.includes(one) && does(one)) ?? (isHere ? id : undefined);
}

/**
 * Whether it came after the owner had asked for something. One that is dated ahead was made on a computer whose date was
 * wrong: nobody knows when, and it mustn't pass for the newest until that day has come.
 */
export const cameAfter = ({ at }: Pick<InboxItem, 'at'>, asked: number): boolean =>
  at > asked && at <= Date.now();

/**
 * The result that a change starts from, as it is when the change runs: those that were asked for before are in it. Who
 * asks again about the same picture, say from a phone, doesn't see yet what the first change made of it.
 */
export function startOf(
  inbox: readonly InboxItem[],
  { changes, asked = 0 }: JobExtra,
): InboxItem | undefined {
  let item = inbox.find(({ uid }) => uid === changes);
  const gone = new Set<string>();
  for (let uid = changes; uid && !gone.has(uid); uid = item!.uid) {
    gone.add(uid);
    item = inbox.find((one) => one.changeOf === uid && cameAfter(one, asked)) ?? item;
    if (!item) return undefined;
  }
  return item;
}
