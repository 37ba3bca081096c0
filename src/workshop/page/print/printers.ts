import { attempt } from '../../../base/page/attempt.js';
import { on } from '../../../base/page/bridge.js';
import { uid } from '../../../base/core/uid.js';
import { PRINTER_PROGRESS, type PrinterStatus, type PrinterView } from '../../../printer/core/channels.js';
import { endOf, type PrintEnd } from '../../../printer/core/prints.js';
import { queuedWords } from '../../../printer/core/words.js';
import { inTurn } from '../../../printer/page/api.js';
import { redraw, say, tellOffice, workshop } from '../state.js';
import { showPart } from './in_sight.js';
import { choices, pickMine, printer } from './preset.js';
import type { PrintFile } from './print_file.js';

interface Seen {
  at: number;
  status: PrinterStatus | null;
  /** Why it didn't answer. */
  trouble?: string;
  code?: string;
}

/** The saved printers as the panel shows them. Sending goes on when it closes. */
export const printers = {
  list: null as readonly PrinterView[] | null,
  encryption: true,
  seen: new Map<string, Seen>(),
  sends: new Map<string, { pct: number; stopping?: boolean }>(),
  /** What came of the last thing that was done with the chosen one. */
  news: null as { text: string; look: '' | 'good' | 'bad' } | null,
  /** A printer showed a certificate that nobody knows yet. */
  unknown: null as { id: string; fp: string } | null,
  picture: null as { id: string; url: string } | null,
};

on(PRINTER_PROGRESS, (progress) => {
  if (progress.what !== 'send') return;
  const send = printers.sends.get(progress.id);
  if (send) send.pct = progress.pct;
  redraw();
});

/** The printer at home that a file for the owner's choice is sent to; where there is none of that model, any of theirs. */
export function chosenPrinter(): PrinterView | null {
  const list = printers.list ?? [];
  const able = list.filter(({ model }) => model === choices.preset.printer);
  return (able.length ? able : list).find(({ id }) => id === choices.mine) ?? able[0] ?? list[0] ?? null;
}

export function tell(text = '', look: '' | 'good' | 'bad' = ''): void {
  printers.news = text ? { text, look } : null;
  if (text) showPart('.message:not(:empty)');
  else redraw();
}

export function choosePrinter(id: string): void {
  printers.picture = null;
  const chosen = printers.list?.find((one) => one.id === id);
  if (chosen) pickMine(chosen);
  tell();
}

export async function loadPrinters(): Promise<void> {
  const answer = await attempt(printer.list());
  if (!answer.ok) return tell(answer.error, 'bad');
  printers.list = answer.printers;
  printers.encryption = answer.encryption;
  // Begun before the page was loaded again, or by another of its windows.
  for (const [id, pct] of Object.entries(answer.sending))
    if (!printers.sends.has(id)) void follow(id, pct, false, printer.sent(id));
  redraw();
}

/** These answer a question with everything they know, and slow down when they are asked often. */
const PAUSES = { octoprint: 10_000, moonraker: 10_000, bambu: 300_000 };

/** Printers that were told to stop, and when: they need some seconds until they say that they have. */
const stopping = new Map<string, number>();
const STOPS = 60_000;
const STOPPING_PAUSE = 15_000;
const isStopping = (id: string) => Math.abs(Date.now() - (stopping.get(id) ?? 0)) < STOPS;

/** Asks those that haven't been asked for a while, all at the same time. */
export async function askAll(): Promise<void> {
  const due = (printers.list ?? []).filter(({ id, kind }) => {
    const { at = 0, status = null } = printers.seen.get(id) ?? {};
    // A print that has just begun is soon something else.
    const most = isStopping(id) ? STOPPING_PAUSE : status?.state === 'Getting ready' ? 60_000 : Infinity;
    return Math.abs(Date.now() - at) > Math.min(PAUSES[kind], most);
  });
  await Promise.all(due.map(({ id }) => ask(id)));
}

export async function ask(id: string): Promise<void> {
  const answer = await attempt(printer.status(id));
  take(id, answer);
}

type Answer = { ok: boolean; status?: PrinterStatus; error?: string; code?: string };

function take(id: string, answer: Answer): void {
  // Somebody else has just asked it: what is known stays.
  if (answer.code === 'BUSY') return;
  const status = (answer.ok && answer.status) || null;
  if (status && !status.printing) stopping.delete(id);
  const before = printers.seen.get(id)?.status;
  // "Ruby has started" beside a free printer would make the owner print it once more.
  if (before?.printing && before.print && status?.print?.id === before.print.id && !status.printing)
    sayEnd(id, endOf(status));
  printers.seen.set(id, {
    at: Date.now(),
    status,
    trouble: answer.error,
    code: answer.code,
  });
  redraw();
}

function sayEnd(id: string, how: PrintEnd): void {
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

/** An answer may have taken a while, and the owner looks at another printer. */
function whose(id: string): string {
  const other = id !== chosenPrinter()?.id && printers.list?.find((one) => one.id === id);
  return other ? `${other.name}: ` : '';
}

/** A failed call in the owner's words; an unknown certificate becomes a question. */
function failed(id: string, answer: { error?: string; code?: string; fp?: string }): void {
  if (answer.code === 'CERT_UNTRUSTED' && answer.fp) {
    printers.unknown = { id, fp: answer.fp };
    return tell();
  }
  tell(answer.error && whose(id) + answer.error, answer.code === 'ABORT' ? '' : 'bad');
}

/** True when the printer answered as it should. */
export async function testPrinter(id: string): Promise<boolean> {
  const answer = await inTurn(() => attempt(printer.test(id)));
  take(id, answer);
  // The test may have found that the printer can encrypt.
  await loadPrinters();
  if (!answer.ok) {
    failed(id, answer);
    return false;
  }
  const plain = answer.plain ? ' The connection isn’t encrypted, which is fine at home.' : '';
  tell(`${whose(id)}It answers.${plain}`, 'good');
  return true;
}

export async function trustPrinter({ id, fp }: { id: string; fp: string }): Promise<void> {
  const answer = await attempt(printer.trust(id, fp));
  printers.unknown = null;
  if (answer.ok) await testPrinter(id);
  else tell(answer.error, 'bad');
}

export const sendTo = (id: string, file: PrintFile, start: boolean) =>
  follow(id, 0, start, printer.send(id, file.job, { start }));

/** Shows a send in its printer's card until it has ended. */
async function follow(
  id: string,
  pct: number,
  start: boolean,
  sent: ReturnType<typeof printer.sent>,
): Promise<void> {
  const name = printers.list?.find((one) => one.id === id)?.name ?? 'The printer';
  printers.sends.set(id, { pct });
  say();
  tell();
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
  if (!answer.ok) failed(id, answer);
  else if (answer.started) tell(`${name} has started.`, 'good');
  else if (answer.queued) tell(queuedWords(name));
  else if (start)
    tell(
      answer.busy
        ? `${name} is busy with another print, so this one didn't start. Its file is there: start it on the printer later.`
        : `The file is on ${name}, but the print didn't start. Is the printer on and connected? Then start it there.`,
      'bad',
    );
  else tell(`The file is on ${name}. Start it there whenever you like.`, 'good');
  const { news } = printers;
  // Whoever has gone on elsewhere would wait all night for a print that never began.
  if (news && !showPart('.message:not(:empty)')) {
    say(news.text, news.look === 'bad');
    tellOffice(news.text, news.look === 'bad');
  }
  void ask(id);
}

export async function stopSending(id: string): Promise<void> {
  const send = printers.sends.get(id);
  if (!send) return;
  send.stopping = true;
  redraw();
  const answer = await attempt(printer.send_cancel(id));
  if (answer.ok) return;
  send.stopping = false;
  tell('Too late to stop sending: the printer is starting. Stop the print instead.');
}

export async function stopPrint({ id, name }: PrinterView): Promise<void> {
  // The one that the owner sees: it may be over before the question is answered.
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
    tell(`${name} was told to stop.`, 'good');
  } else failed(id, answer);
  await ask(id);
}

export async function removePrinter({ id, name }: PrinterView): Promise<void> {
  const sure = await PLM_CONFIRM({
    title: `Remove ${name}?`,
    text: 'Pelmora forgets its address and its code, and Print watch no longer watches it. The printer itself stays as it is.',
    yes: 'Remove',
  });
  if (!sure) return;
  const answer = await attempt(printer.remove(id));
  if (!answer.ok) tell(answer.error, 'bad');
  else tell();
  await loadPrinters();
}

export async function showCamera(id: string): Promise<void> {
  const answer = await inTurn(() => attempt(printer.snapshot(id)));
  if (!answer.ok) return failed(id, answer);
  printers.picture = { id, url: `data:${answer.mime};base64,${answer.data}` };
  tell();
}
