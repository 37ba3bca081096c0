import { plainly } from '../../../base/page/attempt.js';
import { own, reload, ST, whileBusy, type Work } from '../state.js';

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
  await whileBusy(async () => {
    try {
      const note = await job(tell);
      await reload();
      setWork(id, { is: 'done', note });
    } catch (error) {
      setWork(id, { is: 'failed', error: plainly(error, sorry) });
      await reload();
    }
  });
}
