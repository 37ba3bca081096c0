import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import { coloredFile } from '../../models/core/model.js';
import type { MoneyCalls } from '../../money/core/channels.js';
import type { RunningJob } from '../../office/core/job.js';
import type { ManagerEnd } from '../../office/page/api.js';
import { doubtQuestion, doubtsOf } from '../../personalize/core/doubts.js';
import { madeDoubt, pieceFile, titleOf } from '../../personalize/page/api.js';
import { onPlates } from '../../studio/page/api.js';
import type { PieceFile } from '../core/channels.js';
import { decode, ORDER_RE } from './codes.js';
import { back, telling, type Manager } from './manager.js';
import { markDone } from './marks.js';

const NOT_MADE = "The file couldn't be made.";

/**
 * Makes the print file for one buyer code. The plan shows it, so it doesn't become a result of its own in the Inbox.
 */
export async function doOrderFile(m: Manager, _id: string, job: RunningJob): Promise<ManagerEnd> {
  const { code = '', orderId = '', agreed } = job.bizFor ?? {};
  if (!ORDER_RE.test(code)) return { error: "That order code can't be read." };
  // The job may be from an older plan. Its file may exist already, or the order may not need it anymore.
  const before = orderId ? await attempt(back.madefile(orderId, code)) : null;
  if (before && !before.ok) return { error: before.error || NOT_MADE };
  const row = await decode(code);
  if (!row?.ok)
    return { error: row?.error || sysText`That order code doesn't match an offer saved on this PC.` };
  // The owner hasn't been asked yet if the job was started again from the Inbox.
  if (row.flagged && !row.made && !agreed && !(await m.office.confirm(doubtQuestion(row))))
    return { error: doubtsOf(row).join(' ') };

  const tell = telling(m, job);
  let doubt = row.made ? await madeDoubt(row, row.made, orderId) : '';
  let file = row.made?.stl ? { stl: row.made.stl, colored: coloredFile(row.made) } : (before?.file ?? null);
  if (!file) {
    const made = await attempt(pieceFile(row, tell), NOT_MADE);
    if (!made.ok) return { error: made.error || NOT_MADE };
    const { stl } = made.files;
    if (!stl) return { error: "The file couldn't be saved." };
    file = { stl, colored: coloredFile(made.files) };
    doubt = await madeDoubt(row, made.files, orderId);
  }
  const { moved, news } = orderId ? await handOver(orderId, code, file, tell) : { moved: false, news: '' };
  return {
    items: [],
    after() {
      markDone(m, job, { file: { stl: file.stl }, moved });
      m.office.note(`The print file for ${titleOf(row)} is ready. ${[doubt, news].join(' ').trim()}`.trim());
    },
  };
}

/** Gives My shop the order's print file once all its pieces are made. */
async function handOver(
  id: string,
  code: string,
  file: PieceFile,
  tell: (line: string) => void,
): Promise<{ moved: boolean; news: string }> {
  const unmoved = (why?: string) => ({ moved: false, news: why ?? '' });
  const order = await attempt(back.ordermade(id, code, file));
  if (!order.ok) return unmoved(order.error);
  const { pieces, layout, madeFor, note } = order;
  if (!layout) return unmoved(note);
  const plate = await onPlates(pieces, layout, tell);
  if (!plate.ok) return unmoved(`${plate.error} Make the order's print file in My shop.`);
  const taken = await attempt(calls<MoneyCalls>('money').order_file(id, plate.plates, madeFor, 'new'));
  if (!taken.ok)
    return unmoved(`${taken.error || "The order board didn't take the file."} Make it in My shop.`);
  const count = plate.plates.length;
  return {
    moved: true,
    news: `The order moved on your order board.${count > 1 ? ` It needs ${count} plates.` : ''}`,
  };
}
