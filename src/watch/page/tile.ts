import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { switchOf, tickOf } from '../../base/page/kit/form.js';
import { interval } from '../core/plan.js';
import { WORDS } from '../core/verdict.js';
import { askAutoStop, removeWebcam, stopNow, toggle } from './actions.js';
import { dismiss, falseAlarm, stopWords } from './alerts.js';
import { step } from './loop.js';
import {
  answerFor,
  isBlind,
  isEarlier,
  lastAnswerOf,
  openAlert,
  redraw,
  run,
  ST,
  usesWebcam,
  type TargetView,
} from './state.js';
import { pickWebcam, setCam, webcamPicker } from './webcams.js';
import { ago, clock, inMin, kindWord, pct } from './words.js';

type State = 'off' | 'none' | 'fail' | 'warn' | 'idle' | 'on';

function stateOf(target: TargetView): [State, string] {
  const { camErr, aiErr, capped, status, last } = run(target.id);
  if (isBlind(target)) return ['none', 'Not supported yet'];
  if (openAlert(target.id)) return ['fail', 'Print may have failed'];
  if (!target.cfg.on) return ['off', 'Off'];
  if (camErr) return ['warn', 'Camera problem'];
  if (capped) return ['warn', 'Limit reached'];
  if (target.connected && status && !status.printing) return ['idle', 'Waiting for a print'];
  if (aiErr) return ['warn', "Can't check"];
  if (last?.eff === 'warning') return ['warn', 'Warning'];
  if (last?.eff === 'failed' && !last.falseAlarm) return ['warn', 'Checking again'];
  return ['on', 'Watching'];
}

const TAGS: Record<State, string> = {
  off: '',
  none: '',
  fail: 'full bad',
  warn: 'warn',
  idle: 'open teal',
  on: 'full teal',
};

export function tile(target: TargetView): Drawn {
  const { id, name } = target;
  const [state, words] = stateOf(target);
  const heading = `pwName-${id}`;
  return el(
    'section.watch-tile',
    { key: id, class: state, 'aria-labelledby': heading },
    el(
      'header',
      el('div.grow', el('h3.clip', { id: heading, title: name }, name), el('p.hint', kindWord(target))),
      el('span.tag', { class: TAGS[state] }, words),
    ),
    el('div.watch-seen', picture(target), el('div.watch-lines', lines(target))),
    el('div.watch-side', alertBox(target), controls(target)),
  );
}

function picture(target: TargetView): Drawn {
  const { view, viewAt, camErr } = run(target.id);
  if (isBlind(target))
    return el(
      'div.watch-view',
      { key: 'view' },
      el('b', 'Not supported yet'),
      el(
        'p',
        `This printer's camera only sends a video stream (needs the video add-on coming later).${ST.usbOk ? ' You can point a USB webcam at it instead.' : ''}`,
      ),
    );
  if (view)
    return el(
      'div.watch-view',
      { key: 'view' },
      el('div', { role: 'img', 'aria-label': `Camera picture of ${target.name}` }, view),
      el('span.age.num', `Picture from ${ago(viewAt)}`),
    );
  return el(
    'div.watch-view',
    { key: 'view' },
    el(
      'p',
      target.cfg.on ? camErr || 'Getting the first picture…' : 'Turn on watching to see the camera here.',
    ),
  );
}

/** Scrolls to the tile of a new alert, which moves to the top of the list. */
function bringUp(box: HTMLElement | null): void {
  if (box) setTimeout(() => box.closest('.watch-tile')?.scrollIntoView({ block: 'start' }));
}

function alertBox(target: TargetView): Drawn {
  const { alert, seen } = run(target.id);
  if (!alert) return null;
  const past = !openAlert(target.id);
  const { verdict, stopped, entry } = alert;
  const over = alert.print === seen.print ? 'A later look found nothing wrong.' : 'That print is over.';
  const look = past ? over : stopWords(target.id, alert) || 'Go and look at the printer.';
  const next = stopped ? 'Pelmora stopped the print.' : look;
  return el(
    'div.watch-alert',
    { key: 'alert', ref: bringUp },
    el('h4', isEarlier(target.id, alert) ? 'An earlier print may have failed' : 'Your print may have failed'),
    el('p', `${WORDS[verdict.reason]} (${pct(verdict)}). ${next}`),
    target.connected &&
      !stopped &&
      !past &&
      alert.print &&
      press('Stop the print', () => stopNow(target, alert), 'danger block', { key: 'stop' }),
    press('I checked it', () => dismiss(target.id), 'block', { key: 'seen' }),
    entry && press("False alarm (it's fine)", () => falseAlarm(entry, target.id), 'block', { key: 'false' }),
  );
}

function lines(target: TargetView): Drawn {
  const { connected, cfg } = target;
  const { status, statusErr, view, camErr, last, aiErr, ended } = run(target.id);
  const line = (key: string, words: Drawn, look = '') => el('p', { key, class: look }, words);
  const progress = status?.printing && status.progress !== null ? ` (${Math.round(status.progress)}%)` : '';
  return [
    connected &&
      status &&
      line('status', `Printer: ${status.state}${progress}${status.file ? ` · ${status.file}` : ''}`, 'clip'),
    !cfg.on && ended && line('ended', 'Watching ended (the time you picked is up).'),
    cfg.on && [
      statusErr && line('status error', statusErr, 'message bad'),
      // Without a picture, the error stands in the picture's place.
      view && !isBlind(target) && camErr && line('camera', camErr, 'message bad'),
      last && lastLine(target),
      aiErr && line('ai', aiErr, 'message bad'),
      !isBlind(target) && line('next', nextLine(target), 'hint'),
      !connected && cfg.until != null && line('until', `Watching until ${clock(cfg.until)}.`, 'hint'),
    ],
  ];
}

function lastLine({ id }: TargetView): Drawn {
  const { at, verdict, eff, falseAlarm: marked } = run(id).last!;
  const look = !verdict
    ? 'hint'
    : eff === 'ok'
      ? 'message good'
      : eff === 'failed'
        ? 'message bad'
        : 'message warn';
  return el(
    'p',
    { key: 'last', class: look },
    `Last AI check (${ago(at)}): `,
    verdict
      ? `${WORDS[verdict.reason]} (${pct(verdict)})${marked ? ' · marked as a false alarm' : ''}.`
      : "the answer couldn't be read, so it was ignored.",
  );
}

function nextLine({ id, connected }: TargetView): string {
  const rt = run(id);
  const { status, sched, plan, capped, seen } = rt;
  if (connected && status && !status.printing)
    return 'Waiting for a print to start. No AI checks (and no cost) until then.';
  // The line about the limit says when the checks go on.
  if (capped) return '';
  if (answerFor(id) === 'check') return 'Taking a second look in about a minute to be sure.';
  if (!sched.lastAi) return '';
  const skipped = plan && !plan.ai && plan.skip === 'unchanged';
  return `Next AI check ${inMin(sched.lastAi + interval(lastAnswerOf(rt), seen) - Date.now())}${skipped ? " (skipped while the picture doesn't change)" : ''}.`;
}

function controls(target: TargetView): Drawn {
  const { id, name, connected, kind, cfg } = target;
  const blind = isBlind(target);
  return el(
    'div.watch-controls',
    { key: 'controls' },
    el(
      'div.row',
      switchOf('Watch this printer', cfg.on, (on) => void toggle(target, on), undefined, {
        'aria-label': `Watch ${name}`,
        disabled: blind,
      }),
      cfg.on &&
        !blind &&
        press('Check now', () => checkNow(target), 'small push', { key: 'now', disabled: run(id).busy }),
    ),
    camera(target),
    ST.usbPick === id && webcamPicker(id),
    connected &&
      !blind &&
      tickOf(
        `Stop the print automatically when it fails${kind === 'bambu' ? ' (needs Developer mode on the printer)' : ''}`,
        // Only a printer that is watched is ever stopped.
        cfg.on && cfg.autoStop,
        (on) => void askAutoStop(target, on),
      ),
  );
}

function checkNow(target: TargetView): Promise<void> {
  const looked = step(target, true);
  redraw();
  return looked;
}

function camera(target: TargetView): Drawn {
  const { id, connected, printerCam, cfg } = target;
  if (ST.usbPick === id) return null;
  const link = (words: string, onclick: () => unknown, look = '') =>
    el('button.link', { key: words, type: 'button', class: look, onclick }, words);
  const webcam = usesWebcam(target);
  const another = ST.usbOk && link('Pick another webcam', () => pickWebcam(id));
  if (!connected)
    return el(
      'p.hint',
      { key: 'camera' },
      `Camera: USB webcam${cfg.usbLabel ? ` (${cfg.usbLabel})` : ''} `,
      another,
      ' ',
      link('Remove', () => removeWebcam(target), 'remove'),
    );
  if (webcam)
    return el(
      'p.hint',
      { key: 'camera' },
      `Camera: USB webcam${cfg.usbLabel ? ` (${cfg.usbLabel})` : ''} `,
      printerCam && [link("Use the printer's camera", () => setCam(id, 'printer')), ' '],
      another,
    );
  if (!printerCam)
    return ST.usbOk && press('Use a USB webcam instead', () => pickWebcam(id), 'small', { key: 'camera' });
  return el(
    'p.hint',
    { key: 'camera' },
    "Camera: the printer's own camera ",
    ST.usbOk && link('Use a USB webcam instead', () => pickWebcam(id)),
  );
}
