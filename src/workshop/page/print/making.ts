import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press, running } from '../../../base/page/kit/drawn.js';
import { fieldOf, tickOf } from '../../../base/page/kit/form.js';
import { news } from '../../../base/page/kit/news.js';
import type { Family, Named, PrintPreset } from '../../../printer/core/channels.js';
import { MATERIALS, named, QUALITIES, shortName, STRENGTH, SUPPORTS } from '../../../printer/core/tables.js';
import { NEED_WORDS } from '../../../printer/core/words.js';
import { misfit } from '../../core/fit.js';
import type { Part } from '../../core/parts.js';
import { chosenIds, cutHoles, uncutHoles } from '../actions.js';
import { toEdit } from '../new_models.js';
import { redraw, workshop } from '../state.js';
import { printableNow, sayItFits, splitToFit, whatIsLarge } from './fitting.js';
import { focusNext } from './in_sight.js';
import {
  fileNow,
  files,
  makeFile,
  mayFail,
  pickFile,
  printedParts,
  saveFile,
  otherModelBeingSliced,
  stopMaking,
} from './print_file.js';
import {
  choices,
  pickPrinterOption,
  plateSizeFields,
  ownPrinter,
  pickPrinter,
  printer,
  printerModels,
  setPreset,
} from './preset.js';
import { chosenPrinter, choosePrinter, printers } from './printers.js';
import { fileLine } from './send.js';
import { stuckNotice } from './stuck.js';

let slicers: readonly (Named & { family: Family })[] | null = null;

export async function findSlicers(): Promise<void> {
  const found = await attempt(printer.slicers());
  slicers = found.ok ? found.list : [];
  redraw();
}

function choice(label: string, id: keyof PrintPreset, all: readonly Named[]): Drawn {
  return fieldOf(
    label,
    el(
      'select',
      {
        id: `wp-${id}`,
        value: choices.preset[id],
        onchange: (event) => setPreset({ [id]: (event.target as HTMLSelectElement).value }),
      },
      all.map(({ id: value, name }) => el('option', { key: value, value }, name)),
    ),
  );
}

/** The owner's own printers come first, by their names. */
function whichPrinter(): Drawn {
  const savedPrinters = printers.list ?? [];
  const selected = chosenPrinter();
  const { printer: model } = choices.preset;
  return [
    fieldOf(
      'Printer',
      el(
        'select',
        {
          id: 'wp-printer',
          value: selected?.model === model ? `own ${selected.id}` : model,
          onchange(event) {
            const { value } = event.target as HTMLSelectElement;
            const saved = savedPrinters.find(({ id }) => value === `own ${id}`);
            if (saved) choosePrinter(saved.id);
            else pickPrinter(value);
          },
        },
        !model && pickPrinterOption(),
        savedPrinters.length > 0 &&
          el(
            'optgroup',
            { label: 'Your printers' },
            savedPrinters.map(({ id, name }) => el('option', { key: id, value: `own ${id}` }, name)),
          ),
        el(
          'optgroup',
          { label: 'All models' },
          printerModels().map(({ id, name }) => el('option', { key: id, value: id }, name)),
        ),
      ),
    ),
    plateSizeFields(),
  ];
}

function whichParts(): Drawn {
  const { editing } = workshop;
  const some = chosenIds().length;
  if (!editing || some === 0 || some === editing.parts.length) return null;
  return segments(
    'What to print',
    [
      { id: 'all', label: 'Everything' },
      { id: 'chosen', label: some === 1 ? 'The selected part' : `${some} selected parts` },
    ],
    choices.what,
    (id) => {
      choices.what = id;
      redraw();
    },
  );
}

/** The choices for slicing, the print file that was made with them, and the way to the owner's own slicer. */
export function sliceTab(toPrinter: () => void, openSlicer: () => unknown, inSlicer: Drawn): Drawn {
  const { preset } = choices;
  const { family } = ownPrinter();
  const canSlice = !slicers || slicers.some((slicer) => slicer.family === family);
  const file = fileNow();
  const { slicing } = files;
  const nothingThere = workshop.editing?.parts.length === 0;
  const holes = uncutHoles();
  const colors = colorsShown();
  const { needs, over } = printableNow();
  const hasProblems = needs.length > 0 || over !== '';
  // If the model itself is wrong, another slicer doesn't help.
  const modelIsWrong = needs.some((need) => need === 'hold' || need === 'thickness');
  const inTheAir = workshop.item?.model?.inTheAir?.join(', ');
  return [
    over &&
      el(
        'div.notice.stack.tight#wpFit',
        { key: 'fit' },
        el(
          'p',
          el('b', `${whatIsLarge() || "It's"} ${misfit(over, ownPrinter())}.`),
          ' Split it into pieces that fit, or pick a larger printer.',
        ),
        press('Split to fit', splitNow, 'primary block'),
      ),
    needs.length > 0 &&
      el(
        'div.notice.stack.tight#wpNeeds',
        { key: 'needs' },
        needs.map((need) => {
          const { title, spoiled, way, among = way } = NEED_WORDS[need];
          const named = need === 'hold' && inTheAir ? `${inTheAir} would begin in the air.` : title;
          return el('p', el('b', named), ` ${spoiled} ${printedParts().length > 1 ? among : way}`);
        }),
        !modelIsWrong && press('Open in my slicer', openSlicer, 'primary block'),
        modelIsWrong &&
          !workshop.editing &&
          press('Edit model', () => toEdit(workshop.item!.uid), 'primary block'),
      ),
    stuckNotice(printedParts().filter((part): part is Part => 'record' in part)),
    holes &&
      el(
        'div.notice.stack.tight',
        { key: 'holes' },
        el('p', `${holes} Only cut holes are printed.`),
        press('Cut now', cutHoles, 'small', { id: 'wpCut' }),
      ),
    el(
      'fieldset.stack.print-choices',
      { key: 'choices', disabled: slicing !== null },
      whichParts(),
      whichPrinter(),
      choice('Material', 'material', named(MATERIALS)),
      choice('Quality', 'quality', named(QUALITIES)),
      choice('Supports', 'supports', named(SUPPORTS)),
      choice('Strength', 'strength', named(STRENGTH)),
      tickOf(
        'Brim',
        preset.brim,
        (brim) => setPreset({ brim }),
        'A thin rim that holds small or tall prints on the plate',
      ),
    ),
    el(
      'div.stack.tight',
      { key: 'make' },
      slicing
        ? running({
            part: slicing.pct === undefined ? undefined : slicing.pct / 100,
            line: [otherModelBeingSliced(), slicing.text.replace('...', '…')].filter(Boolean).join(': '),
            onstop: stopMaking,
            stopping: slicing.stopping,
          })
        : [
            file && fileLine(),
            news(choices.trouble, 'bad'),
            file &&
              !file.old &&
              press('Next: send it', toPrinter, `block ${mayFail(file) ? '' : 'primary'}`, {
                id: 'wpNext',
                key: 'next',
              }),
            canSlice &&
              press(
                file ? 'Slice it again' : hasProblems ? 'Slice it anyway' : 'Slice it',
                () => make(),
                `block ${hasProblems || (file && !file.old) ? '' : 'primary'}`,
                { id: 'wpMake', key: 'make', disabled: nothingThere },
              ),
            !canSlice && !choices.trouble && el('p.hint', { key: 'unable' }, missing(family)),
            canSlice &&
              colors > 1 &&
              el(
                'p.hint',
                { key: 'colors' },
                "A file made here prints in one color. For all the model's colors, open it in your slicer.",
              ),
            el(
              'div.row.printer-actions',
              { key: 'files' },
              file && press('Save a copy', () => saveFile(file), 'quiet small', { key: 'save' }),
              press('Pick a sliced file', pickFile, 'quiet small', { key: 'pick' }),
            ),
          ],
    ),
    inSlicer,
  ];
}

async function splitNow(): Promise<void> {
  if (await splitToFit()) sayItFits();
}

export async function make(): Promise<boolean> {
  if (!choices.preset.printer) {
    choices.trouble = 'Pick your printer first: what fits depends on its plate.';
    focusNext('#wp-printer');
    return false;
  }
  const selected = chosenPrinter();
  const forWhom = selected?.model === choices.preset.printer ? selected.name : shortName(ownPrinter().name);
  return makeFile(choices.preset, forWhom);
}

function colorsShown(): number {
  const looks = printedParts().flatMap(({ surface }) => surface.looks);
  return new Set(looks.map(({ color }) => color.toLowerCase())).size;
}

const missing = (family: Family) =>
  family === 'bambu'
    ? 'To slice it here, install Bambu Studio or OrcaSlicer (both are free).'
    : "To slice it here, install PrusaSlicer (it's free).";
