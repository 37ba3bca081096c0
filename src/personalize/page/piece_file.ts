import type { Result } from '../../base/core/result.js';
import type { ModelFiles } from '../../models/core/model.js';
import { libraryFile } from '../../parts/page/api.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { runMaker } from '../../studio/page/api.js';
import type { ReadyRow } from '../core/order_row.js';

export const titleOf = ({ designName, texts }: ReadyRow): string =>
  [...`${designName} ${texts[0] ?? ''}`.trim()].slice(0, 60).join('');

/** Makes one buyer's piece into a model with its print file; a few pieces can be made without one. */
export async function pieceFile(
  row: ReadyRow,
  tell: (line: string) => void,
  signal?: AbortSignal,
): Promise<Result<{ files: ModelFiles; preview: string | null }>> {
  const title = titleOf(row);
  const params = row.params as Record<string, FieldValue>;
  if (row.kind === 'design')
    return libraryFile({ design: row.ref, params, title, name: row.designName, onStep: tell, signal });
  const answer = await runMaker({ recipe: row.ref, title, params }, tell, signal);
  if (!answer.ok) return { ok: false, stopped: answer.stopped, error: answer.error };
  return answer.model ? { ok: true, files: answer.model, preview: answer.preview } : { ok: false };
}
