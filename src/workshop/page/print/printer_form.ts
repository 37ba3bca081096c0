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
import { focusNext, scrollToPart, YOUR_PRINTERS } from './in_sight.js';
import { choices, pickPrinterOption, ownPrinter, printer, printerModels } from './preset.js';
import { choosePrinter, loadPrinters, printers, showNews, testPrinter } from './printers.js';

export const KINDS: Record<PrinterKind, { name: string; icon: IconName }> = {
  bambu: { name: 'Bambu Lab', icon: 'closedPrinter' },
  octoprint: { name: 'OctoPrint', icon: 'openPrinter' },
  moonraker: { name: 'Klipper', icon: 'framePrinter' },
};

/** What the owner has to type for each kind of printer, and where to find it. */
const SECRETS: Record<PrinterKind, { label: string; where: string }> = {
  bambu: { label: 'Access code', where: 'On the printer: Settings > Network' },
  octoprint: { label: 'API key', where: 'OctoPrint: Settings > Application Keys' },
  moonraker: { label: 'API key', where: 'Only if your printer asks for one' },
};

let savedPrinter: PrinterView | null = null;
let form: Required<Omit<PrinterForm, 'id' | 'secure'>> & { id?: string } = blank();
let trouble = '';
let open = false;

function familyOf(kind: PrinterKind): Family {
  return kind === 'bambu' ? 'bambu' : 'fff';
}

/** Suggests the kind of printer that the owner has picked for slicing. */
function kindNow(): PrinterKind {
  const picked = choices.preset.printer && ownPrinter();
  if (!picked || picked.family === 'bambu') return 'bambu';
  return picked.flavor === 'klipper' ? 'moonraker' : 'octoprint';
}

/**
 * Suggests the model that the owner has picked. If that one is already saved, the new printer may be of any model. With
 * another model's plate size, its first print could run off the plate.
 */
function modelFor(kind: PrinterKind): string {
  const { printer: own } = choices.preset;
  const isOthers = printers.list?.some(({ id, model }) => id !== savedPrinter?.id && model === own);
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

/** Opens the form for a new printer, or for a saved one. The saved secret isn't shown. */
export function openForm(saved: PrinterView | null): void {
  savedPrinter = saved;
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
  showNews();
}

export function closeForm(): void {
  open = false;
  focusNext(YOUR_PRINTERS);
}

function set(change: Partial<typeof form>): void {
  Object.assign(form, change);
  redraw();
}

async function save(): Promise<void> {
  trouble = '';
  if (!form.model) {
    trouble = "Pick your printer's model: what fits depends on its plate.";
    focusNext('#wp-model');
    return;
  }
  // The owner may open another printer's form before this one is saved and tested.
  const thisForm = form;
  // Outside the house only encrypted connections are allowed.
  const secure = thisForm.outside && thisForm.kind !== 'bambu';
  // For a printer outside the home network, Pelmora adds https:// to the address. At home many printers can't encrypt,
  // so it is removed again. The test finds those that can.
  const cameHome = savedPrinter?.outside && !savedPrinter.trusted && !thisForm.outside;
  const typed = cameHome ? thisForm.address.replace(/^https:\/\/(?=[^:]*$)/, '') : thisForm.address;
  const answer = await attempt(printer.save({ ...thisForm, address: typed, secure }));
  if (!answer.ok) {
    trouble = answer.error ?? '';
    return void scrollToPart('.message.bad');
  }
  // The printer is saved now. Pressing the button again changes it, instead of adding it a second time.
  const { id, address } = answer.printer;
  if (form === thisForm) savedPrinter = answer.printer;
  Object.assign(thisForm, { id, address, secret: '', serial: '' });
  await loadPrinters();
  choosePrinter(id);
  const answers = await testPrinter(id);
  if (!open || form !== thisForm) return;
  if (answers || printers.unknown) return closeForm();
  trouble = `Saved, but not connected yet. ${printers.news?.text ?? ''}`;
  showNews();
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

/** For a form or a question that replaces the list: scrolls to its top, and focuses its first field. */
export function focusFirst(part: HTMLElement | null): void {
  // Runs after `draw`, which moves the focus to whatever is nearest.
  queueMicrotask(() => {
    part?.closest('.scroll')?.scrollTo(0, 0);
    const first =
      part?.querySelector<HTMLElement>('input:checked') ?? part?.querySelector<HTMLElement>('.back');
    first?.focus({ preventScroll: true });
  });
}

/** Whether the form is still about the saved printer. Its secret mustn't be sent to any other. */
function isSamePrinter(): boolean {
  return (
    savedPrinter !== null &&
    savedPrinter.kind === form.kind &&
    savedPrinter.address === form.address.trim() &&
    savedPrinter.outside === form.outside &&
    !form.serial
  );
}

export function printerForm(): Drawn {
  const { kind } = form;
  const models = printerModels().filter(({ family }) => family === familyOf(kind));
  const secret = SECRETS[kind];
  const saved = isSamePrinter() && savedPrinter!.hasSecret;
  const needsSecretAgain = Boolean(savedPrinter?.hasSecret) && !saved;
  return el(
    'form.stack',
    {
      key: 'form',
      ref: focusFirst,
      novalidate: true,
      onsubmit: (event: Event) => event.preventDefault(),
    },
    el('button.link.back', { type: 'button', 'data-escape': '', onclick: closeForm }, '‹ Your printers'),
    el('h3', savedPrinter ? `Change ${savedPrinter.name}` : 'Add printer'),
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
        !form.model && pickPrinterOption(),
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
        placeholder: savedPrinter?.kind === 'bambu' ? (savedPrinter.serial ?? '') : '',
      }),
    field(secret.label, 'secret', needsSecretAgain ? `Type it once more. ${secret.where}` : secret.where, {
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
