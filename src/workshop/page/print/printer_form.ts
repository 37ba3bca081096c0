import { sysText } from '../../../base/core/system_words.js';
import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf, tickOf } from '../../../base/page/kit/form.js';
import { news } from '../../../base/page/kit/news.js';
import type { Family, PrinterForm, PrinterKind, PrinterView } from '../../../printer/core/channels.js';
import { OTHER } from '../../../printer/core/tables.js';
import { plateFields } from '../../../printer/page/api.js';
import { icon, type IconName } from '../frame/icons.js';
import { redraw } from '../state.js';
import { goOnAt, showPart, YOUR_PRINTERS } from './in_sight.js';
import { choices, notPicked, ownPrinter, printer, printerModels } from './preset.js';
import { choosePrinter, loadPrinters, printers, tell, testPrinter } from './printers.js';

export const KINDS: Record<PrinterKind, { name: string; icon: IconName }> = {
  bambu: { name: 'Bambu Lab', icon: 'closedPrinter' },
  octoprint: { name: 'OctoPrint', icon: 'openPrinter' },
  moonraker: { name: 'Klipper', icon: 'framePrinter' },
};

/** Where the printer itself shows what has to be typed. */
const SECRETS: Record<PrinterKind, { label: string; where: string }> = {
  bambu: { label: 'Access code', where: 'On the printer: Settings > Network' },
  octoprint: { label: 'API key', where: 'OctoPrint: Settings > Application Keys' },
  moonraker: { label: 'API key', where: 'Only if your printer asks for one' },
};

let before: PrinterView | null = null;
let form: Required<Omit<PrinterForm, 'id' | 'secure'>> & { id?: string } = blank();
let trouble = '';
let open = false;

function familyOf(kind: PrinterKind): Family {
  return kind === 'bambu' ? 'bambu' : 'fff';
}

/** The printer that the owner has is the likeliest. */
function kindNow(): PrinterKind {
  const own = choices.preset.printer && ownPrinter();
  if (!own || own.family === 'bambu') return 'bambu';
  return own.flavor === 'klipper' ? 'moonraker' : 'octoprint';
}

/** Once that one is saved, the next may be any: with another's plate its first print would run off it. */
function modelFor(kind: PrinterKind): string {
  const { printer: own } = choices.preset;
  const isOthers = printers.list?.some(({ id, model }) => id !== before?.id && model === own);
  return ownPrinter().family === familyOf(kind) && !isOthers ? own : '';
}

function blank(kind: PrinterKind = 'bambu'): typeof form {
  return {
    kind,
    name: '',
    address: '',
    outside: false,
    serial: '',
    secret: '',
    model: modelFor(kind),
    plate: choices.plate,
  };
}

export const formOpen = () => open;

/** A new printer, or a saved one; its secret stays where it is. */
export function openForm(saved: PrinterView | null): void {
  before = saved;
  form = saved
    ? {
        ...blank(),
        id: saved.id,
        kind: saved.kind,
        name: saved.name,
        address: saved.address,
        outside: saved.outside,
        model: saved.model,
        plate: saved.bed ?? choices.plate,
      }
    : blank(kindNow());
  trouble = '';
  open = true;
  tell();
}

export function closeForm(): void {
  open = false;
  goOnAt(YOUR_PRINTERS);
}

function set(change: Partial<typeof form>): void {
  Object.assign(form, change);
  redraw();
}

async function save(): Promise<void> {
  trouble = '';
  if (!form.model) {
    trouble = "Pick your printer's model: what fits depends on its plate.";
    goOnAt('#wp-model');
    return;
  }
  // The owner may open another printer's form before this one is saved and tested.
  const mine = form;
  // Outside the house only encrypted connections are allowed.
  const secure = mine.outside && mine.kind !== 'bambu';
  // Called outside, a printer got its https:// from Pelmora. Many at home can't encrypt, and the test finds those that can.
  const cameHome = before?.outside && !before.trusted && !mine.outside;
  const typed = cameHome ? mine.address.replace(/^https:\/\/(?=[^:]*$)/, '') : mine.address;
  const answer = await attempt(printer.save({ ...mine, address: typed, secure }));
  if (!answer.ok) {
    trouble = answer.error ?? '';
    return void showPart('.message.bad');
  }
  // From now on it is there: another press changes it instead of adding it twice.
  const { id, address } = answer.printer;
  if (form === mine) before = answer.printer;
  Object.assign(mine, { id, address, secret: '', serial: '' });
  await loadPrinters();
  choosePrinter(id);
  const answers = await testPrinter(id);
  if (!open || form !== mine) return;
  if (answers || printers.unknown) return closeForm();
  trouble = `Saved, but not connected yet. ${printers.news?.text ?? ''}`;
  tell();
}

function field(
  label: string,
  name: 'name' | 'address' | 'serial' | 'secret',
  about?: Drawn,
  more: Record<string, unknown> = {},
): Drawn {
  return fieldOf(
    label,
    el('input', {
      id: `wp-${name}`,
      value: form[name],
      autocomplete: 'off',
      spellcheck: false,
      oninput: (event) => set({ [name]: (event.target as HTMLInputElement).value }),
      ...more,
    }),
    about,
  );
}

/** A form or a question takes the list's place: it begins at its top. */
export function enter(part: HTMLElement | null): void {
  // The drawing gives the focus to what stands nearest; that comes first.
  queueMicrotask(() => {
    part?.closest('.scroll')?.scrollTo(0, 0);
    const first =
      part?.querySelector<HTMLElement>('input:checked') ?? part?.querySelector<HTMLElement>('.back');
    first?.focus({ preventScroll: true });
  });
}

/** The saved secret is only for the machine it was typed for. */
function sameMachine(): boolean {
  return (
    before !== null &&
    before.kind === form.kind &&
    before.address === form.address.trim() &&
    before.outside === form.outside &&
    !form.serial
  );
}

export function printerForm(): Drawn {
  const { kind } = form;
  const models = printerModels().filter(({ family }) => family === familyOf(kind));
  const secret = SECRETS[kind];
  const saved = sameMachine() && before!.hasSecret;
  const again = Boolean(before?.hasSecret) && !saved;
  return el(
    'form.stack',
    {
      key: 'form',
      ref: enter,
      novalidate: true,
      onsubmit: (event: Event) => event.preventDefault(),
    },
    el('button.link.back', { type: 'button', 'data-escape': '', onclick: closeForm }, '‹ Your printers'),
    el('h3', before ? `Change ${before.name}` : 'Add printer'),
    el(
      'fieldset.printer-kinds',
      { 'aria-label': 'What kind of printer is it?' },
      (Object.keys(KINDS) as PrinterKind[]).map((id) =>
        el(
          'label.choice',
          { key: id },
          el('input', {
            type: 'radio',
            name: 'printerKind',
            checked: id === kind,
            onchange: () => set({ kind: id, model: modelFor(id) }),
          }),
          icon(KINDS[id].icon),
          KINDS[id].name,
        ),
      ),
    ),
    fieldOf(
      'Model',
      el(
        'select',
        {
          id: 'wp-model',
          value: form.model,
          onchange: (event) => set({ model: (event.target as HTMLSelectElement).value }),
        },
        !form.model && notPicked(),
        models.map(({ id, name }) => el('option', { key: id, value: id }, name)),
      ),
    ),
    form.model === OTHER && plateFields(form.plate, (plate) => set({ plate })),
    el(
      'div.pair',
      field('Name', 'name', undefined, { placeholder: 'Pearl', maxlength: 40 }),
      field('Address', 'address', undefined, { placeholder: '192.168.1.50', inputmode: 'url' }),
    ),
    kind === 'bambu' &&
      field('Serial number', 'serial', 'On the printer: Settings > Device', {
        placeholder: before?.kind === 'bambu' ? (before.serial ?? '') : '',
      }),
    field(secret.label, 'secret', again ? `Type it once more. ${secret.where}` : secret.where, {
      type: 'password',
      autocomplete: 'new-password',
      placeholder: saved ? 'Saved' : '',
    }),
    tickOf('My printer is outside my home network', form.outside, (outside) => set({ outside })),
    !printers.encryption &&
      el(
        'p.message.warn',
        sysText`This PC can't keep codes safe right now, so a new printer can't be saved.`,
      ),
    news(trouble, 'bad'),
    press('Save and test', save, 'primary block', { id: 'wpSave', type: 'submit' }),
  );
}
