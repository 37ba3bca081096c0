import { plainly } from '../../../base/page/attempt.js';
import { uid } from '../../../base/core/uid.js';
import { orderOf, own, reload, ST, whileBusy, type Work } from '../state.js';
import { shortRef } from '../words.js';
import { openOrder } from './open_order.js';

export type OnProgress = (line: string) => void;

export function setWork(id: string, work: Work): void {
  ST.work.set(id, work);
  own.redraw();
}

/**
 * Runs a job for an order and shows its progress on the order's card. The job returns a note for the card. If it
 * throws an error, the card shows its message.
 */
export async function runJob(
  id: string,
  firstLine: string,
  defaultError: string,
  job: (onProgress: OnProgress) => Promise<string>,
): Promise<void> {
  const onProgress = (line: string) => setWork(id, { is: 'busy', line });
  onProgress(firstLine);
  const { ref = '', buyer = '' } = orderOf(id) ?? {};
  const orderName = `Order ${ref ? shortRef(ref) : buyer}`;
  const endWork = own.office.atWork({
    id: uid(),
    by: 'My shop',
    state: 'Working',
    task() {
      const now = ST.work.get(id);
      return `${orderName}: ${now?.is === 'busy' ? now.line : firstLine}`;
    },
    async show() {
      await PLM_SHOP.open('orders');
      await openOrder(id);
    },
  });
  // If My shop is closed, nobody sees the card. The office then shows the result, so that the seller doesn't wait for
  // a print that never started.
  const notifyOffice = (words: string, bad: boolean) => {
    if (!ST.open) own.office.note(`${orderName}: ${words}`, bad);
  };
  await whileBusy(async () => {
    try {
      const note = await job(onProgress);
      await reload();
      setWork(id, { is: 'done', note });
      notifyOffice(note || 'The print file is ready.', false);
    } catch (error) {
      const message = plainly(error, defaultError);
      setWork(id, { is: 'failed', error: message });
      notifyOffice(message, true);
      await reload();
    }
  });
  endWork();
}
