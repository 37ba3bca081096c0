import { attempt } from '../../base/page/attempt.js';
import type { SlicerAnswer, SlicerRequest } from '../../editor/core/channels.js';

declare global {
  interface WindowEventMap {
    'plm-slicer': CustomEvent<{ ok: boolean; name?: string }>;
    'plm-printfile': CustomEvent<{ kept: boolean }>;
  }
}

/** Hands a model to the owner's slicer and tells the first-print guide what came of it. */
export async function handOver(request: SlicerRequest): Promise<SlicerAnswer> {
  const answer = await attempt<SlicerAnswer>(
    plm.slicer.open(request),
    "The slicer couldn't be opened. Try again.",
  );
  const detail = { ok: answer.ok, ...(answer.ok && { name: answer.name }) };
  window.dispatchEvent(new CustomEvent('plm-slicer', { detail }));
  if (!answer.ok && 'none' in answer && answer.none)
    window.dispatchEvent(new CustomEvent('plm-printfile', { detail: { kept: answer.kept === true } }));
  return answer;
}

/** The files of a finished model, in the order the caller prefers them. */
export const openFiles = (files: readonly string[], title?: string) => handOver({ files, title });
