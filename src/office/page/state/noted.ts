/**
 * Keeps a file on disk that lists the jobs in progress and the costs they may cause. If Pelmora is closed or crashes, the
 * next start reads the file, shows the lost jobs in the Inbox and counts the costs.
 */
import { list, text } from '../../../base/core/read.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import type { UnderWay } from '../../../shell/core/channels.js';
import { S, saving } from './office.js';

type Noted = UnderWay['tasks'][number];
const KINDS = ['tasks', 'bills'] as const;

const now: UnderWay = { tasks: [], bills: [] };
/**
 * Ended, but still listed in the file until their results are saved. If Pelmora crashes in between, `S.settled`
 * shows that they were not lost.
 */
const settling: Record<keyof UnderWay, Noted[]> = { tasks: [], bills: [] };
let last = '';

/**
 * Replaces the list of jobs or of possible costs. The back end writes it to disk before any service is asked.
 * localStorage would be written only seconds later, so a power cut could lose a paid job without a trace.
 */
export function noteUnderWay(part: Partial<UnderWay>): void {
  for (const kind of KINDS) {
    const next = part[kind];
    if (!next) continue;
    const open = new Set(next.map(({ uid }) => uid));
    const ended = now[kind].filter(({ uid }) => !open.has(uid));
    now[kind] = next;
    settle(kind, ended);
  }
  void put();
}

/**
 * Marks entries as ended. Call it in the same tick as the change that their result makes to the office, so that
 * one save writes both.
 */
function settle(kind: keyof UnderWay, ended: readonly Noted[]): void {
  if (ended.length === 0) return;
  S.settled.push(...ended.map(({ uid }) => uid));
  settling[kind].push(...ended);
  saving.saveThen(() => {
    settling[kind] = settling[kind].filter((one) => !ended.includes(one));
    void put();
  });
}

async function put(): Promise<void> {
  const note = { tasks: [...settling.tasks, ...now.tasks], bills: [...settling.bills, ...now.bills] };
  const written = JSON.stringify(note);
  if (written === last) return;
  last = written;
  const noted = await plm.state.noteUnderWay(note).catch(() => false);
  // If a newer list was sent meanwhile, it may name more entries.
  if (!noted || written !== last) return;
  const named = new Set([...note.tasks, ...note.bills].map(({ uid }) => uid));
  S.settled = S.settled.filter((uid) => named.has(uid));
}

/** Returns the jobs and costs that were open when the page last closed, and marks them as ended. */
export async function leftUnderWay(): Promise<Record<keyof UnderWay, Fields[]>> {
  const noted = await plm.state.underWay().catch((): Fields => ({}));
  const [tasks, bills] = KINDS.map((kind) => {
    const left = list(noted[kind])
      .filter(isRecord)
      .filter(({ uid }) => !S.settled.includes(text(uid)));
    settle(
      kind,
      left.map((one) => ({ ...one, uid: text(one.uid) })),
    );
    return left;
  });
  return { tasks: tasks!, bills: bills! };
}
