import { attempt } from '../../base/page/attempt.js';
import type { WatchEntry, NewEntry } from '../core/channels.js';
import { NO_STREAK, WORDS, type Verdict } from '../core/verdict.js';
import { back, isPast, printer, redraw, run, ST, type Alert, type TargetView } from './state.js';
import { pct } from './words.js';

const STOP_PATIENCE = 30_000;
const STOP_AGAIN = 1500;

type Stopped = { ok: true } | { ok: false; error: string };

/**
 * Stops the print. A printer takes one request at a time and others ask it often, so a busy one is asked again: a
 * failing print has to stop all the same.
 */
export async function stopPrint({ id, kind }: TargetView, print: string | null): Promise<Stopped> {
  const until = Date.now() + STOP_PATIENCE;
  for (;;) {
    const answer = await attempt(
      printer.stop_print(id, print ?? undefined),
      'Something went wrong talking to the printer.',
    );
    if (answer.ok) {
      run(id).nextStatus = 0;
      return { ok: true };
    }
    if ('code' in answer && answer.code === 'BUSY' && Date.now() < until) {
      await new Promise((done) => setTimeout(done, STOP_AGAIN));
      continue;
    }
    const error = answer.error || "The printer didn't take the stop.";
    const told = 'code' in answer && ['DEVELOPER', 'OTHER_PRINT'].includes(answer.code ?? '');
    const developer =
      kind === 'bambu' && !told
        ? ' Bambu Lab printers only take a stop from other apps when Developer mode is on (on the printer: Settings > Network).'
        : '';
    return { ok: false, error: error + developer };
  }
}

export async function addRow(row: NewEntry): Promise<WatchEntry | null> {
  const answer = await attempt(back.history_add(row));
  if (!answer.ok) return null;
  ST.history = [answer.item, ...ST.history].slice(0, 120);
  return answer.item;
}

export async function raiseAlert(target: TargetView, verdict: Verdict, thumb: string): Promise<void> {
  const { id, name, connected, cfg } = target;
  const rt = run(id);
  const { print } = rt;
  const stop = connected && cfg.autoStop ? await stopPrint(target, print) : null;
  const row = { target: id, name, verdict, thumb };
  const entry = await addRow({ ...row, kind: 'alert' });
  if (entry) rt.lastEntry = entry.id;
  if (stop) await addRow({ ...row, ...stopRow(stop) });
  const alert: Alert = {
    at: Date.now(),
    print,
    verdict,
    stopped: stop && stop.ok,
    stopErr: stop && !stop.ok ? stop.error : '',
    entry: entry?.id ?? null,
    hidden: false,
  };
  rt.alert = alert;
  void attempt(back.alert({ target: id, name, reason: verdict.reason, stopped: alert.stopped === true }));
  if (ST.settings?.phone) tellPhones(name, alert);
  redraw();
}

export const stopRow = (stop: Stopped): Pick<NewEntry, 'kind' | 'error'> =>
  stop.ok ? { kind: 'stopped' } : { kind: 'stop_failed', error: stop.error };

function tellPhones(name: string, { at, verdict, stopped, stopErr }: Alert): void {
  const words = WORDS[verdict.reason];
  const next = stopped ? 'Pelmora stopped the print.' : stopErr || 'Check the printer now.';
  const random = crypto.getRandomValues(new Uint8Array(4));
  const uid = `watch-${Array.from(random, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
  const item = {
    uid,
    id: 'watch',
    agent: 'Print watch',
    task: `${name}: your print may have failed`,
    text: `${words} (${pct(verdict)}). ${next}`.slice(0, 600),
    full: true,
    at,
    status: '',
    error: true,
    kind: 'watch',
    cost: 0,
    files: 0,
    thumb: null,
    model: null,
  };
  const notice = {
    title: 'Your print may have failed',
    body: `${name}: ${words}. ${stopped ? 'The print was stopped.' : 'Check the printer.'}`.slice(0, 120),
    uid,
  };
  void plm.phone.send(null, { t: 'new', item }, { notice }).catch(() => false);
}

/** The owner says that the print was fine: what the camera shows now counts as good. */
export async function falseAlarm(entry: string, id: string): Promise<void> {
  const answer = await attempt(back.false_alarm(entry));
  if (answer.ok) {
    ST.history = ST.history.map((row) => (row.id === entry ? answer.item : row));
    ST.feedback = answer.feedback;
  }
  const rt = run(id);
  // Nothing is said by it of the print that runs now.
  if (isPast(rt) && rt.alert!.entry === entry) rt.alert = null;
  else if (!rt.alert || rt.alert.entry === entry || rt.lastEntry === entry) {
    rt.streak = NO_STREAK;
    rt.sched.confirm = false;
    rt.alert = null;
    rt.refGray = rt.prevGray;
    if (rt.last?.verdict) rt.last.falseAlarm = true;
  }
  redraw();
}

export function dismiss(id: string): void {
  run(id).alert = null;
  redraw();
}
