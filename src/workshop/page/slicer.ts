import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import { calls } from '../../base/page/bridge.js';
import { draw, el } from '../../base/page/draw.js';
import { h } from '../../base/page/dom.js';
import { button } from '../../base/page/kit/controls.js';
import { dialog, openOver } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { slicerFiles, type ModelFiles } from '../../models/core/model.js';
import type { HandedOver, SlicerAnswer, SlicerRequest, SlicerView } from '../../editor/core/channels.js';
import type { PrinterCalls } from '../../printer/core/channels.js';
import type { SliceNeed } from '../../printer/core/needs.js';
import { likeliest, printerModel } from '../../printer/core/tables.js';
import { arrangeWords, NEED_WORDS } from '../../printer/core/words.js';
import { ownModel, slicersHere } from '../../printer/page/api.js';
import { PLACES } from '../core/places.js';
import { misfit } from '../core/fit.js';

declare global {
  interface WindowEventMap {
    'plm-slicer': CustomEvent<{ ok: boolean; name?: string }>;
    'plm-printfile': CustomEvent<{ kept: boolean }>;
  }
}

const printer = calls<PrinterCalls>('printer');

/** Asks which slicer to use. If there is none, this dialog shows where the print file is instead. */
const body = h('div.stack');
const open = button('Open', () => answerPick(picked), 'primary');
const cancel = onEscape(button('Cancel', () => answerPick(null)));
const show = button('Show file in folder', () => void plm.app.showFile(file), 'primary');
open.id = PLACES.useSlicer;
cancel.id = PLACES.closeSlicers;
show.id = PLACES.showFile;
const box = dialog({
  id: PLACES.slicers,
  title: 'Open in my slicer',
  body,
  foot: h('div.row.push', cancel, show, open),
});
box.classList.add('ws-slbox');

let answerPick: (id: string | null) => void = () => {};
let picked = '';
let file = '';

/** Asks for a slicer, which Pelmora then uses for every print until the owner picks another one. */
export async function pickSlicer(list: readonly SlicerView[], pick: string | null): Promise<string | null> {
  picked = pick ?? likeliest(list, await ownModel()).id;
  const redraw = (): void =>
    draw(
      body,
      el('p', 'Which slicer do you use? Pelmora remembers it.'),
      el(
        'fieldset.choices',
        { 'aria-label': sysText`Slicers on this PC` },
        list.map(({ id, name }) =>
          el(
            'label.choice',
            { key: id },
            el('input', {
              type: 'radio',
              name: 'wsSlicer',
              checked: id === picked,
              onchange: () => {
                picked = id;
                redraw();
              },
            }),
            el('b', name),
          ),
        ),
      ),
    );
  redraw();
  openDialog(true);
  const id = await new Promise<string | null>((done) => (answerPick = done));
  box.hidden = true;
  if (id) await attempt(plm.slicer.pick(id));
  return id;
}

function openDialog(asks: boolean): void {
  open.hidden = !asks;
  show.hidden = asks;
  cancel.textContent = asks ? 'Cancel' : 'Close';
  // The owner may have clicked in the 3D Studio. The dialog has to open above the Studio's window then.
  openOver(box);
}

function showNoSlicer({ kept, file: path }: { kept?: boolean; file?: string }): void {
  file = path ?? '';
  draw(
    body,
    el(`p#${PLACES.noSlicer}`, sysText`No slicer was found on this PC. A slicer turns a model into a print.`),
    el(
      'p',
      kept
        ? "Your print file is ready in Documents › Pelmora › Print files. Open it from there once you have a slicer; most are free, and your printer's maker names the right one."
        : "Your print file is ready, but it couldn't be put into your Documents. Save it from its folder.",
    ),
  );
  answerPick = () => (box.hidden = true);
  openDialog(false);
  show.hidden = !file;
}

/** Hands a model to the owner's slicer, and reports the outcome to the first-print guide. */
export async function handOver(request: SlicerRequest): Promise<HandedOver> {
  const { list, pick } = await slicersHere();
  const slicer = list.length > 1 ? (pick ?? (await pickSlicer(list, pick))) : list[0]?.id;
  if (slicer === null) return { ok: false };
  const handedOver = await attempt<SlicerAnswer>(
    plm.slicer.open({ ...request, ...(slicer && { slicer }) }),
    "The slicer couldn't be opened. Try again.",
  );
  const detail = { ok: handedOver.ok, ...(handedOver.ok && { name: handedOver.name }) };
  window.dispatchEvent(new CustomEvent('plm-slicer', { detail }));
  // The slicer may have been uninstalled. This searches for slicers again, so that the next try uses one that exists.
  if (!handedOver.ok) void plm.slicer.list(true).catch(() => {});
  if (!handedOver.ok && 'none' in handedOver && handedOver.none) {
    window.dispatchEvent(new CustomEvent('plm-printfile', { detail: { kept: handedOver.kept === true } }));
    showNoSlicer(handedOver);
  }
  const note = 'plates' in handedOver && arrangeWords(handedOver.plates);
  return note ? { ...handedOver, note } : handedOver;
}

/** Which plate of each model to open next, for models that take several prints. */
const nextPlate = new Map<string, number>();

type TooLargeChoice = 'split' | 'open' | null;
let answerTooLarge: (wish: TooLargeChoice) => void = () => {};
const tooLarge = h('div');
const tooLargeBox = dialog({
  id: 'wsTooLarge',
  title: "It doesn't fit on your printer",
  body: tooLarge,
  foot: h(
    'div.row.push',
    onEscape(button('Cancel', () => answerTooLarge(null))),
    button('Open it anyway', () => answerTooLarge('open')),
    button('Split to fit', () => answerTooLarge('split'), 'primary'),
  ),
});

/** `over`: "59 mm too wide for your Prusa MINI". `what`: which parts are too large, see `whatIsLarge`. */
export async function askTooLarge(over: string, what = ''): Promise<TooLargeChoice> {
  draw(
    tooLarge,
    el(
      'p',
      `${what || 'It is'} ${over}. "Split to fit" cuts ${what ? 'what is too large' : 'it'} into pieces that do fit, with pegs to join them.`,
    ),
  );
  openOver(tooLargeBox);
  const wish = await new Promise<TooLargeChoice>((done) => (answerTooLarge = done));
  tooLargeBox.hidden = true;
  return wish;
}

/** Asks what to do with a model that is larger than the owner's plate. */
async function askIfTooLarge(over: string, what?: string): Promise<TooLargeChoice> {
  const presets = await attempt(printer.presets());
  return presets.ok
    ? askTooLarge(misfit(over, printerModel(presets.last.printer, presets.plate)), what)
    : 'open';
}

/** What the owner has to set or correct in the slicer, now that the model is open in it. */
export const slicerAdvice = (needs: readonly SliceNeed[]): string =>
  needs.map((need) => NEED_WORDS[need].there).join(' ');

/**
 * Opens a finished model. If it takes several prints, each call opens the next plate: a slicer would put them all on
 * one.
 */
export async function openModel(model: ModelFiles, title?: string, what?: string): Promise<HandedOver> {
  const { blend, plates = [] } = model;
  const several = plates.length > 1;
  const n = several ? (nextPlate.get(blend) ?? 0) : 0;
  const files = plates[n] ?? model;
  const about = files.stl ? await attempt(printer.about(files.stl)) : null;
  const { needs, over } = about?.ok ? about : { needs: [], over: '' };
  const wish = over && !several ? await askIfTooLarge(over, what) : 'open';
  if (wish !== 'open') return { ok: false, split: wish === 'split' };
  const answer = await handOver({
    files: slicerFiles(files),
    title: several ? `${title ?? 'Model'}, plate ${n + 1}` : title,
  });
  if (!answer.ok && !('kept' in answer && answer.kept)) return answer;
  const notes = [answer.note ?? '', slicerAdvice(needs)];
  if (several) {
    const last = n + 1 === plates.length;
    nextPlate.set(blend, last ? 0 : n + 1);
    const more = last ? 'That was the last one.' : 'Click again for the next one.';
    notes.unshift(`This is plate ${n + 1} of ${plates.length}. ${more}`);
  }
  return { ...answer, note: notes.filter(Boolean).join(' ') };
}

/** Opens files that aren't a saved model. The preferred one comes first. */
export const openFiles = (files: readonly string[], title?: string) => handOver({ files, title });
