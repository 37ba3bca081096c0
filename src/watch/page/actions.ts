import { WITH_EYES } from '../../ai/core/providers.js';
import { afresh } from '../core/judge.js';
import { stopAlerted } from './alerts.js';
import { closeWebcam } from './camera.js';
import { putTarget, setTarget, step } from './loop.js';
import {
  forget,
  NEW_PRINT,
  own,
  provider,
  putAway,
  redraw,
  run,
  ST,
  targetOf,
  type Alert,
  type TargetView,
} from './state.js';

const HOUR = 3_600_000;

export async function toggle(target: TargetView, on: boolean): Promise<void> {
  const { id, connected, cfg } = target;
  ST.msg = '';
  if (on && !provider()) {
    ST.msg = `Add a ${WITH_EYES} key in Settings first.`;
    return redraw();
  }
  const rt = run(id);
  putAway(id);
  if (on) {
    Object.assign(rt, {
      nextFrame: 0,
      nextStatus: 0,
      camErr: '',
      aiErr: '',
      ...NEW_PRINT,
      seen: afresh(rt.seen, Date.now()),
      prevGray: null,
      aiGray: null,
      ended: false,
      // `aiTimes` stays: the checks of the last hour still count.
      sched: { ...rt.sched, lastAi: 0 },
    });
  } else closeWebcam(id);
  await setTarget(id, { on, ...(on && !connected && { until: Date.now() + (cfg.hours ?? 8) * HOUR }) });
  redraw();
  const now = targetOf(id);
  if (now?.cfg.on) void step(now);
}

export async function askAutoStop(target: TargetView, on: boolean): Promise<void> {
  const bambu =
    target.kind === 'bambu'
      ? ' Bambu Lab printers only take a stop from other apps when Developer mode is on (on the printer: Settings > Network).'
      : '';
  const watch = target.cfg.on
    ? ''
    : ' This also turns on "Watch this printer": while it prints, your AI checks its pictures, paid on your own key.';
  const sure =
    !on ||
    (await own.office.confirm({
      title: 'Stop the print automatically?',
      text: `When the AI answers "failed" twice in a row, Pelmora cancels the print. The AI can be wrong, so this can also stop a print that was fine. A canceled print can't be resumed.${bambu}${watch}`,
      yes: 'Stop prints that fail',
      danger: false,
    }));
  if (!sure) return redraw();
  const rt = run(target.id);
  // This also takes back a stop that the owner asked for and that never reached the printer.
  if (!on) rt.seen = { ...rt.seen, stopWanted: false };
  // The owner may have fixed the print since its alert, so judge it anew, unless it already looks fine.
  else if (!rt.seen.stopWanted && rt.seen.looks !== 'fine') rt.seen = afresh(rt.seen, Date.now());
  await setTarget(target.id, { autoStop: on });
  const now = targetOf(target.id);
  // Only a printer that is watched is ever stopped.
  if (on && now?.cfg.autoStop && !now.cfg.on) return toggle(now, true);
  redraw();
}

/** Stops the print that the alert is about, and no other. */
export async function stopNow(target: TargetView, alert: Alert): Promise<void> {
  const sure = await own.office.confirm({
    title: `Stop the print on ${target.name}?`,
    text: "It can't be resumed.",
    yes: 'Stop the print',
  });
  if (sure) await stopAlerted(target, alert);
}

export async function removeWebcam({ id, name }: TargetView): Promise<void> {
  const sure = await own.office.confirm({
    title: `Remove ${name} from Print watch?`,
    text: 'Its rows in the history stay.',
    yes: 'Remove',
  });
  if (!sure) return;
  closeWebcam(id);
  const answer = await putTarget(id);
  if (answer.ok) forget(id);
  redraw();
}
