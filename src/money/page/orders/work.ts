import { plainly } from '../../../base/page/attempt.js';
import { uid } from '../../../base/core/uid.js';
import { orderOf, own, reload, ST, whileBusy, type Work } from '../state.js';
import { shortRef } from '../words.js';
import { openOrder } from './open_order.js';

export type Tell = (line: string) => void;

export function setWork(id: string, work: Work): void {
  ST.work.set(id, work);
  own.redraw();
}

/** Runs a job for an order; what it returns is the note, what it throws the sentence on the card. */
export async function work(
  id: string,
  first: string,
  sorry: string,
  job: (tell: Tell) => Promise<string>,
): Promise<void> {
  const tell = (line: string) => setWork(id, { is: 'busy', line });
  tell(first);
  const { ref = '', buyer = '' } = orderOf(id) ?? {};
  const whose = `Order ${ref ? shortRef(ref) : buyer}`;
  const end = own.office.atWork({
    id: uid(),
    by: 'My shop',
    state: 'Working',
    task() {
      const now = ST.work.get(id);
      return `${whose}: ${now?.is === 'busy' ? now.line : first}`;
    },
    async show() {
      await PLM_SHOP.open('orders');
      await openOrder(id);
    },
  });
  // Whoever has closed My shop meanwhile would wait for a print that never began, or leave the last one on the plate.
  const tellOffice = (words: string, bad: boolean) => {
    if (!ST.open) own.office.note(`${whose}: ${words}`, bad);
  };
  await whileBusy(async () => {
    try {
      const note = await job(tell);
      await reload();
      setWork(id, { is: 'done', note });
      tellOffice(note || 'The print file is ready.', false);
    } catch (error) {
      const why = plainly(error, sorry);
      setWork(id, { is: 'failed', error: why });
      tellOffice(why, true);
      await reload();
    }
  });
  end();
}
