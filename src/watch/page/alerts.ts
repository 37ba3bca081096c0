import { attempt } from '../../base/page/attempt.js';
import { inTurn } from '../../printer/page/api.js';
import type { WatchEntry, NewEntry } from '../core/channels.js';
import { T } from '../core/precheck.js';
import { afresh, afterStop, leave, type StopEnd } from '../core/judge.js';
import { withRow } from '../core/rows.js';
import { BLIND, WORDS, type Verdict } from '../core/verdict.js';
import {
  answerFor,
  back,
  openAlert,
  printer,
  putAway,
  redraw,
  run,
  SEES,
  ST,
  tellRecord,
  type Alert,
  type TargetView,
} from './state.js';
import { pct } from './words.js';

interface Stopped {
  came: StopEnd;
  error: string;
}
const ENDS: Record<string, StopEnd | undefined> = { DEVELOPER: 'refused', OTHER_PRINT: 'over' };

/** Stops the print, also on a printer that others are just asking, unless it is to be asked only `once`. */
async function stopPrint(id: string, print: string, byOwner: boolean, once = false): Promise<Stopped> {
  const stop = () => attempt(printer.stop_print(id, print), 'Something went wrong talking to the printer.');
  // The owner may switch the auto-stop off meanwhile.
  const answer = await (once ? stop() : inTurn(stop, () => byOwner || answerFor(id) === 'stop'));
  const code = answer.ok || !('code' in answer) ? '' : (answer.code ?? '');
  const came = answer.ok ? 'done' : (ENDS[code] ?? 'unheard');
  const rt = run(id);
  // Of a print that came meanwhile it says nothing.
  if (rt.seen.print === print) rt.seen = afterStop(rt.seen, came, byOwner, Date.now());
  if (came !== 'unheard') rt.nextStatus = 0;
  const error = answer.ok ? '' : answer.error || "The printer didn't take the stop.";
  return { came, error };
}

export async function addRow(row: NewEntry): Promise<WatchEntry | null> {
  const answer = await attempt(back.history_add(row));
  if (!answer.ok) return null;
  ST.history = withRow(ST.history, answer.item);
  return answer.item;
}

export async function raiseAlert(target: TargetView, verdict: Verdict, thumb: string): Promise<void> {
  const { id, name } = target;
  const rt = run(id);
  const { print } = rt.seen;
  // An earlier one must not pass for it meanwhile.
  rt.alert = null;
  const stop = print && answerFor(id) === 'stop' ? await stopPrint(id, print, false) : null;
  if (!rt.seen.vouched) tellRecord(print, true);
  const row = { target: id, name, print, verdict, thumb };
  const entry = await addRow({ ...row, kind: 'alert', open: true });
  if (entry) rt.lastEntry = entry.id;
  if (stop) await addRow({ ...row, ...stopRow(stop) });
  const alert: Alert = {
    at: Date.now(),
    print,
    verdict,
    stopped: stop && stop.came === 'done',
    stopErr: stop?.error ?? '',
    entry: entry?.id ?? null,
    hidden: false,
  };
  rt.alert = alert;
  announce(target, alert);
  redraw();
}

/** The owner asked for it. */
export async function stopAlerted(target: TargetView, alert: Alert): Promise<void> {
  const { id } = target;
  const { print, since } = run(id).seen;
  // It may look fine to the AI by now. Only another print is none of the owner's alert.
  const same = print === alert.print && since <= alert.at;
  if (!alert.print || alert.stopped || (!same && answerFor(id, alert.print) === 'over')) return;
  const stop = await stopPrint(id, alert.print, true);
  // Another try was quicker.
  if (alert.stopped) return;
  await noteStop(target, alert, stop);
  redraw();
}

/** A stop that the printer didn't hear is tried at every look: a failing print goes on for hours. */
export async function stopAgain(target: TargetView): Promise<void> {
  const { id } = target;
  const { alert, statusErr, seen } = run(id);
  if (!alert || !seen.print || statusErr || answerFor(id) !== 'stop') return;
  const stop = await stopPrint(id, seen.print, false, true);
  // The owner may have stopped it by hand.
  if (alert.stopped || stop.came === 'unheard' || stop.came === 'over') return;
  await noteStop(target, alert, stop);
  announce(target, alert);
  redraw();
}

async function noteStop({ id, name }: TargetView, alert: Alert, stop: Stopped): Promise<void> {
  Object.assign(alert, { stopped: stop.came === 'done', stopErr: stop.error });
  await addRow({ target: id, name, verdict: alert.verdict, thumb: null, ...stopRow(stop) });
}

/** Why the print wasn't stopped; empty where nobody has tried. */
export function stopWords(id: string, { print, stopErr }: Alert): string {
  const goesOn = stopErr && answerFor(id, print) === 'stop';
  return goesOn ? `${stopErr} Pelmora keeps trying to stop the print.` : stopErr;
}

function announce({ id, name }: TargetView, alert: Alert): void {
  const { verdict, stopped } = alert;
  void attempt(back.alert({ target: id, name, reason: verdict.reason, stopped: stopped === true }));
  const next = stopped ? 'Pelmora stopped the print.' : stopWords(id, alert) || 'Check the printer now.';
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
 * A watch that can't judge its print must not pass for one that has nothing to tell: each time that it goes blind, the
 * owner hears of it once.
 */
export function noteSight({ id, name }: TargetView, missing: keyof typeof BLIND | null): void {
  const rt = run(id);
  if (!missing) {
    Object.assign(rt, SEES);
    return;
  }
  // A paused print can't fail.
  if (rt.seen.paused && !rt.statusErr) {
    rt.blind = 0;
    return;
  }
  if (++rt.blind < TOO_MANY) return;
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
  stop.came === 'done' ? { kind: 'stopped' } : { kind: 'stop_failed', error: stop.error };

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
    tellRecord(answer.item.print, false);
  }
  const rt = run(id);
  const { print } = rt.seen;
  const isThis =
    rt.alert?.entry === entry ||
    rt.lastEntry === entry ||
    ST.history.some((row) => row.id === entry && print !== null && row.print === print);
  // Nothing is said by it of the print that runs now.
  if (rt.alert?.entry === entry && !openAlert(id)) putAway(id);
  else if (!rt.alert || isThis) {
    const vouched = rt.seen.vouched || isThis;
    rt.seen = { ...afresh(rt.seen, Date.now()), vouched };
    if (vouched) rt.sched = { ...rt.sched, lastAi: Date.now() };
    putAway(id);
    rt.refGray = rt.prevGray;
    if (rt.last?.verdict) rt.last.falseAlarm = true;
  }
  redraw();
}

/** The owner has looked, which doesn't say that it's fine: whoever waits for its pieces goes on asking. */
export function dismiss(id: string): void {
  const rt = run(id);
  if (openAlert(id)) {
    rt.seen = leave(rt.seen);
    // What was mended is watched again as soon as it looks fine.
    rt.sched = { ...rt.sched, lastAi: 0 };
  }
  putAway(id);
  redraw();
}
