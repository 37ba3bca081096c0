import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import type { Result } from '../../base/core/result.js';
import type { ModelFiles } from '../../models/core/model.js';
import type { MoneyCalls } from '../../money/core/channels.js';
import { libraryFile } from '../../parts/page/api.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { runMaker } from '../../studio/page/api.js';
import type { PersonalizeCalls } from '../core/channels.js';
import { keyOf, type ReadyRow } from '../core/order_row.js';

const back = calls<PersonalizeCalls>('personalize');
const money = calls<MoneyCalls>('money');

export const titleOf = ({ designName, texts }: ReadyRow): string =>
  [...`${designName} ${texts[0] ?? ''}`.trim()].slice(0, 60).join('');

/** Makes the model of a buyer's piece, with its print file. A few pieces have no print file. */
export async function pieceFile(
  row: ReadyRow,
  tell: (line: string) => void,
  signal?: AbortSignal,
): Promise<Result<{ files: ModelFiles; preview: string | null }>> {
  // The seller has checked this piece before, and agreed to these files.
  if (row.flagged && row.made) return { ok: true, files: row.made, preview: null };
  const title = titleOf(row);
  const params = { ...(row.params as Record<string, FieldValue>), as_sold: true };
  if (row.kind === 'design') {
    const name = row.designName;
    const saved = await libraryFile({ design: row.ref, params, title, name, onStep: tell, signal });
    if (saved.ok) await noteMade(row, saved.files);
    return saved;
  }
  const answer = await runMaker({ recipe: row.ref, title, params }, tell, signal);
  if (!answer.ok) return { ok: false, stopped: answer.stopped, error: answer.error };
  if (!answer.model) return { ok: false };
  await noteMade(row, answer.model);
  return { ok: true, files: answer.model, preview: answer.preview };
}

/**
 * Saves that the piece was made, so that it isn't made again. An error is ignored, because the files themselves
 * exist.
 */
export async function noteMade(row: ReadyRow, files: ModelFiles): Promise<void> {
  await attempt(back.made(keyOf(row), files));
}

/**
 * Returns a warning about a finished piece, or an empty string. `order` is the id of the order that it's printed for.
 */
export async function madeDoubt(
  { texts, code, changed }: ReadyRow,
  { doubt }: ModelFiles,
  order: string,
): Promise<string> {
  // Two buyers may have the same code, but a change in the 3D Workshop may be meant for only one of them.
  const found = changed && (await attempt(money.orders(code)));
  const isShared = found && found.ok && found.orders.some(({ id }) => id !== order);
  const said = [doubt, isShared && CHANGED].filter(Boolean).join(' ');
  return said && `"${texts.filter(Boolean).join(', ')}": ${said}`;
}
const CHANGED =
  'This has your changes from the 3D Workshop. If they were for another buyer, take them out there first.';
