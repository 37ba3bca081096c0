import { plainly } from '../../base/page/attempt.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Result } from '../../base/core/result.js';
import type { ModelResult } from '../../models/core/model.js';

const BUSY_WAIT = 2000;
const nothing = async () => {};

export interface LibraryOrder {
  /** The Library design's id. */
  design: string;
  /** Its settings; what is missing takes the design's own default. */
  params?: Readonly<Record<string, string | number | boolean>>;
  /** Names the model's folder. */
  title: string;
  /** The design's name, for the progress line. */
  name?: string;
  onStep?: (line: string) => void;
  /** Stops it, unless the file is saved already. */
  signal?: AbortSignal;
}

/**
 * Makes a Library design with its settings into a saved model with a print file. The engine makes one new model at a
 * time and keeps two open: what the owner does there meanwhile only delays it. After a failure or a Stop no folder and
 * no open model remain.
 */
export async function libraryFile(order: LibraryOrder): Promise<Result<ModelResult>> {
  const { design, params = {}, title, name, onStep, signal } = order;
  let blend = '';
  let sid = '';
  let stopStep: () => Promise<unknown> = nothing;
  const stop = () => void stopStep().catch(() => {});
  /** Asks until there is room. What runs in the meantime is the owner's own: a Stop must not end it. */
  const inTurn = async <T extends object>(
    ask: () => Promise<Result<T>>,
    stopIt: typeof stopStep,
    waiting: string,
  ): Promise<Result<T>> => {
    for (;;) {
      signal?.throwIfAborted();
      stopStep = stopIt;
      const answer = await ask();
      if (answer.ok || !answer.busy) return answer;
      stopStep = nothing;
      onStep?.(waiting);
      await new Promise((done) => setTimeout(done, BUSY_WAIT));
    }
  };
  try {
    signal?.throwIfAborted();
    signal?.addEventListener('abort', stop);
    const empty = await inTurn(
      () => plm.parts.newEmpty(title),
      () => plm.parts.stop(),
      'Waiting for another new model to be made…',
    );
    const made = wanted(empty, "A new model couldn't be made.");
    blend = made.files.blend;
    signal?.throwIfAborted();

    onStep?.('Opening the 3D engine…');
    const open = await inTurn(
      () => plm.t3d.editOpen(blend),
      () => plm.t3d.editCancel(blend),
      'Waiting: two models are open in the 3D Workshop. Close one to go on.',
    );
    const opened = wanted(open, "The model couldn't be opened.");
    sid = opened.sid;
    signal?.throwIfAborted();

    onStep?.(name ? `Making ${name}…` : 'Placing the design…');
    stopStep = () => plm.t3d.editCancel(sid);
    const placed = wanted(
      await plm.t3d.editApply(sid, opened.snap, [{ op: 'part', part: design, params, plate: true }]),
      "The design couldn't be made with these settings.",
    );
    signal?.throwIfAborted();

    onStep?.('Saving the print file…');
    const saved = wanted(await plm.t3d.editSave(sid, placed.snap, []), "The file couldn't be saved.");
    const { files, preview, size, faces, openEdges, inTheAir } = saved;
    return { ok: true, files, preview, size, faces, openEdges, inTheAir };
  } catch (error) {
    // Whatever these answer, the owner hears of the failure itself.
    if (sid) await plm.t3d.editClose(sid).catch(() => {});
    if (blend) await plm.parts.dropDraft(blend).catch(() => {});
    if (signal?.aborted) return { ok: false, stopped: true, error: 'Stopped.' };
    return { ok: false, error: plainly(error, "The file couldn't be made.") };
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

function wanted<T extends object>(answer: Result<T>, sorry: string): { ok: true } & T {
  if (!answer.ok) throw new PlainError(answer.error || sorry);
  return answer;
}
