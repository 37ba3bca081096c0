import { freeName } from '../../base/core/free_name.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { afresh } from '../core/judge.js';
import { closeWebcam, webcamNames } from './camera.js';
import { setTarget } from './loop.js';
import { closePicker, redraw, run, ST, targets } from './state.js';

/** Opens the list of webcams for a target and looks for them. */
export async function pickWebcam(id: string): Promise<void> {
  if (ST.newUsb?.id !== id) ST.newUsb = null;
  ST.usbPick = id;
  ST.cams = null;
  redraw();
  const names = await webcamNames();
  if (ST.usbPick !== id) return;
  ST.cams = names;
  redraw();
}

/** Watches with another camera, and forgets what the old one showed. */
export async function setCam(id: string, cam: 'printer' | 'usb', usbLabel?: string): Promise<void> {
  closeWebcam(id);
  const rt = run(id);
  Object.assign(rt, {
    seen: afresh(rt.seen, Date.now()),
    last: null,
    view: null,
    camErr: '',
    prevGray: null,
    refGray: null,
    aiGray: null,
    nextFrame: 0,
  });
  closePicker();
  await setTarget(id, { cam, ...(usbLabel !== undefined && { usbLabel }) });
  redraw();
}

async function choose(id: string, label: string): Promise<void> {
  const { newUsb } = ST;
  if (newUsb?.id !== id) return setCam(id, 'usb', label);
  const others = targets().map((target) => target.name);
  const name = newUsb.name.trim().slice(0, 40) || freeName('USB webcam', others);
  closePicker();
  await setTarget(id, {
    on: false,
    cam: 'usb',
    autoStop: false,
    usbLabel: label,
    name,
    hours: newUsb.hours,
  });
  redraw();
}

const cancel = () => {
  closePicker();
  redraw();
};

export function webcamPicker(id: string): Drawn {
  const { cams } = ST;
  if (!cams) return el('p.message.spinner', { key: 'cams', role: 'status' }, 'Looking for USB webcams…');
  if (!cams.length)
    return el(
      'div.stack',
      { key: 'cams' },
      el('p.message.bad', { role: 'status' }, 'No USB webcam found. Plug one in, then try again.'),
      el(
        'div.row',
        press('Look again', () => pickWebcam(id), 'small'),
        press('Cancel', cancel, 'small'),
      ),
    );
  return el(
    'div.stack',
    { key: 'cams' },
    el('p', 'Point the webcam at the print, close enough to see the plate. Which webcam?'),
    el(
      'div.row',
      cams.map((label, i) => press(label, () => choose(id, label), 'small', { key: `${i} ${label}` })),
      press('Cancel', cancel, 'quiet small', { key: 'cancel', 'data-escape': '' }),
    ),
  );
}
