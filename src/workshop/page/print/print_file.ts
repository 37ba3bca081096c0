import { attempt } from '../../../base/page/attempt.js';
import { calls, on } from '../../../base/page/bridge.js';
import { uid } from '../../../base/core/uid.js';
import { money, pieceCost } from '../../../money/core/moneycalc.js';
import type { MoneyCalls } from '../../../money/core/channels.js';
import { isPrinted } from '../../../editor/core/contract.js';
import type { Size } from '../../../models/core/model.js';
import { PRINTER_PROGRESS, type PrintPreset, type Sliced } from '../../../printer/core/channels.js';
import type { SliceNeed } from '../../../printer/core/needs.js';
import { isAlike } from '../../../printer/core/tables.js';
import { printTime } from '../../../printer/core/words.js';
import { withWornParts } from '../../core/parts.js';
import { chosen, chosenIds, modelName, shownModel } from '../actions.js';
import { redraw, say, tellOffice, workshop } from '../state.js';
import { focusNext, scrollToPart } from './in_sight.js';
import { choices, lastFailure, ownPrinter, printer } from './preset.js';

const book = calls<MoneyCalls>('money');

/** A print file that can be sent. */
export interface PrintFile extends Sliced {
  /** "For Ruby · 3 h 12 min · 46 g · ≈ $1.10". */
  about: string;
  note: string | null;
  /** What the model needs but was sliced without, such as vase mode. */
  needs: readonly SliceNeed[];
  unsupported?: boolean;
  gap?: string;
  /** The choices that it was made with. Null for a file that the owner picked. */
  preset: PrintPreset | null;
  /** The plate that it was made for. */
  bed?: Size;
  /**
   * The model that the file belongs to, and which step and parts of it were sliced. For a file that the owner picked,
   * only the model is known.
   */
  of: { uid: string; step?: Step; parts?: string };
  /** Whether the next file couldn't be made, so that this one is out of date. */
  outdated?: boolean;
}

/** The current print file, and what is being sliced. Slicing goes on when the panel closes. */
export const files = {
  now: null as PrintFile | null,
  slicing: null as {
    of: { uid: string; title: string };
    text: string;
    pct?: number;
    stopping?: boolean;
    /** Whether the slicer has got this model. Until then, it may be reporting on a file of My shop. */
    asked: boolean;
  } | null,
};

/** Title of the model that is being sliced, if another one is in view by now. */
export function otherModelBeingSliced(): string {
  const { uid, title } = files.slicing?.of ?? {};
  return uid === workshop.item?.uid ? '' : (title ?? '');
}

on(PRINTER_PROGRESS, (progress) => {
  if (progress.what !== 'slice' || !files.slicing?.asked) return;
  Object.assign(files.slicing, { text: progress.text, pct: progress.pct });
  redraw();
});

/** A step of the editor, or the model as it is saved. */
type Step = { saved?: string };
const stepNow = (): Step => workshop.editing?.now ?? { saved: workshop.item?.model?.blend };
const isSame = (a: Step, b: Step) => a === b || (a.saved !== undefined && a.saved === b.saved);
export const printsOnlySelected = () => choices.what === 'chosen' && chosenIds().length > 0;
/** Ids of the parts to print, or empty for all. */
const partsNow = () => (printsOnlySelected() ? String(chosenIds()) : '');

export const printedParts = () =>
  (printsOnlySelected()
    ? withWornParts(workshop.editing!.parts, chosenIds())
    : (workshop.editing?.parts ?? workshop.parts)
  ).filter((part) => !('record' in part) || isPrinted(part.record));

/**
 * The print file of the model in view. A file of another model isn't offered, as it would be the wrong thing to print.
 */
export function fileNow(): (PrintFile & { old: { tag: string; why: string } | null }) | null {
  const { now } = files;
  if (!now || now.of.uid !== workshop.item?.uid) return null;
  return { ...now, old: whyOutdated(now) };
}

/** Whether the owner is warned about the print. The main button doesn't lead on to it then. */
export const mayFail = ({ needs, gap, unsupported }: PrintFile): boolean =>
  Boolean(needs.length || gap || unsupported);

/** Why slicing again would give another file. Null if it wouldn't. */
function whyOutdated({ of, preset, bed, outdated }: PrintFile): { tag: string; why: string } | null {
  if (outdated) return { tag: 'Older', why: "The new file couldn't be made: this is the one before." };
  if (of.step && !isSame(of.step, stepNow())) return { tag: 'Older', why: 'Made before your last change.' };
  if (of.parts !== undefined && of.parts !== partsNow()) return { tag: 'Other', why: 'Made of other parts.' };
  if (!preset) return null;
  const { printer: model, ...others } = choices.preset;
  if (!isAlike({ printer: preset.printer, bed: bed ?? null }, { printer: model, bed: ownPrinter().bed }))
    return { tag: 'Other', why: 'Made for another printer.' };
  const hasSameChoices = Object.entries(others).every(
    ([id, value]) => preset[id as keyof PrintPreset] === value,
  );
  return hasSameChoices ? null : { tag: 'Older', why: 'Made with other choices.' };
}

/** Plates of the same model need different names, because the printer keeps only one file of each name. */
function partsName(): string {
  const [model, names] = [modelName(), chosen().map(({ record }) => record.name)];
  const partNames = names.length > 3 ? `${names.length} parts` : names.join(', ');
  return partNames.startsWith(model) ? partNames : `${model}, ${partNames}`;
}

/** Why the whole model can't be one print. Empty if it can. */
export function whySeveralPrints(): string {
  const count = workshop.editing
    ? new Set(printedParts().flatMap((part) => ('record' in part && part.record.plate) || [])).size
    : (workshop.item?.model?.plates?.length ?? 0);
  if (count < 2) return '';
  const howTo = `${workshop.editing ? 'Select' : 'Click "Edit model", select'} a plate and pick "The selected part" under Print.`;
  return `This model takes ${count} prints, one for each plate. ${howTo}`;
}

export async function makeFile(preset: PrintPreset, forWhom: string): Promise<boolean> {
  const { item, editing } = workshop;
  if (!item || files.slicing) return false;
  choices.trouble = whySeveralPrints();
  if (choices.trouble) {
    redraw();
    return false;
  }
  const title = printsOnlySelected() ? partsName() : modelName();
  files.slicing = { of: { uid: item.uid, title }, text: 'Getting the model ready...', asked: !editing };
  redraw();
  const end = workshop.office.atWork({
    id: uid(),
    by: 'Print file',
    state: 'Slicing',
    task: () => title,
    stop: () => void stopMaking(),
    stopping: () => files.slicing?.stopping === true,
  });
  const request = { preset, title };
  const { bed } = ownPrinter();
  let of = { uid: item.uid, step: stepNow(), parts: partsNow() };
  const answer = await attempt(
    editing
      ? shownModel().then(async ([sid, base, ops]) => {
          if (files.slicing?.stopping) return { ok: false as const, code: 'ABORT' };
          of = { uid: item.uid, step: stepNow(), parts: partsNow() };
          const only = printsOnlySelected() ? { only: chosenIds() } : {};
          files.slicing!.asked = true;
          return printer.slice({ ...request, sid, base, ops: [...ops], ...only });
        })
      : printer.slice({ ...request, files: item.model?.stl ? [item.model.stl] : [] }),
  );
  if (answer.ok) {
    const { seconds, grams, note } = answer;
    const facts = [
      `For ${forWhom}`,
      seconds && printTime(seconds),
      grams && `${Math.round(grams * 10) / 10} g`,
    ];
    const cost = grams && (await costOf(grams, seconds ?? 0));
    files.now = {
      ...answer,
      about: [...facts, cost].filter(Boolean).join(' · '),
      note,
      preset,
      bed,
      of,
    };
    // The Workshop may show another model by now.
    tellOffice(`The print file of ${title} is ready. Open that model in the 3D Workshop and click Print.`);
  } else if (!('code' in answer && answer.code === 'ABORT')) {
    const why = answer.error ?? 'Something went wrong. Try again.';
    Object.assign(lastFailure, { uid: item.uid, why });
    tellOffice(`${title}: ${why}`, true);
    if (files.now?.of.uid === item.uid) files.now.outdated = true;
  }
  files.slicing = null;
  end();
  focusNext(answer.ok ? '#wpNext' : '#wpMake');
  if (choices.trouble) scrollToPart('.message:not(:empty)');
  return answer.ok;
}

export async function stopMaking(): Promise<void> {
  if (files.slicing) files.slicing.stopping = true;
  redraw();
  if (files.slicing?.asked) await attempt(printer.slice_cancel());
}

/** The cost of filament and electricity, at the prices in My shop. */
async function costOf(grams: number, seconds: number): Promise<string> {
  const shopState = await attempt(book.state());
  const settings = shopState.ok ? shopState.settings : null;
  const recipe = { colors: [{ spool: '', grams }], hours: seconds / 3600 };
  const { material, power } = pieceCost(recipe, null, settings);
  return `≈\xa0${money(material + power, settings?.currency)}`;
}

export async function pickFile(): Promise<void> {
  const uid = workshop.item?.uid ?? '';
  const answer = await attempt(printer.pick_file());
  choices.trouble = '';
  if (answer.ok)
    files.now = {
      ...answer,
      about: 'Your own file',
      note: answer.note ?? null,
      needs: [],
      preset: null,
      of: { uid },
    };
  else if (answer.error) choices.trouble = answer.error;
  focusNext(answer.ok ? ':is(#wpNext, #wpSend)' : '.message:not(:empty)');
}

export async function saveFile({ job }: Sliced): Promise<void> {
  const answer = await attempt(printer.save_job(job));
  if (answer.ok) say('Your print file is saved.');
  choices.trouble = answer.ok ? '' : (answer.error ?? '');
  redraw();
}
