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

interface StopResult {
  end: StopEnd;
  error: string;
}
const ENDS: Record<string, StopEnd | undefined> = { DEVELOPER: 'refused', OTHER_PRINT: 'over' };

/** Stops the print. If the printer is busy with another request, this waits for its turn, unless `once` is set. */
async function stopPrint(id: string, print: string, byOwner: boolean, once = false): Promise<StopResult> {
  const stop = () => attempt(printer.stop_print(id, print), 'Something went wrong talking to the printer.');
  // The owner may switch auto-stop off while this waits.
  const answer = await (once ? stop() : inTurn(stop, () => byOwner || answerFor(id) === 'stop'));
  const code = answer.ok || !('code' in answer) ? '' : (answer.code ?? '');
  const end = answer.ok ? 'done' : (ENDS[code] ?? 'unheard');
  const rt = run(id);
  // If the printer is at another print by now, this says nothing about that one.
  if (rt.seen.print === print) rt.seen = afterStop(rt.seen, end, byOwner, Date.now());
  if (end !== 'unheard') rt.nextStatus = 0;
  const error = answer.ok ? '' : answer.error || "The printer didn't take the stop.";
  return { end, error };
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
  // Hide an earlier alert at once, so that nobody takes it for the new one, which isn't ready yet.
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
    stopped: stop && stop.end === 'done',
    stopErr: stop?.error ?? '',
    entry: entry?.id ?? null,
    hidden: false,
  };
  rt.alert = alert;
  announce(target, alert);
  redraw();
}

/** Stops the print that an alert is about, because the owner clicked "Stop the print". */
export async function stopAlerted(target: TargetView, alert: Alert): Promise<void> {
  const { id } = target;
  const { print, since } = run(id).seen;
  // Stop the print even if it looks fine to the AI by now, but never another print than the one of the alert.
  const isSamePrint = print === alert.print && since <= alert.at;
  if (!alert.print || alert.stopped || (!isSamePrint && answerFor(id, alert.print) === 'over')) return;
  const stop = await stopPrint(id, alert.print, true);
  // `stopAgain` may have stopped it meanwhile.
  if (alert.stopped) return;
  await noteStop(target, alert, stop);
  redraw();
}

/** Repeats a stop that didn't reach the printer, because a failing print can go on for hours. */
export async function stopAgain(target: TargetView): Promise<void> {
  const { id } = target;
  const { alert, statusErr, seen } = run(id);
  if (!alert || !seen.print || statusErr || answerFor(id) !== 'stop') return;
  const stop = await stopPrint(id, seen.print, false, true);
  // The owner may have stopped it by hand.
  if (alert.stopped) return;
  // An earlier stop that wasn't heard is already in the history, and this one will be repeated.
  if (stop.end === 'unheard' || stop.end === 'over') return;
  await noteStop(target, alert, stop);
  announce(target, alert);
  redraw();
}

async function noteStop({ id, name }: TargetView, alert: Alert, stop: StopResult): Promise<void> {
  Object.assign(alert, { stopped: stop.end === 'done', stopErr: stop.error });
  await addRow({ target: id, name, verdict: alert.verdict, thumb: null, ...stopRow(stop) });
}

/** Why the print wasn't stopped. Empty when nobody has tried to. */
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

/** After this many looks in a row that showed nothing, the owner gets a notice. Most are 20 seconds apart. */
const MOST_BLIND_LOOKS = 30;
const HANGS = 'The camera keeps sending the same picture. Turn it off and on again.';

/**
 * Notes whether this look could judge the print. If none can for a while, the owner gets one notice, because a watch that
 * sees nothing must not pass for one that has nothing to report.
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
  if (++rt.blind < MOST_BLIND_LOOKS) return;
  if (!rt.camErr && rt.pre && rt.pre.diffPrev === 0 && rt.pre.mean >= T.dark) rt.camErr = HANGS;
  if (rt.blindReported) return;
  rt.blindReported = true;
  void attempt(back.blind(id, name, missing));
  const { title, why } = BLIND[missing];
  tellPhones(
    { title, body: `${name}: nobody would notice if the print fails.` },
    { task: `${name}: ${title}`, text: why },
  );
}

const stopRow = (stop: StopResult): Pick<NewEntry, 'kind' | 'error'> =>
  stop.end === 'done' ? { kind: 'stopped' } : { kind: 'stop_failed', error: stop.error };

/** `notice` is what the phone shows as a notification, `more` what it shows in its list. */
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
  ST.phoneItems = [item, ...ST.phoneItems].slice(0, 40);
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
  // The alert was about an earlier print, so this says nothing about the one that is printing now.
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

/** The owner has seen the alert. That doesn't mean that the print is fine, so it still looks failed to My shop. */
export function dismiss(id: string): void {
  const rt = run(id);
  if (openAlert(id)) {
    rt.seen = leave(rt.seen);
    // Check the print soon. If the owner has fixed the problem, Print watch can watch for the next one.
    rt.sched = { ...rt.sched, lastAi: 0 };
  }
  putAway(id);
  redraw();
}
