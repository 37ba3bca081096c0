import { inside } from '../../base/core/listed.js';
import { attempt } from '../../base/page/attempt.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { ImportedModel } from '../../models/core/channels.js';
import { measuresOf, type ModelResult } from '../../models/core/model.js';
import { isTorn } from '../core/sheet.js';
import { askImport } from './import_question.js';
import { dropWaiting, redraw, say, workshop, told } from './state.js';
import { isThin } from './view/caches.js';

/** Models that the owner makes without an agent. They open for editing at once. */

interface Ways {
  open(uid: string): Promise<Result>;
  /** False when the owner would rather go on with the model that is open. */
  leave(): Promise<boolean>;
}
let shopWindow: Ways;
/** The window says how a new model is opened, and how the one before is left. */
export function whenMade(ways: Ways): void {
  shopWindow = ways;
}

/** Opens a saved model in the editor. */
export const toEdit = (uid: string) => shopWindow.open(uid);

async function made(model: ModelResult, task: string, draft: boolean): Promise<Result> {
  const { files, preview } = model;
  const uid = await PLM_MODELS.add({ task, files, preview, ...measuresOf(model), draft });
  return shopWindow.open(uid);
}

/** Runs something that takes a while; the plate stays in view with what happens. What can't be stopped isn't waited for. */
export async function wait<T extends { ok: boolean; error?: string; stopped?: boolean }>(
  text: string,
  work: Promise<T>,
  stop?: () => unknown,
): Promise<T | Failure> {
  let leave: (answer: Failure) => void;
  const left = new Promise<Failure>((resolve) => (leave = resolve));
  const mine = { text, stop: stop ?? (() => leave({ ok: false, stopped: true })) };
  // What was asked for last is what the owner wants.
  dropWaiting();
  workshop.waiting = mine;
  say();
  try {
    const answer = await Promise.race([work, left]);
    // Nobody wants to read of what they left behind.
    if (!answer.ok && (workshop.waiting === mine || !answer.stopped)) told(answer);
    return answer;
  } finally {
    if (workshop.waiting === mine) workshop.waiting = null;
    redraw();
  }
}

/** With a name it is there for one design of the Library. */
export async function newEmpty(name?: string): Promise<boolean> {
  if (!(await shopWindow.leave())) return false;
  const text = name ? `Getting the plate ready for your ${inside(name)}…` : 'Starting an empty model…';
  const answer = await wait(text, attempt(plm.parts.newEmpty(name)), () => plm.parts.stop());
  return answer.ok && (await made(answer, name ?? answer.name, true)).ok;
}

/** From a starter shape. */
export async function newFrom(starter: string, label?: string): Promise<boolean> {
  // Asked before it's made: nobody waits for a figure to hear then that it costs the model they have.
  if (!(await shopWindow.leave())) return false;
  const answer = await wait('Making it…', attempt(plm.parts.newModel(starter, label)), () =>
    plm.parts.stop(),
  );
  return answer.ok && (await made(answer, answer.name, false)).ok;
}

export async function openOwn(options?: { from?: 'downloads' }): Promise<void> {
  const cancel = (token?: string) => plm.models.importCancel(token);
  const first = await wait('Opening your 3D file…', attempt(plm.models.importFile(options)), () => cancel());
  if (!first.ok) return;
  let model: ImportedModel;
  if (first.ask) {
    const answer = await askImport(first);
    if (!answer) return void cancel(first.token);
    const done = await wait(
      'Opening your 3D file…',
      attempt(plm.models.importFinish(first.token, answer)),
      () => cancel(first.token),
    );
    if (!done.ok) return;
    model = done;
  } else model = first;
  const opened = await made(model, model.name, false);
  const parts = opened.ok && model.openEdges > 0 ? (workshop.editing?.parts ?? []) : [];
  const sheet = parts.find(({ surface }) => isThin(surface));
  if (sheet) {
    workshop.editing!.choose([sheet.id]);
    return say(
      `${sheet.record.name} has no thickness, so it can't be printed yet. Open "More" on the right, "Add…", and pick "Thicken".`,
      true,
    );
  }
  const torn = parts.find(({ surface }) => isTorn(surface));
  if (torn) {
    workshop.editing!.choose([torn.id]);
    return say(
      model.broken
        ? `Part of ${torn.record.name} is missing in the file, so it has holes. Download or export it again. To go on with it as it is, pick "Sculpt" above it, then "Close holes" on the right.`
        : `${torn.record.name} has holes in its surface, so it may print wrong. Pick "Sculpt" above it, then "Close holes" on the right.`,
      true,
    );
  }
  const longest = Math.max(...(model.size ?? []));
  if (opened.ok && !first.ask && model.fmt !== 'blend' && longest < TINY)
    say(
      `It's only ${+longest.toFixed(1)} mm big. Was it drawn in inches? Check Keep proportions and type its size with "in", like 2 in.`,
    );
}

/** In mm. Few things that people print are smaller; many files that count in inches look as if they were. */
const TINY = 10;
