import { uid } from '../../base/core/uid.js';
import { libraryFile } from '../../parts/page/api.js';
import type { ReadyRow } from '../../personalize/core/order_row.js';
import type { FieldValue, StudioRequest, StudioResult } from '../../studio/core/channels.js';

type Made = Extract<StudioResult, { ok: true }>;
const MOST_LETTERS = 160;

/** Where the lines of the Studio's runs go. */
const JOBS = new Map<string, (line: string) => void>();
plm.studio.onProgress(({ jobId, text }) => JOBS.get(jobId)?.(text.slice(0, MOST_LETTERS)));

export async function runMaker(
  request: StudioRequest,
  tell: (line: string) => void,
  sorry: string,
): Promise<Made> {
  const jobId = `mn${uid()}`;
  JOBS.set(jobId, tell);
  try {
    const answer = await plm.studio.run({ ...request, jobId });
    if (!answer.ok) throw new Error(answer.error || sorry);
    return answer;
  } finally {
    JOBS.delete(jobId);
  }
}

/** The print file of one buyer's piece. */
export async function makeRow(row: ReadyRow, tell: (line: string) => void): Promise<string> {
  const { kind, ref, designName, texts } = row;
  const title = [...`${designName} ${texts[0] ?? ''}`.trim()].slice(0, 60).join('');
  const params = row.params as Record<string, FieldValue>;
  if (kind === 'maker') {
    const { model } = await runMaker({ recipe: ref, title, params }, tell, "The file couldn't be made.");
    if (!model?.stl) throw new Error("The file couldn't be made.");
    return model.stl;
  }
  const answer = await libraryFile({ design: ref, params, title, name: designName, onStep: tell });
  if (!answer.ok) throw new Error(answer.error || "The file couldn't be made.");
  if (!answer.files.stl) throw new Error("The file couldn't be saved.");
  return answer.files.stl;
}
