import { WITH_EYES } from '../../ai/core/providers.js';
import { on } from '../../base/page/bridge.js';
import { attempt, plainly } from '../../base/page/attempt.js';
import type { Result } from '../../base/core/result.js';
import { PRINTERS_CHANGED } from '../../printer/core/channels.js';
import { isUnclear } from '../../printer/core/status.js';
import { trustPlace } from '../../printer/core/words.js';
import type { WatchSettings, WatchTarget } from '../core/channels.js';
import { afterCheck, afterStatus } from '../core/judge.js';
import { flagGap, interval, longestSkip, noteAi, plan, TIMING } from '../core/plan.js';
import { precheck, T, type Frame } from '../core/precheck.js';
import { perCheck, ratesFor } from '../core/spend.js';
import { effective } from '../core/verdict.js';
import { addRow, noteSight, raiseAlert, stopAgain } from './alerts.js';
import { Busy, closeWebcam, grab } from './camera.js';
import { pause, unpause } from './pause.js';
import type { Shot } from './pictures.js';
import {
  answerFor,
  back,
  forget,
  isBlind,
  hasFalseAlarm,
  keep,
  lastAnswerOf,
  NEW_PRINT,
  openAlert,
  own,
  refresh,
  soon,
  printer,
  provider,
  run,
  runs,
  ST,
  targetOf,
  tellRecord,
  usesWebcam,
  watched,
  type TargetRun,
  type TargetView,
} from './state.js';
import { BLIND } from './words.js';

const TICK = 5000;
/** How long to wait after a limit has stopped a check. */
const LIMIT_WAIT = 60_000;
const WARM_UP = 15 * 60_000;
let timer = 0;

/** Starts or stops the loop, the webcams and the back end, to match what is watched. */
export function syncActive(): void {
  const all = watched();
  tellActive();
  for (const [id] of runs()) {
    if (!all.some((target) => target.id === id && usesWebcam(target))) closeWebcam(id);
    // The alert of a printer that was removed goes with it.
    if (!targetOf(id)) forget(id);
  }
  if (all.length && !timer) timer = window.setInterval(tick, TICK);
  if (!all.length) {
    clearInterval(timer);
    timer = 0;
  }
  soon();
}

let lastActive = '';
function tellActive(): void {
  const all = watched();
  const prints = all.filter(({ id, connected }) => !connected || run(id).status?.printing);
  const now = [all.length > 0, all.some(usesWebcam), prints.length] as const;
  if (now.join() === lastActive) return;
  lastActive = now.join();
  void back.active(...now).catch(() => (lastActive = ''));
}

on(PRINTERS_CHANGED, (printers) => {
  ST.printers = printers;
  syncActive();
});

let lastTick = 0;
function tick(): void {
  const now = Date.now();
  if (now < lastTick) for (const [, rt] of runs()) clockWentBack(rt);
  lastTick = now;
  for (const target of watched()) void step(target);
}

export async function saveSettings(patch: Partial<WatchSettings>): Promise<Result> {
  const answer = await keep(patch);
  const { settings, spend, day, paused } = ST;
  if (answer.ok && settings && paused) {
    const raised =
      (paused.why === 'cap' && settings.cap > spend.cost) ||
      (paused.why === 'day' && settings.perDay > day.checks);
    if (raised) {
      unpause();
      for (const [, rt] of runs()) Object.assign(rt, { capped: false, holdUntil: 0, aiErr: '' });
    }
  }
  syncActive();
  return answer;
}

export function setTarget(id: string, patch: Partial<WatchTarget>): Promise<Result> {
  const now = targetOf(id)?.cfg ?? { on: false, cam: 'usb' as const, autoStop: false };
  return putTarget(id, { ...now, ...patch });
}

/** Saves a target, or removes it if none is given. */
export async function putTarget(id: string, target?: WatchTarget): Promise<Result> {
  const { settings } = ST;
  if (!settings) return { ok: false };
  const before = settings.targets[id];
  // Don't wait for the answer, because the owner's next change is made on top of this one.
  settings.targets = withTarget(settings.targets, id, target);
  const answer = await saveSettings({ targets: settings.targets });
  // Undo only this change, because other targets may have been changed meanwhile.
  if (!answer.ok) settings.targets = withTarget(settings.targets, id, before);
  return answer;
}

function withTarget(targets: WatchSettings['targets'], id: string, target?: WatchTarget) {
  const { [id]: _old, ...others } = targets;
  return target ? { ...targets, [id]: target } : others;
}

/** Looks at a target once: at its printer, its camera and, if it's time, with the AI. `force` is for "Check now". */
export async function step(target: TargetView, force = false): Promise<void> {
  const rt = run(target.id);
  if (rt.busy) return;
  rt.busy = true;
  try {
    await look(target, force);
  } catch (error) {
    reportError(error);
  } finally {
    rt.busy = false;
    tellActive();
    soon();
  }
}

async function look(target: TargetView, force: boolean): Promise<void> {
  const { id, connected, cfg } = target;
  const rt = run(id);
  if (!connected && cfg.until && Date.now() >= cfg.until) {
    rt.ended = true;
    await setTarget(id, { on: false });
    return;
  }
  if (connected && (force || Date.now() >= rt.nextStatus)) {
    await askStatus(id);
    if (!targetOf(id)) return;
    await stopAgain(target);
  }
  const printing = connected ? rt.status?.printing === true : true;
  if (!force && Date.now() < rt.nextFrame) return;
  rt.nextFrame = Date.now() + (printing ? TIMING.frame : TIMING.status);
  if (isBlind(target)) return;

  let shot: Shot;
  try {
    shot = await grab(target);
    rt.camErr = '';
  } catch (error) {
    if (error instanceof Busy) rt.nextFrame = 0;
    else {
      rt.camErr = plainly(error, "The camera didn't send a picture.");
      if (printing) noteSight(target, rt.statusErr ? 'printer' : 'camera');
    }
    return;
  }
  try {
    const gray = shot.gray();
    rt.view = shot.view(rt.view);
    rt.viewAt = Date.now();
    rt.pre = precheck(gray, rt.prevGray, rt.refGray, rt.aiGray);
    if (printing) noteSight(target, missing(rt));
    rt.prevGray = gray;
    rt.refGray ??= gray;
    const answer = lastAnswerOf(rt);
    rt.plan = force
      ? { ai: true, why: 'due' }
      : plan(rt.sched, Date.now(), {
          printing,
          pre: rt.pre,
          confirm: answerFor(id) === 'check',
          timing: {
            ai: interval(answer, rt.seen),
            minGap: flagGap(rt.sched),
            // Ask a failing AI less often. Otherwise, half an hour of that would use up the checks of the hour.
            ...(rt.aiErr && { minGap: TIMING.ai, confirm: TIMING.ai }),
            maxSkip: longestSkip(answer, rt.seen, !rt.statusErr),
          },
        });
    // Show the picture now, because the AI takes a while.
    soon();
    if (rt.plan.ai && (force || Date.now() >= rt.holdUntil)) await aiCheck(target, shot, gray);
  } finally {
    shot.done();
  }
}

/** What is missing to judge the print. A limit doesn't count, because the owner has read about it already. */
function missing({ pre, last, aiErr, capped }: TargetRun): 'camera' | 'ai' | null {
  // A working camera never sends the very same picture twice. This one hangs.
  if (pre!.diffPrev === 0 || pre!.mean < T.dark || last?.verdict?.reason === 'camera_blocked')
    return 'camera';
  return (aiErr && !capped) || last?.verdict === null ? 'ai' : null;
}

/** Starts all waits anew. Otherwise they would last until the clock shows the old time again. */
function clockWentBack(rt: TargetRun): void {
  Object.assign(rt, { nextFrame: 0, nextStatus: 0, holdUntil: 0 });
  rt.sched = { ...rt.sched, lastAi: 0 };
}

async function askStatus(id: string): Promise<void> {
  const rt = run(id);
  const answer = await attempt(printer.status(id), 'Something went wrong talking to the printer.');
  rt.nextStatus = Date.now() + TIMING.status;
  if (!answer.ok) {
    const code = 'code' in answer ? answer.code : undefined;
    if (code === 'GONE') {
      await refresh();
      return syncActive();
    }
    // The printer is answering another request. Ask it again at the next tick.
    if (code === 'BUSY') rt.nextStatus = 0;
    else {
      const why = answer.error || "The printer didn't answer.";
      rt.statusErr = why + trustPlace(why, code);
    }
    // After a restart of the computer, the print may go on although the printer doesn't answer.
    if ('atWork' in answer && answer.atWork)
      rt.status ??= { printing: true, state: 'Printing', progress: null, file: null };
    return;
  }
  const { printing, state, progress, file, print } = answer.status;
  if (isUnclear(answer.status) && rt.seen.print !== null) {
    // The print may go on, so it is watched as if the printer didn't answer.
    rt.statusErr = "The printer can't say what it is doing right now.";
    return;
  }
  rt.status = { printing, state, progress, file };
  rt.latest = print?.id ?? rt.latest;
  rt.statusErr = '';
  if (isUnclear(answer.status)) return;
  const before = rt.seen;
  const now = { print: printing && print ? print.id : null, paused: state === 'Paused' };
  rt.seen = afterStatus(before, now, Date.now());
  // This is the first status after a restart: an earlier alert, and what the owner said about the print, still count.
  if (!before.statusAt && now.print !== null) {
    const looks = rt.alert?.print === now.print ? 'failed earlier' : rt.seen.looks;
    const vouched = hasFalseAlarm(now.print);
    rt.seen = { ...rt.seen, looks, vouched };
    if (vouched) rt.sched = { ...rt.sched, lastAi: Date.now() };
  }
  if (now.print !== before.print)
    // A print that failed before a restart isn't heating up anymore.
    Object.assign(rt, NEW_PRINT, { begun: rt.seen.looks === 'failed earlier' ? 0 : Date.now() });
  else if (before.paused && !now.paused)
    // If the owner has fixed the print, it takes a while until it looks fine. So the next check comes after a full wait.
    Object.assign(rt, { refGray: null, last: null, sched: { ...rt.sched, lastAi: Date.now() } });
  else if (before.looks === 'failed' && rt.seen.looks === 'recheck')
    Object.assign(rt, { nextFrame: 0, sched: { ...rt.sched, lastAi: 0 } });
}

/**
 * Whether something must lie on the plate by now. The progress alone doesn't tell, because many printers count the bytes of
 * the file. In a small one, a tenth are preview pictures, which are read before the printer has even heated up.
 */
const isUnderWay = ({ begun }: TargetRun): boolean => Math.abs(Date.now() - begun) > WARM_UP;

async function aiCheck(target: TargetView, shot: Shot, gray: Frame): Promise<void> {
  const { id, name, connected } = target;
  const rt = run(id);
  const { since } = rt.seen;
  const isSamePicture = rt.pre?.diffAi === 0;
  // Read the keys again: another program may have locked them while Pelmora started.
  if (!provider()) await own.office.refreshKeys().catch(() => {});
  const ai = provider();
  if (!ai) {
    rt.aiErr = `Add a ${WITH_EYES} key in Settings first. ${BLIND}`;
    return;
  }
  const rates = PLM_AI.rates(ai);
  const price = perCheck(ai, ratesFor(ai, rates));
  const limit = PLM_AI.limit(ai, price);
  if (limit) {
    Object.assign(rt, { aiErr: limit, capped: true, holdUntil: Date.now() + LIMIT_WAIT });
    return pause('office');
  }
  const request = {
    target: id,
    provider: ai,
    model: PLM_AI.model(ai),
    image: shot.forAi().replace(/^.*,/, ''),
    rates,
    left: PLM_AI.left(),
    progress: connected && rt.status?.printing && isUnderWay(rt) ? rt.status.progress : null,
  };
  const answer = await PLM_AI.pays(() => attempt(back.check(request)), ai, 'watch', price);
  if (!answer.ok) {
    rt.aiErr = answer.error || "The AI check didn't work.";
    rt.capped = typeof answer.budget === 'string';
    if (typeof answer.budget === 'string') {
      rt.holdUntil = Date.now() + LIMIT_WAIT;
      pause(answer.budget);
    } else if (!answer.busy) rt.sched = noteAi(rt.sched, Date.now());
    return;
  }
  const now = Date.now();
  Object.assign(rt, { aiErr: '', capped: false });
  rt.sched = noteAi(rt.sched, now);
  rt.aiGray = gray;
  ST.spend = answer.spend;
  ST.day = answer.day;
  unpause();

  const { verdict } = answer;
  const eff = effective(verdict);
  // The AI may have taken so long that the printer is at another print by now, or was resumed.
  if (eff === 'failed' && connected) await askStatus(id);
  if (rt.seen.since !== since) return;
  rt.last = { at: now, verdict, eff, falseAlarm: false };
  if (!verdict) return;
  if (eff === 'ok') {
    rt.refGray = gray;
    tellRecord(rt.seen.print, false);
  }
  // After "Check now" on a camera that hangs, this is the same picture again. It can't confirm a failure.
  if (eff === 'failed' && isSamePicture) return;
  const { seen, alert } = afterCheck(rt.seen, verdict, now);
  rt.seen = seen;
  if (eff === 'ok') return;
  const thumb = shot.thumb();
  // The owner may have switched the watch off while the AI was looking.
  const current = targetOf(id);
  if (alert && current?.cfg.on) return raiseAlert(current, verdict, thumb);
  await stopAgain(target);
  // Until the owner has seen the alert, its row in the history is enough.
  if (openAlert(id)) return;
  const row = await addRow({ target: id, name, print: rt.seen.print, kind: 'check', verdict, thumb });
  if (row) rt.lastEntry = row.id;
}
