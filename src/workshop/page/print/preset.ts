import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import type { Size } from '../../../models/core/model.js';
import {
  PRINTER_CHOSEN,
  type PrinterCalls,
  type PrinterView,
  type PrintPreset,
} from '../../../printer/core/channels.js';
import { checkPreset, OTHER, printerModel, PRINTERS } from '../../../printer/core/tables.js';
import { plateFields } from '../../../printer/page/api.js';
import { redraw, workshop } from '../state.js';

export const printer = calls<PrinterCalls>('printer');

/** Why the last print file came to nothing, and of which model. */
export const failed = { uid: undefined as string | undefined, why: '' };

/** What the next print file is made with. */
export const choices = {
  /** Its printer is empty until the owner has said which one they have. */
  preset: { ...checkPreset(null), printer: '' },
  /** Of the printer that isn't in the table. */
  plate: PRINTERS[OTHER].bed,
  /** Which of the owner's saved printers it is. */
  mine: null as string | null,
  what: 'all' as 'all' | 'chosen',
  /** Why it came to nothing, for the model in view: another one may well fit. */
  get trouble() {
    return failed.uid === workshop.item?.uid ? failed.why : '';
  },
  set trouble(why) {
    Object.assign(failed, { uid: workshop.item?.uid, why });
  },
};

/** The printer that the owner has, with the plate that everything has to fit. */
export const ownPrinter = () => printerModel(choices.preset.printer || OTHER, choices.plate);
export const printerModels = () =>
  Object.keys(PRINTERS).map((id) => ({ id, ...printerModel(id, choices.plate) }));

function take(id: string, plate: Size, mine: string | null): void {
  Object.assign(choices, { plate, mine });
  setPreset({ printer: id });
}

export function setPreset(change: Partial<PrintPreset>): void {
  choices.preset = { ...choices.preset, ...change };
  choices.trouble = '';
  redraw();
}

/** There is one choice for the guide, Print and "Cut and fit", whichever of them it was made in. */
export function pickPrinter(id: string, plate?: Size): void {
  take(id, plate ?? choices.plate, choices.mine);
  void attempt(printer.remember(id, plate));
}

export function pickMine({ id, model, bed }: PrinterView): void {
  take(model, (model === OTHER && bed) || choices.plate, id);
  void attempt(printer.remember(id));
}

on(PRINTER_CHOSEN, ({ printer: id, plate, mine }) => take(id, plate, mine));
void attempt(printer.presets()).then((answer) => {
  if (!answer.ok) return;
  const { last, saved, plate, mine } = answer;
  choices.preset = last;
  take(saved ? last.printer : '', plate, mine);
});

/** The plate of a printer that no list knows. */
export const ownPlate = (): Drawn =>
  choices.preset.printer === OTHER && plateFields(choices.plate, (plate) => pickPrinter(OTHER, plate));

/** Nobody else's plate is taken for the owner's: the first print would run off it. */
export const notPicked = (): Drawn =>
  el('option', { key: '', value: '', disabled: true }, 'Pick your printer');
