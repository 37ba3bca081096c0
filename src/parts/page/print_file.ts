import { plainly } from '../../base/page/attempt.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { Result } from '../../base/core/result.js';
import type { ModelResult } from '../../models/core/model.js';

const BUSY_WAIT = 2000;
const nothing = async () => {};

export interface LibraryOrder {
  /** The Library design's id. */
  design: string;
  /** The design's settings. Missing ones get the design's defaults. */
  params?: Readonly<Record<string, string | number | boolean>>;
  /** The title for the model's folder. */
  title: string;
  /** The design's name, for the progress line. */
  name?: string;
  onStep?: (line: string) => void;
  /** Stops the work, unless the file is already saved. */
  signal?: AbortSignal;
}

/**
 * Makes a Library design with these settings and saves it as a model with a print file. Only one new model can be
 * made at a time, and only two can be open, so this may have to wait for the owner's own models. After a failure or a
 * Stop, no folder and no open model are left.
 */
export async function libraryFile(order: LibraryOrder): Promise<Result<ModelResult>> {
  const { design, params = {}, title, name, onStep, signal } = order;
  let blend = '';
  let sid = '';
  let stopStep: () => Promise<unknown> = nothing;
  const stop = () => void stopStep().catch(() => {});
  /**
   * Repeats a call until there is room for another model. While it waits, a Stop must not end anything, because what
   * is running then belongs to the owner.
   */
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
    const made = unwrap(empty, "A new model couldn't be made.");
    blend = made.files.blend;
    signal?.throwIfAborted();

    onStep?.('Opening the 3D engine…');
    const open = await inTurn(
      () => plm.t3d.editOpen(blend),
      () => plm.t3d.editCancel(blend),
      'Waiting: two models are open in the 3D Workshop. Close one to go on.',
    );
    const opened = unwrap(open, "The model couldn't be opened.");
    sid = opened.sid;
    signal?.throwIfAborted();

    onStep?.(name ? `Making ${name}…` : 'Placing the design…');
    stopStep = () => plm.t3d.editCancel(sid);
    const placed = unwrap(
      await plm.t3d.editApply(sid, opened.snap, [{ op: 'part', part: design, params, plate: true }]),
      "The design couldn't be made with these settings.",
    );
    signal?.throwIfAborted();

    onStep?.('Saving the print file…');
    const saved = unwrap(await plm.t3d.editSave(sid, placed.snap, []), "The file couldn't be saved.");
    const { files, preview, size, faces, openEdges, inTheAir } = saved;
    return { ok: true, files, preview, size, faces, openEdges, inTheAir };
  } catch (error) {
    // Ignore errors of the clean-up. The owner has to read about the original one.
    if (sid) await plm.t3d.editClose(sid).catch(() => {});
    if (blend) await plm.parts.dropDraft(blend).catch(() => {});
    if (signal?.aborted) return { ok: false, stopped: true, error: 'Stopped.' };
    return { ok: false, error: plainly(error, "The file couldn't be made.") };
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

function unwrap<T extends object>(answer: Result<T>, sorry: string): { ok: true } & T {
  if (!answer.ok) throw new PlainError(answer.error || sorry);
  return answer;
}
