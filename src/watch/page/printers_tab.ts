import { WITH_EYES } from '../../ai/core/providers.js';
import { sysText } from '../../base/core/system_words.js';
import { MAKER } from '../../base/core/maker.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { card } from '../../base/page/kit/places.js';
import { WHICH_WORK } from '../../printer/core/words.js';
import { PAUSE_WORDS } from '../core/spend.js';
import {
  closePicker,
  openAlert,
  provider,
  redraw,
  run,
  show,
  ST,
  targets,
  watched,
  type TargetView,
} from './state.js';
import { tile } from './tile.js';
import { pickWebcam, webcamPicker } from './webcams.js';
import { aiName, BLIND } from './words.js';

/** `leave` closes the window of Print watch, because the Settings would open under it. */
export function printersTab(leave: () => void): Drawn {
  // Failed prints come first, so that nobody has to scroll to their buttons.
  const urgency = ({ id }: TargetView) => (openAlert(id) ? 2 : run(id).alert ? 1 : 0);
  const all = targets().sort((a, b) => urgency(b) - urgency(a));
  return el(
    'div.shelf',
    spent(),
    paused(),
    el('p.message.bad.watch-msg', { key: 'msg', role: 'status' }, ST.msg),
    !provider() &&
      el(
        'div.notice',
        { key: 'key' },
        `Print watch needs a ${WITH_EYES} key: add one in Settings. ${BLIND} `,
        press(
          'Open Settings',
          () => {
            leave();
            PLM_AI.settings();
          },
          'small',
        ),
      ),
    all.length === 0 &&
      card(
        { key: 'none', title: 'Add your printer first' },
        el(
          'p',
          `Print watch uses the printers you added in the 3D Workshop: open any model, click Print, then the "Send to printer" tab and "Add printer". ${WHICH_WORK}`,
        ),
        ST.usbOk && el('p', 'No connected printer? You can still watch it with a USB webcam (below).'),
      ),
    el('div.watch-tiles', { key: 'tiles' }, all.map(tile), webcamCard()),
    watched().length > 0 &&
      el(
        'p.hint',
        { key: 'awake' },
        sysText`This PC watches nothing while it sleeps: for a print overnight, let it stay on in its power settings.`,
      ),
    el(
      'p.hint',
      { key: 'foot' },
      sysText`Pictures go only from this PC to the AI you picked, never to ${MAKER}. The free check every 20 seconds runs on this PC.`,
    ),
  );
}

function spent(): Drawn {
  const { spend, settings } = ST;
  const ai = provider();
  const { cap } = settings!;
  const full = spend.cost >= cap;
  return el(
    'div.watch-spent',
    { key: 'spent' },
    ai ? el('span', 'Checks with ', el('b', aiName(ai))) : el('span', 'No AI picked yet'),
    el(
      'span',
      { class: full ? 'message bad' : '' },
      'This month: ',
      el('b.num', `$${spend.cost.toFixed(2)}`),
      ` of your $${cap.toFixed(2)} watch limit (${spend.checks} ${spend.checks === 1 ? 'check' : 'checks'})`,
    ),
    el('button.link', { type: 'button', onclick: () => show('settings') }, 'Change'),
  );
}

function paused(): Drawn {
  const { paused: now, settings } = ST;
  if (!now) return null;
  const { title } = PAUSE_WORDS[now.why];
  const words = PAUSE_WORDS[now.why].body(settings?.cap, settings?.perDay);
  return el('div.notice', { key: 'paused', role: 'status' }, el('b', `${title}. `), words);
}

const HOURS = [2, 4, 8, 12, 24, 48];

/** For a printer that Pelmora can neither ask nor stop. */
function webcamCard(): Drawn {
  const title = "A printer that isn't connected to Pelmora?";
  const { newUsb } = ST;
  return el(
    'section.watch-more',
    { key: 'more' },
    el('h3', title),
    ST.usbOk
      ? el(
          'p',
          sysText`Watch it with a USB webcam on this PC. You get the same alerts, but Pelmora can't see if it's printing or stop it, so pick how long to watch.`,
        )
      : el('p', ST.usbWhy),
    ST.usbOk &&
      (newUsb
        ? adding(newUsb)
        : el('div.row', press('Watch with a USB webcam', add, '', { key: 'add', id: 'pwAddUsb' }))),
  );
}

function add(): void {
  const random = crypto.getRandomValues(new Uint8Array(4));
  const id = `usb${Array.from(random, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
  closePicker();
  ST.newUsb = { id, name: '', hours: 8 };
  redraw();
  document.getElementById('pwUsbName')?.focus();
}

function adding(webcam: NonNullable<typeof ST.newUsb>): Drawn {
  const find = () => {
    if (webcam.name.trim()) return pickWebcam(webcam.id);
    return document.getElementById('pwUsbName')?.focus();
  };
  return el(
    'form.stack',
    {
      key: webcam.id,
      onsubmit(event: Event) {
        event.preventDefault();
        void find();
      },
    },
    fieldOf(
      'Printer name',
      el('input', {
        id: 'pwUsbName',
        maxlength: 40,
        autocomplete: 'off',
        placeholder: 'Name, like Ender 3',
        value: webcam.name,
        oninput(event: Event) {
          webcam.name = (event.target as HTMLInputElement).value;
        },
      }),
    ),
    fieldOf(
      'Watch for',
      el(
        'select',
        {
          id: 'pwUsbHours',
          onchange(event: Event) {
            webcam.hours = Number((event.target as HTMLSelectElement).value);
          },
        },
        HOURS.map((hours) =>
          el('option', { value: hours, selected: hours === webcam.hours }, `${hours} hours`),
        ),
      ),
    ),
    ST.usbPick === webcam.id
      ? webcamPicker(webcam.id)
      : el(
          'div.row',
          { key: 'pick' },
          press('Pick the webcam', find),
          press(
            'Cancel',
            () => {
              closePicker();
              redraw();
            },
            'quiet',
            { 'data-escape': '' },
          ),
        ),
  );
}
