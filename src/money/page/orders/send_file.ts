import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { PRINTER_PROGRESS, type PrinterCalls } from '../../../printer/core/channels.js';
import type { OrderView } from '../../core/channels.js';
import { setWork, sliceAgain, work } from './make_file.js';
import { wanted } from './wanted.js';
import { back, orderOf, printerOf, ST } from '../state.js';
import { toast } from '../toast.js';

const printer = calls<PrinterCalls>('printer');

/** Printer to the order that is being sent to it. */
const SENDING = new Map<string, string>();
on(PRINTER_PROGRESS, (event) => {
  const order = event.what === 'send' && SENDING.get(event.id);
  if (order) setWork(order, { is: 'busy', line: `Sending… ${Math.round(event.pct)}%` });
});

export async function sendOrder(id: string): Promise<void> {
  const chosen = printerOf(orderOf(id));
  if (!chosen || ST.work.get(id)?.is === 'busy') return;
  const { name, kind } = chosen;
  await work(id, `Sending to ${name}…`, 'Something went wrong. Try again.', async (tell) => {
    const jobOf = async () =>
      wanted(await attempt(back.order_sliced(id)), 'Something went wrong. Try again.').job;
    let job = await jobOf();
    if (!job) {
      // Sliced files are cleared at each start.
      const note = await sliceAgain(id, tell);
      job = await jobOf();
      if (!job) throw new Error(note);
      tell(`Sending to ${name}…`);
    }
    SENDING.set(chosen.id, id);
    try {
      const sent = await attempt(printer.send(chosen.id, job, { start: true }));
      if (!sent.ok) {
        const why = sent.error || 'Something went wrong.';
        const code = 'code' in sent ? sent.code : undefined;
        if (code === 'CERT_UNTRUSTED' || code === 'CERT_CHANGED')
          throw new Error(`${why} You find it in 3D Workshop > Print > Send to printer.`);
        const developer =
          kind === 'bambu' && code !== 'DEVELOPER'
            ? ' On newer Bambu firmware, starting prints from other apps needs Developer Mode.'
            : '';
        throw new Error(why + developer);
      }
      // Followed from here, the order would be done when the printer's other job is.
      if (!sent.started)
        throw new Error(
          sent.queued
            ? `${name} prints it by itself after what it is printing now. Move the order to Printing then.`
            : `The file is on ${name}, but the print didn't start. Is it busy? Start the file there, then move the order to Printing.`,
        );
    } finally {
      SENDING.delete(chosen.id);
    }
    wanted(await attempt(back.order_sent(id, chosen.id)), 'Something went wrong. Try again.');
    return `Sent to ${name}. Pelmora checks on it every 20 seconds and moves the order to Done when it's finished.`;
  });
}

/** Without a wanted one, the slicer that the owner has chosen, else the first there is. */
export async function openSlicer({ ref, file }: OrderView, want?: 'bambu'): Promise<void> {
  if (!file?.stl) return;
  const { list, pick } = await plm.slicer.list().catch(() => ({ list: [], pick: null }));
  const slicer = list.find(({ id }) => id === (want ?? pick))?.id ?? (want ? undefined : list[0]?.id);
  if (!slicer)
    return toast(
      want
        ? "Bambu Studio wasn't found on this PC. It's free from Bambu Lab's website. Or use Open in my slicer."
        : 'No slicer was found on this PC. Use Show in folder instead.',
      'bad',
    );
  const sorry = "The slicer couldn't be opened.";
  const answer = await attempt(
    plm.slicer.open({
      files: file.colored ? [file.colored, file.stl] : [file.stl],
      title: `order ${ref}`.trim(),
      slicer,
    }),
    sorry,
  );
  if (!answer.ok) toast(answer.error || sorry, 'bad');
}
