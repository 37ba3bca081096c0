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
import { dressed } from '../../core/parts.js';
import { chosen, chosenIds, modelName, shownModel } from '../actions.js';
import { redraw, say, tellOffice, workshop } from '../state.js';
import { goOnAt, showPart } from './in_sight.js';
import { choices, failed, ownPrinter, printer } from './preset.js';

const book = calls<MoneyCalls>('money');

/** A print file that can be sent. */
export interface PrintFile extends Sliced {
  /** "For Ruby · 3 h 12 min · 46 g · ≈ $1.10". */
  about: string;
  note: string | null;
  /** What it was sliced without. */
  needs: readonly SliceNeed[];
  unsupported?: boolean;
  gap?: string;
  /** What it was made with; null for a file of the owner's. */
  preset: PrintPreset | null;
  /** The plate that it was made for. */
  bed?: Size;
  /** The model it was made of or picked for; a file of the owner's knows no more. */
  of: { uid: string; step?: Step; parts?: string };
  /** The next one couldn't be made. */
  outdated?: boolean;
}

/** What the page knows about print files; a slice goes on when the panel closes. */
export const files = {
  now: null as PrintFile | null,
  slicing: null as {
    of: { uid: string; title: string };
    text: string;
    pct?: number;
    stopping?: boolean;
    /** The slicer was asked for it. Until then it may be at a file of My shop. */
    asked: boolean;
  } | null,
};

/** What is being sliced, where the owner has another model in view by now. */
export function slicedMeanwhile(): string {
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
export const onlyChosen = () => choices.what === 'chosen' && chosenIds().length > 0;
/** Empty: all of them. */
const partsNow = () => (onlyChosen() ? String(chosenIds()) : '');

/** What would be sliced now. */
export const printedParts = () =>
  (onlyChosen()
    ? dressed(workshop.editing!.parts, chosenIds())
    : (workshop.editing?.parts ?? workshop.parts)
  ).filter((part) => !('record' in part) || isPrinted(part.record));

/** The file for the model in view; one of another model would be the wrong thing to print. */
export function fileNow(): (PrintFile & { old: { tag: string; why: string } | null }) | null {
  const { now } = files;
  if (!now || now.of.uid !== workshop.item?.uid) return null;
  return { ...now, old: whyOld(now) };
}

/** Why it isn't what the owner would get now. */
function whyOld({ of, preset, bed, outdated }: PrintFile): { tag: string; why: string } | null {
  if (outdated) return { tag: 'Older', why: "The new file couldn't be made: this is the one before." };
  if (of.step && !isSame(of.step, stepNow())) return { tag: 'Older', why: 'Made before your last change.' };
  if (of.parts !== undefined && of.parts !== partsNow()) return { tag: 'Other', why: 'Made of other parts.' };
  if (!preset) return null;
  const { printer: model, ...others } = choices.preset;
  if (!isAlike({ printer: preset.printer, bed: bed ?? null }, { printer: model, bed: ownPrinter().bed }))
    return { tag: 'Other', why: 'Made for another printer.' };
  const same = Object.entries(others).every(([id, value]) => preset[id as keyof PrintPreset] === value);
  return same ? null : { tag: 'Older', why: 'Made with other choices.' };
}

/** Plates of the same model are told apart by their names: the printer keeps one file of each. */
function partsName(): string {
  const [model, names] = [modelName(), chosen().map(({ record }) => record.name)];
  const own = names.length > 3 ? `${names.length} parts` : names.join(', ');
  return own.startsWith(model) ? own : `${model}, ${own}`;
}

/** Why all of it can't be one print; empty when it can. */
export function plateByPlate(): string {
  const count = workshop.editing
    ? new Set(printedParts().flatMap((part) => ('record' in part && part.record.plate) || [])).size
    : (workshop.item?.model?.plates?.length ?? 0);
  if (count < 2) return '';
  const way = `${workshop.editing ? 'Select' : 'Click "Edit model", select'} a plate and pick "The selected part" under Print.`;
  return `This model takes ${count} prints, one for each plate. ${way}`;
}

export async function makeFile(preset: PrintPreset, forWhom: string): Promise<boolean> {
  const { item, editing } = workshop;
  if (!item || files.slicing) return false;
  choices.trouble = plateByPlate();
  if (choices.trouble) {
    redraw();
    return false;
  }
  const title = onlyChosen() ? partsName() : modelName();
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
          const only = onlyChosen() ? { only: chosenIds() } : {};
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
    // By now the Workshop may show another model.
    tellOffice(`The print file of ${title} is ready. Open that model in the 3D Workshop and click Print.`);
  } else if (!('code' in answer && answer.code === 'ABORT')) {
    const why = answer.error ?? 'Something went wrong. Try again.';
    Object.assign(failed, { uid: item.uid, why });
    tellOffice(`${title}: ${why}`, true);
    if (files.now?.of.uid === item.uid) files.now.outdated = true;
  }
  files.slicing = null;
  end();
  goOnAt(answer.ok ? '#wpNext' : '#wpMake');
  if (choices.trouble) showPart('.message:not(:empty)');
  return answer.ok;
}

export async function stopMaking(): Promise<void> {
  if (files.slicing) files.slicing.stopping = true;
  redraw();
  if (files.slicing?.asked) await attempt(printer.slice_cancel());
}

/** Filament and electricity, at the prices of My shop. */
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
  goOnAt(answer.ok ? ':is(#wpNext, #wpSend)' : '.message:not(:empty)');
}

/** Answers what the owner reads when it didn't work. */
export async function saveFile({ job }: Sliced): Promise<void> {
  const answer = await attempt(printer.save_job(job));
  if (answer.ok) say('Your print file is saved.');
  choices.trouble = answer.ok ? '' : (answer.error ?? '');
  redraw();
}
