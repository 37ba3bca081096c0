import { attempt } from '../../base/page/attempt.js';
import type { WatchEntry, NewEntry } from '../core/channels.js';
import { T } from '../core/precheck.js';
import { BLIND, NO_STREAK, WORDS, type Verdict } from '../core/verdict.js';
import { back, isPast, printer, redraw, run, ST, type Alert, type TargetView } from './state.js';
import { pct } from './words.js';

const STOP_PATIENCE = 30_000;
const STOP_AGAIN = 1500;

/** The printer never heard of the stop, as when the Wi-Fi was gone. */
const UNHEARD: readonly unknown[] = ['BUSY', 'NET', 'TIMEOUT', 'EHOSTUNREACH', 'ENETUNREACH'];

type Stopped = { ok: true } | { ok: false; error: string; again: boolean };

/**
 * Stops the print. A printer takes one request at a time and others ask it often, so a busy one is asked again: a
 * failing print has to stop all the same.
 */
export async function stopPrint({ id, kind }: TargetView, print: string): Promise<Stopped> {
  const until = Date.now() + STOP_PATIENCE;
  for (;;) {
    const answer = await attempt(
      printer.stop_print(id, print),
      'Something went wrong talking to the printer.',
    );
    if (answer.ok) {
      run(id).nextStatus = 0;
      return { ok: true };
    }
    if ('code' in answer && answer.code === 'BUSY') {
      await new Promise((done) => setTimeout(done, STOP_AGAIN));
      // Only now: the computer may have slept meanwhile.
      if (Date.now() < until) continue;
    }
    const error = answer.error || "The printer didn't take the stop.";
    const code = 'code' in answer ? answer.code : '';
    if (UNHEARD.includes(code)) return { ok: false, error, again: true };
    const told = ['DEVELOPER', 'OTHER_PRINT'].includes(code ?? '');
    const developer =
      kind === 'bambu' && !told
        ? ' Bambu Lab printers only take a stop from other apps when Developer mode is on (on the printer: Settings > Network).'
        : '';
    return { ok: false, error: error + developer, again: false };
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
  const { print, status, gaps } = rt;
  // Paused, it wastes nothing and can still go on, as with a new spool.
  const toStop = connected && cfg.autoStop && status?.state !== 'Paused' && print;
  const stop = toStop ? await stopPrint(target, toStop) : null;
  const row = { target: id, name, verdict, thumb };
  const entry = await addRow({ ...row, kind: 'alert' });
  if (entry) rt.lastEntry = entry.id;
  if (stop) await addRow({ ...row, ...stopRow(stop) });
  const alert: Alert = {
    at: Date.now(),
    print,
    verdict,
    stopped: null,
    stopErr: '',
    stopAgain: false,
    gaps,
    fine: false,
    entry: entry?.id ?? null,
    hidden: false,
  };
  if (stop) note(alert, stop);
  rt.alert = alert;
  announce(target, alert);
  redraw();
}

function note(alert: Alert, stop: Stopped): void {
  const again = !stop.ok && stop.again;
  const stopErr = stop.ok ? '' : stop.error + (again ? ' Pelmora keeps trying to stop the print.' : '');
  Object.assign(alert, { stopped: stop.ok, stopErr, stopAgain: again });
}

/** The owner asked for it. */
export async function stopAlerted(target: TargetView, alert: Alert): Promise<void> {
  if (!alert.print || alert.stopped || alert.fine) return;
  const stop = await stopPrint(target, alert.print);
  // Another try was quicker.
  if (alert.stopped) return;
  note(alert, stop);
  const { id, name } = target;
  await addRow({ target: id, name, verdict: alert.verdict, thumb: null, ...stopRow(stop) });
  redraw();
}

/**
 * A stop that the printer didn't hear is tried at every look: a failing print goes on for hours. After a gap it waits
 * until the print has looked bad once more.
 */
export async function stopAgain(target: TargetView): Promise<void> {
  const rt = run(target.id);
  const { alert, status, statusErr } = rt;
  if (!alert?.stopAgain || !alert.print || isPast(rt) || statusErr || status?.state === 'Paused') return;
  if (alert.gaps !== rt.gaps) return;
  const { id, name } = target;
  const answer = await attempt(printer.stop_print(id, alert.print));
  // The owner may have put the alert away, or stopped it by hand.
  if (!answer.ok || alert.stopped) return;
  note(alert, { ok: true });
  rt.nextStatus = 0;
  await addRow({ target: id, name, verdict: alert.verdict, thumb: null, kind: 'stopped' });
  announce(target, alert);
  redraw();
}

function announce({ id, name }: TargetView, { verdict, stopped, stopErr }: Alert): void {
  void attempt(back.alert({ target: id, name, reason: verdict.reason, stopped: stopped === true }));
  const next = stopped ? 'Pelmora stopped the print.' : stopErr || 'Check the printer now.';
  const short = stopped ? 'The print was stopped.' : 'Check the printer.';
  const words = WORDS[verdict.reason];
  tellPhones(
    { title: 'Your print may have failed', body: `${name}: ${words}. ${short}` },
    { task: `${name}: your print may have failed`, text: `${words} (${pct(verdict)}). ${next}` },
  );
}

/** Looks in a row; most are 20 seconds apart. */
const TOO_MANY = 30;
const HANGS = 'The camera keeps sending the same picture. Turn it off and on again.';

/**
 * A watch that can't judge its print must not pass for one that has nothing to tell: once for each print the owner hears
 * of it.
 */
export function noteSight({ id, name }: TargetView, missing: keyof typeof BLIND | null): void {
  const rt = run(id);
  rt.blind = missing ? rt.blind + 1 : 0;
  if (!missing || rt.blind < TOO_MANY) return;
  if (!rt.camErr && rt.pre && rt.pre.diffPrev === 0 && rt.pre.mean >= T.dark) rt.camErr = HANGS;
  if (rt.blindTold) return;
  rt.blindTold = true;
  void attempt(back.blind(id, name, missing));
  const { title, why } = BLIND[missing];
  tellPhones(
    { title, body: `${name}: nobody would notice if the print fails.` },
    { task: `${name}: ${title}`, text: why },
  );
}

const stopRow = (stop: Stopped): Pick<NewEntry, 'kind' | 'error'> =>
  stop.ok ? { kind: 'stopped' } : { kind: 'stop_failed', error: stop.error };

/** `notice` is what the phone's system shows, `more` what its list holds. */
export function tellPhones(
  notice: { title: string; body: string },
  more: { task: string; text: string },
): void {
  if (!ST.settings?.phone) return;
  const random = crypto.getRandomValues(new Uint8Array(4));
  const uid = `watch-${Array.from(random, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
  const item = {
    uid,
    id: 'watch',
    agent: 'Print watch',
    task: more.task,
    text: more.text.slice(0, 600),
    full: true,
    at: Date.now(),
    status: '',
    error: true,
    kind: 'watch',
    cost: 0,
    files: 0,
    thumb: null,
    model: null,
  };
  ST.told = [item, ...ST.told].slice(0, 40);
  const { title, body } = notice;
  void plm.phone
    .send(null, { t: 'new', item }, { notice: { title, body: body.slice(0, 120), uid } })
    .catch(() => false);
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
