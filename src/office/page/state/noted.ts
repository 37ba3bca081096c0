import { list, text } from '../../../base/core/read.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import type { UnderWay } from '../../../shell/core/channels.js';
import { S, saving } from './office.js';

type Noted = UnderWay['tasks'][number];
const KINDS = ['tasks', 'bills'] as const;

const now: UnderWay = { tasks: [], bills: [] };
/** It stays noted until what came of it is on disk. A crash in between: `S.settled` tells it from lost work. */
const settling: Record<keyof UnderWay, Noted[]> = { tasks: [], bills: [] };
let last = '';

/**
 * Noted by the back end, and so on disk before any service is asked: the browser writes its own storage only
 * seconds later, and a power cut would take the work away without a word.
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

/** Call it in the same breath as what came of it changes the office: one save takes both to the disk. */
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
  // A later note may name more.
  if (!noted || written !== last) return;
  const named = new Set([...note.tasks, ...note.bills].map(({ uid }) => uid));
  S.settled = S.settled.filter((uid) => named.has(uid));
}

/** What the last run of the page left undone. It counts as settled from now on. */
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
