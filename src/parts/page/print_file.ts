import type { Result } from '../../base/core/result.js';
import type { ModelResult } from '../../models/core/model.js';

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
 * time and keeps two open, so make files one after another. After a failure or a Stop no folder and no open model
 * remain.
 */
export async function libraryFile(order: LibraryOrder): Promise<Result<ModelResult>> {
  const { design, params = {}, title, name, onStep, signal } = order;
  let blend = '';
  let sid = '';
  let stopStep = (): Promise<unknown> => plm.parts.stop();
  const stop = () => void stopStep().catch(() => {});
  try {
    signal?.throwIfAborted();
    signal?.addEventListener('abort', stop);
    const made = wanted(await plm.parts.newEmpty(title), "A new model couldn't be made.");
    blend = made.files.blend;
    signal?.throwIfAborted();

    onStep?.('Opening the 3D engine…');
    stopStep = () => plm.t3d.editCancel(blend);
    const opened = wanted(await plm.t3d.editOpen(blend), "The model couldn't be opened.");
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
    const { files, preview, size, faces, openEdges } = saved;
    return { ok: true, files, preview, size, faces, openEdges };
  } catch (error) {
    // Whatever these answer, the owner hears of the failure itself.
    if (sid) await plm.t3d.editClose(sid).catch(() => {});
    if (blend) await plm.parts.dropDraft(blend).catch(() => {});
    if (signal?.aborted) return { ok: false, stopped: true, error: 'Stopped.' };
    return { ok: false, error: (error instanceof Error && error.message) || "The file couldn't be made." };
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

function wanted<T extends object>(answer: Result<T>, sorry: string): { ok: true } & T {
  if (!answer.ok) throw new Error(answer.error || sorry);
  return answer;
}
