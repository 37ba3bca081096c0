import { WITH_EYES } from '../../ai/core/providers.js';
import { on } from '../../base/page/bridge.js';
import { attempt, plainly } from '../../base/page/attempt.js';
import type { Result } from '../../base/core/result.js';
import { PRINTERS_CHANGED } from '../../printer/core/channels.js';
import { isUnclear } from '../../printer/core/status.js';
import { trustPlace } from '../../printer/core/words.js';
import type { WatchSettings, WatchTarget } from '../core/channels.js';
import { afterLook, afterStatus } from '../core/judge.js';
import { flagGap, interval, noteAi, patience, plan, TIMING } from '../core/plan.js';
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
  isBlind,
  isCalledFine,
  forget,
  keep,
  NEW_PRINT,
  openAlert,
  own,
  refresh,
  soon,
  printer,
  provider,
  run,
  runs,
  saidOf,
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
const HOLD = 60_000;
const WARM = 15 * 60_000;
let timer = 0;

/** Brings the loop, the webcams and the back end in line with what is watched. */
export function syncActive(): void {
  const all = watched();
  tellActive();
  for (const [id] of runs()) {
    if (!all.some((one) => one.id === id && usesWebcam(one))) closeWebcam(id);
    // A printer that was removed takes its alert along.
    if (!targetOf(id)) forget(id);
  }
  if (all.length && !timer) timer = window.setInterval(tick, TICK);
  if (!all.length) {
    clearInterval(timer);
    timer = 0;
  }
  soon();
}

let told = '';
function tellActive(): void {
  const all = watched();
  const prints = all.filter(({ id, connected }) => !connected || run(id).status?.printing);
  const now = [all.length > 0, all.some(usesWebcam), prints.length] as const;
  if (now.join() === told) return;
  told = now.join();
  void back.active(...now).catch(() => (told = ''));
}

on(PRINTERS_CHANGED, (printers) => {
  ST.printers = printers;
  syncActive();
});

let ticked = 0;
function tick(): void {
  const now = Date.now();
  if (now < ticked) for (const [, rt] of runs()) clockWentBack(rt);
  ticked = now;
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

/** Without a target it is removed. */
export async function putTarget(id: string, target?: WatchTarget): Promise<Result> {
  const { settings } = ST;
  if (!settings) return { ok: false };
  const before = settings.targets[id];
  // At once: the next change is made on top of this one.
  settings.targets = withTarget(settings.targets, id, target);
  const answer = await saveSettings({ targets: settings.targets });
  // Others may have been changed meanwhile.
  if (!answer.ok) settings.targets = withTarget(settings.targets, id, before);
  return answer;
}

function withTarget(targets: WatchSettings['targets'], id: string, target?: WatchTarget) {
  const { [id]: _old, ...others } = targets;
  return target ? { ...targets, [id]: target } : others;
}

/** One look at a target: its printer, its camera and, when it is time, the AI. `force` is the owner's "Check now". */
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
    const said = saidOf(rt);
    rt.plan = force
      ? { ai: true, why: 'due' }
      : plan(rt.sched, Date.now(), {
          printing,
          pre: rt.pre,
          confirm: answerFor(id) === 'look',
          timing: {
            ai: interval(said, rt.seen),
            minGap: flagGap(rt.sched),
            // An AI that fails for half an hour would use up the hour's looks.
            ...(rt.aiErr && { minGap: TIMING.ai, confirm: TIMING.ai }),
            maxSkip: patience(said, rt.seen, !rt.statusErr),
          },
        });
    // Waiting for the AI takes a while: the picture is shown before.
    soon();
    if (rt.plan.ai && (force || Date.now() >= rt.holdUntil)) await aiCheck(target, shot, gray);
  } finally {
    shot.done();
  }
}

/** What it takes to judge the print, and isn't there. Of a limit the owner has heard already. */
function missing({ pre, last, aiErr, capped }: TargetRun): 'camera' | 'ai' | null {
  // A camera that hangs sends the same picture for ever; a living one never does.
  if (pre!.diffPrev === 0 || pre!.mean < T.dark || last?.verdict?.reason === 'camera_blocked')
    return 'camera';
  return (aiErr && !capped) || last?.verdict === null ? 'ai' : null;
}

/** Nothing may wait for hours until the old time comes again. */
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
    // It answers somebody else, and is asked again at the next beat.
    if (code === 'BUSY') rt.nextStatus = 0;
    else {
      const why = answer.error || "The printer didn't answer.";
      rt.statusErr = why + trustPlace(why, code);
    }
    // After a restart of the computer, its print must not pass for none.
    if ('atWork' in answer && answer.atWork)
      rt.status ??= { printing: true, state: 'Printing', progress: null, file: null };
    return;
  }
  const { printing, state, progress, file, print } = answer.status;
  if (isUnclear(answer.status) && rt.seen.print !== null) {
    // That print may go on: it is watched like one whose printer doesn't answer.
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
  // What was known of it, and what its owner has said, holds after a restart, too.
  if (!before.told && now.print !== null) {
    const looks = rt.alert?.print === now.print ? 'told' : rt.seen.looks;
    const vouched = isCalledFine(now.print);
    rt.seen = { ...rt.seen, looks, vouched };
    if (vouched) rt.sched = { ...rt.sched, lastAi: Date.now() };
  }
  if (now.print !== before.print)
    // One that had failed before a restart isn't heating up.
    Object.assign(rt, NEW_PRINT, { begun: rt.seen.looks === 'told' ? 0 : Date.now() });
  else if (before.paused && !now.paused)
    // What was mended needs a while to look so: the next look comes after a whole interval.
    Object.assign(rt, { refGray: null, last: null, sched: { ...rt.sched, lastAi: Date.now() } });
  else if (before.looks === 'failed' && rt.seen.looks === 'doubt')
    Object.assign(rt, { nextFrame: 0, sched: { ...rt.sched, lastAi: 0 } });
}

/**
 * Whether something must lie on the plate. Percent alone don't tell: many count the file's bytes, and in a small file the
 * slicer's pictures are a tenth of it, which is read before the printer has heated up and measured its plate.
 */
const isUnderWay = ({ begun }: TargetRun): boolean => Math.abs(Date.now() - begun) > WARM;

async function aiCheck(target: TargetView, shot: Shot, gray: Frame): Promise<void> {
  const { id, name, connected } = target;
  const rt = run(id);
  const { since } = rt.seen;
  const known = rt.pre?.diffAi === 0;
  // Another program may have held the keys while Pelmora started.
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
    Object.assign(rt, { aiErr: limit, capped: true, holdUntil: Date.now() + HOLD });
    return pause('office');
  }
  const asked = {
    target: id,
    provider: ai,
    model: PLM_AI.model(ai),
    image: shot.forAi().replace(/^.*,/, ''),
    rates,
    left: PLM_AI.left(),
    progress: connected && rt.status?.printing && isUnderWay(rt) ? rt.status.progress : null,
  };
  const answer = await PLM_AI.pays(() => attempt(back.check(asked)), ai, 'watch', price);
  if (!answer.ok) {
    rt.aiErr = answer.error || "The AI check didn't work.";
    rt.capped = typeof answer.budget === 'string';
    if (typeof answer.budget === 'string') {
      rt.holdUntil = Date.now() + HOLD;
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
  // The AI may have taken so long that the printer is at another print by now, or at work again.
  if (eff === 'failed' && connected) await askStatus(id);
  if (rt.seen.since !== since) return;
  rt.last = { at: now, verdict, eff, falseAlarm: false };
  if (!verdict) return;
  if (eff === 'ok') {
    rt.refGray = gray;
    tellRecord(rt.seen.print, false);
  }
  // "Check now" on a camera that hangs: no second look.
  if (eff === 'failed' && known) return;
  const { seen, alert } = afterLook(rt.seen, verdict, now);
  rt.seen = seen;
  if (eff === 'ok') return;
  const thumb = shot.thumb();
  // The owner may have switched the watch off while the AI was looking.
  const still = targetOf(id);
  if (alert && still?.cfg.on) return raiseAlert(still, verdict, thumb);
  await stopAgain(target);
  // The alert's own row says it, until the owner has looked.
  if (openAlert(id)) return;
  const row = await addRow({ target: id, name, print: rt.seen.print, kind: 'check', verdict, thumb });
  if (row) rt.lastEntry = row.id;
}
