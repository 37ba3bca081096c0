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

/** Why the last print file couldn't be made, and of which model. */
export const lastFailure = { uid: undefined as string | undefined, why: '' };

/** The owner's choices for the next print file. */
export const choices = {
  /** Its `printer` is empty until the owner has picked one. */
  preset: { ...checkPreset(null), printer: '' },
  /** The plate of a printer that isn't in the table. */
  plate: PRINTERS[OTHER].bed,
  /** Id of the owner's saved printer that is picked. */
  mine: null as string | null,
  what: 'all' as 'all' | 'chosen',
  /** Why the file couldn't be made, if that was the model in view. Another model may work. */
  get trouble() {
    return lastFailure.uid === workshop.item?.uid ? lastFailure.why : '';
  },
  set trouble(why) {
    Object.assign(lastFailure, { uid: workshop.item?.uid, why });
  },
};

/** The owner's printer, with the plate that everything has to fit. */
export const ownPrinter = () => printerModel(choices.preset.printer || OTHER, choices.plate);
export const printerModels = () =>
  Object.keys(PRINTERS).map((id) => ({ id, ...printerModel(id, choices.plate) }));

function setPrinter(id: string, plate: Size, mine: string | null): void {
  Object.assign(choices, { plate, mine });
  setPreset({ printer: id });
}

export function setPreset(change: Partial<PrintPreset>): void {
  choices.preset = { ...choices.preset, ...change };
  choices.trouble = '';
  redraw();
}

/** Picks a printer for the guide, for Print and for "Cut and fit". They share this choice. */
export function pickPrinter(id: string, plate?: Size): void {
  setPrinter(id, plate ?? choices.plate, choices.mine);
  void attempt(printer.remember(id, plate));
}

export function pickSavedPrinter({ id, model, bed }: PrinterView): void {
  setPrinter(model, (model === OTHER && bed) || choices.plate, id);
  void attempt(printer.remember(id));
}

on(PRINTER_CHOSEN, ({ printer: id, plate, mine }) => setPrinter(id, plate, mine));
void attempt(printer.presets()).then((answer) => {
  if (!answer.ok) return;
  const { last, saved, plate, mine } = answer;
  choices.preset = last;
  setPrinter(saved ? last.printer : '', plate, mine);
});

/** Fields for the plate of a printer that isn't in the table. */
export const plateSizeFields = (): Drawn =>
  choices.preset.printer === OTHER && plateFields(choices.plate, (plate) => pickPrinter(OTHER, plate));

/** No printer is picked in advance. With the plate of another one, the first print could run off the owner's plate. */
export const pickPrinterOption = (): Drawn =>
  el('option', { key: '', value: '', disabled: true }, 'Pick your printer');
