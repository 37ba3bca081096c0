import { inside } from '../../base/core/listed.js';
import { attempt } from '../../base/page/attempt.js';
import type { Failure, Result } from '../../base/core/result.js';
import type { ImportedModel } from '../../models/core/channels.js';
import { measuresOf, type ModelResult } from '../../models/core/model.js';
import { hasOpenEdges } from '../core/sheet.js';
import { askImport } from './import_question.js';
import { cancelWaiting, redraw, say, workshop, showResult } from './state.js';
import { isThin } from './view/caches.js';

/** Makes models without an agent, and opens them for editing. */

interface ModelWindow {
  open(uid: string): Promise<Result>;
  /** Closes the open model. Returns false if the owner prefers to keep editing it. */
  leave(): Promise<boolean>;
}
let modelWindow: ModelWindow;
/** Called by window.ts, which knows how to open and close models. Importing it here would be a cycle. */
export function setModelWindow(ways: ModelWindow): void {
  modelWindow = ways;
}

/** Opens a saved model in the editor. */
export const toEdit = (uid: string) => modelWindow.open(uid);

async function addAndOpen(model: ModelResult, task: string, draft: boolean): Promise<Result> {
  const { files, preview } = model;
  const uid = await PLM_MODELS.add({ task, files, preview, ...measuresOf(model), draft });
  return modelWindow.open(uid);
}

/** Shows a message while something takes its time. If `stop` is missing, Stop only ends the waiting, not the work. */
export async function wait<T extends { ok: boolean; error?: string; stopped?: boolean }>(
  text: string,
  work: Promise<T>,
  stop?: () => unknown,
): Promise<T | Failure> {
  let leave: (answer: Failure) => void;
  const left = new Promise<Failure>((resolve) => (leave = resolve));
  const thisTask = { text, stop: stop ?? (() => leave({ ok: false, stopped: true })) };
  // The owner's newest request replaces the one before.
  cancelWaiting();
  workshop.waiting = thisTask;
  say();
  try {
    const answer = await Promise.race([work, left]);
    // No message about work that was stopped because the owner asked for something else.
    if (!answer.ok && (workshop.waiting === thisTask || !answer.stopped)) showResult(answer);
    return answer;
  } finally {
    if (workshop.waiting === thisTask) workshop.waiting = null;
    redraw();
  }
}

/** `name`: the Library design that the new model is for. */
export async function newEmpty(name?: string): Promise<boolean> {
  if (!(await modelWindow.leave())) return false;
  const text = name ? `Getting the plate ready for your ${inside(name)}…` : 'Starting an empty model…';
  const answer = await wait(text, attempt(plm.parts.newEmpty(name)), () => plm.parts.stop());
  return answer.ok && (await addAndOpen(answer, name ?? answer.name, true)).ok;
}

/** Starts a new model from one of the Library's starters, such as a person or a lump of clay. `label` is its name. */
export async function newFrom(starter: string, label?: string): Promise<boolean> {
  // Asks about the open model first. Otherwise the owner would wait for a new figure, only to learn that it costs them
  // their changes.
  if (!(await modelWindow.leave())) return false;
  const answer = await wait('Making it…', attempt(plm.parts.newModel(starter, label)), () =>
    plm.parts.stop(),
  );
  return answer.ok && (await addAndOpen(answer, answer.name, false)).ok;
}

export async function openOwn(options?: { from?: 'downloads' }): Promise<void> {
  const cancel = (token?: string) => plm.models.importCancel(token);
  const first = await wait('Opening your 3D file…', attempt(plm.models.importFile(options)), () => cancel());
  if (!first.ok) return;
  let model: ImportedModel;
  if (first.ask) {
    const answer = await askImport(first);
    if (!answer) return void cancel(first.token);
    const finished = await wait(
      'Opening your 3D file…',
      attempt(plm.models.importFinish(first.token, answer)),
      () => cancel(first.token),
    );
    if (!finished.ok) return;
    model = finished;
  } else model = first;
  const opened = await addAndOpen(model, model.name, false);
  const parts = opened.ok && model.openEdges > 0 ? (workshop.editing?.parts ?? []) : [];
  const sheet = parts.find(({ surface }) => isThin(surface));
  if (sheet) {
    workshop.editing!.choose([sheet.id]);
    return say(
      `${sheet.record.name} has no thickness, so it can't be printed yet. Open "More" on the right, "Add…", and pick "Thicken".`,
      true,
    );
  }
  const torn = parts.find(({ surface }) => hasOpenEdges(surface));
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
  if (opened.ok && !first.ask && model.fmt !== 'blend' && longest < SMALLEST_USUAL)
    say(
      `It's only ${+longest.toFixed(1)} mm big. Was it drawn in inches? Check Keep proportions and type its size with "in", like 2 in.`,
    );
}

/**
 * In millimeters. Few printed things are smaller. A file in inches looks smaller if its numbers are taken for
 * millimeters.
 */
const SMALLEST_USUAL = 10;
