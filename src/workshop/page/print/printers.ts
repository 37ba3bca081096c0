import { attempt } from '../../../base/page/attempt.js';
import { on } from '../../../base/page/bridge.js';
import { uid } from '../../../base/core/uid.js';
import { PRINTER_PROGRESS, type PrinterStatus, type PrinterView } from '../../../printer/core/channels.js';
import { endOf, type PrintEnd } from '../../../printer/core/prints.js';
import { queuedWords } from '../../../printer/core/words.js';
import { inTurn } from '../../../printer/page/api.js';
import { redraw, say, tellOffice, workshop } from '../state.js';
import { scrollToPart } from './in_sight.js';
import { choices, pickSavedPrinter, printer } from './preset.js';
import type { PrintFile } from './print_file.js';

interface Seen {
  at: number;
  status: PrinterStatus | null;
  /** Why the printer didn't answer. */
  trouble?: string;
  code?: string;
}

/** The saved printers, as the panel shows them. Files are still sent after it closes. */
export const printers = {
  list: null as readonly PrinterView[] | null,
  encryption: true,
  seen: new Map<string, Seen>(),
  sends: new Map<string, { pct: number; stopping?: boolean }>(),
  /** The outcome of the last action with the selected printer. */
  news: null as { text: string; look: '' | 'good' | 'bad' } | null,
  /** A printer whose certificate the owner hasn't trusted yet, with the fingerprint. */
  unknown: null as { id: string; fp: string } | null,
  picture: null as { id: string; url: string } | null,
};

on(PRINTER_PROGRESS, (progress) => {
  if (progress.what !== 'send') return;
  const send = printers.sends.get(progress.id);
  if (send) send.pct = progress.pct;
  redraw();
});

/** The saved printer that print files are sent to: one of the model that the owner picked, or else any. */
export function chosenPrinter(): PrinterView | null {
  const list = printers.list ?? [];
  const able = list.filter(({ model }) => model === choices.preset.printer);
  return (able.length ? able : list).find(({ id }) => id === choices.mine) ?? able[0] ?? list[0] ?? null;
}

export function showNews(text = '', look: '' | 'good' | 'bad' = ''): void {
  printers.news = text ? { text, look } : null;
  if (text) scrollToPart('.message:not(:empty)');
  else redraw();
}

export function choosePrinter(id: string): void {
  printers.picture = null;
  const chosen = printers.list?.find((other) => other.id === id);
  if (chosen) pickSavedPrinter(chosen);
  showNews();
}

export async function loadPrinters(): Promise<void> {
  const answer = await attempt(printer.list());
  if (!answer.ok) return showNews(answer.error, 'bad');
  printers.list = answer.printers;
  printers.encryption = answer.encryption;
  // Files that are already being sent, from another window or since before the page was reloaded.
  for (const [id, pct] of Object.entries(answer.sending))
    if (!printers.sends.has(id)) void followTransfer(id, pct, false, printer.sent(id));
  redraw();
}

/**
 * Milliseconds between status requests. Bambu Lab printers answer with everything they know, and become slow if they
 * are asked often.
 */
const PAUSES = { octoprint: 10_000, moonraker: 10_000, bambu: 300_000 };

/** When each printer was told to stop. It takes them some seconds to report that they have stopped. */
const stopping = new Map<string, number>();
const STOPPING_TIME = 60_000;
const STOPPING_PAUSE = 15_000;
const isStopping = (id: string) => Math.abs(Date.now() - (stopping.get(id) ?? 0)) < STOPPING_TIME;

/** Gets the status of all printers that are due, at the same time. */
export async function askAllStatuses(): Promise<void> {
  const due = (printers.list ?? []).filter(({ id, kind }) => {
    const { at = 0, status = null } = printers.seen.get(id) ?? {};
    // A printer is only "Getting ready" for a short time, so it is asked again sooner.
    const longestPause = isStopping(id)
      ? STOPPING_PAUSE
      : status?.state === 'Getting ready'
        ? 60_000
        : Infinity;
    return Math.abs(Date.now() - at) > Math.min(PAUSES[kind], longestPause);
  });
  await Promise.all(due.map(({ id }) => askStatus(id)));
}

export async function askStatus(id: string): Promise<void> {
  const answer = await attempt(printer.status(id));
  noteStatus(id, answer);
}

type Answer = { ok: boolean; status?: PrinterStatus; error?: string; code?: string };

function noteStatus(id: string, answer: Answer): void {
  // The printer is busy answering another request, so its last status stays.
  if (answer.code === 'BUSY') return;
  const status = (answer.ok && answer.status) || null;
  if (status && !status.printing) stopping.delete(id);
  const before = printers.seen.get(id)?.status;
  // The message "Ruby has started" is out of date now. Beside a free printer, it would make the owner print again.
  if (before?.printing && before.print && status?.print?.id === before.print.id && !status.printing)
    showEnd(id, endOf(status));
  printers.seen.set(id, {
    at: Date.now(),
    status,
    trouble: answer.error,
    code: answer.code,
  });
  redraw();
}

function showEnd(id: string, how: PrintEnd): void {
  const printer = chosenPrinter();
  if (printer?.id !== id) return;
  const { name } = printer;
  printers.news =
    how === 'done'
      ? { text: `${name} has finished. Clear its plate before the next print.`, look: 'good' }
      : how === 'failed'
        ? { text: `${name} stopped with a problem. Go and look at it.`, look: 'bad' }
        : { text: `The print on ${name} was stopped.`, look: '' };
}

/** The printer's name, to begin a message with, if the owner has selected another printer meanwhile. */
function nameIfOther(id: string): string {
  const other = id !== chosenPrinter()?.id && printers.list?.find((saved) => saved.id === id);
  return other ? `${other.name}: ` : '';
}

/** Shows why a call has failed. For an unknown certificate, asks whether to trust it. */
function showFailure(id: string, answer: { error?: string; code?: string; fp?: string }): void {
  if (answer.code === 'CERT_UNTRUSTED' && answer.fp) {
    printers.unknown = { id, fp: answer.fp };
    return showNews();
  }
  showNews(answer.error && nameIfOther(id) + answer.error, answer.code === 'ABORT' ? '' : 'bad');
}

/** Returns whether the printer answered as it should. */
export async function testPrinter(id: string): Promise<boolean> {
  const answer = await inTurn(() => attempt(printer.test(id)));
  noteStatus(id, answer);
  // The test may have changed what is known about the printer, such as whether it can encrypt.
  await loadPrinters();
  if (!answer.ok) {
    showFailure(id, answer);
    return false;
  }
  const plain = answer.plain ? ' The connection isn’t encrypted, which is fine at home.' : '';
  showNews(`${nameIfOther(id)}It answers.${plain}`, 'good');
  return true;
}

export async function trustPrinter({ id, fp }: { id: string; fp: string }): Promise<void> {
  const answer = await attempt(printer.trust(id, fp));
  printers.unknown = null;
  if (answer.ok) await testPrinter(id);
  else showNews(answer.error, 'bad');
}

export const sendTo = (id: string, file: PrintFile, start: boolean) =>
  followTransfer(id, 0, start, printer.send(id, file.job, { start }));

/** Shows in the printer's card how much of a file is sent, until that has ended. */
async function followTransfer(
  id: string,
  pct: number,
  start: boolean,
  sent: ReturnType<typeof printer.sent>,
): Promise<void> {
  const name = printers.list?.find((saved) => saved.id === id)?.name ?? 'The printer';
  printers.sends.set(id, { pct });
  say();
  showNews();
  const end = workshop.office.atWork({
    id: uid(),
    by: 'Print file',
    state: 'Sending',
    task: () => `To ${name}`,
    stop: () => void stopSending(id),
    stopping: () => printers.sends.get(id)?.stopping === true,
  });
  const answer = await attempt(sent);
  end();
  printers.sends.delete(id);
  if (!answer.ok) showFailure(id, answer);
  else if (answer.started) showNews(`${name} has started.`, 'good');
  else if (answer.queued) showNews(queuedWords(name));
  else if (start)
    showNews(
      answer.busy
        ? `${name} is busy with another print, so this one didn't start. Its file is there: start it on the printer later.`
        : `The file is on ${name}, but the print didn't start. Is the printer on and connected? Then start it there.`,
      'bad',
    );
  else showNews(`The file is on ${name}. Start it there whenever you like.`, 'good');
  const { news } = printers;
  // If the message isn't visible here, it is shown elsewhere. Otherwise the owner might wait all night for a print that
  // never began.
  if (news && !scrollToPart('.message:not(:empty)')) {
    say(news.text, news.look === 'bad');
    tellOffice(news.text, news.look === 'bad');
  }
  void askStatus(id);
}

export async function stopSending(id: string): Promise<void> {
  const send = printers.sends.get(id);
  if (!send) return;
  send.stopping = true;
  redraw();
  const answer = await attempt(printer.send_cancel(id));
  if (answer.ok) return;
  send.stopping = false;
  showNews('Too late to stop sending: the printer is starting. Stop the print instead.');
}

export async function stopPrint({ id, name }: PrinterView): Promise<void> {
  // The print that the owner sees now. It may end before they confirm, and the next one must not be stopped instead.
  const print = printers.seen.get(id)?.status?.print?.id;
  const sure = await PLM_CONFIRM({
    title: `Stop the print on ${name}?`,
    text: "A stopped print can't go on later.",
    yes: 'Stop the print',
  });
  if (!sure) return;
  const answer = await inTurn(() => attempt(printer.stop_print(id, print)));
  if (answer.ok) {
    stopping.set(id, Date.now());
    showNews(`${name} was told to stop.`, 'good');
  } else showFailure(id, answer);
  await askStatus(id);
}

export async function removePrinter({ id, name }: PrinterView): Promise<void> {
  const sure = await PLM_CONFIRM({
    title: `Remove ${name}?`,
    text: 'Pelmora forgets its address and its code, and Print watch no longer watches it. The printer itself stays as it is.',
    yes: 'Remove',
  });
  if (!sure) return;
  const answer = await attempt(printer.remove(id));
  if (!answer.ok) showNews(answer.error, 'bad');
  else showNews();
  await loadPrinters();
}

export async function showCamera(id: string): Promise<void> {
  const answer = await inTurn(() => attempt(printer.snapshot(id)));
  if (!answer.ok) return showFailure(id, answer);
  printers.picture = { id, url: `data:${answer.mime};base64,${answer.data}` };
  showNews();
}
