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

/** Asks which slicer to use; afterwards it shows where the print file is when there is none. */
const body = h('div.stack');
const open = button('Open', () => answer(picked), 'primary');
const cancel = onEscape(button('Cancel', () => answer(null)));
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

let answer: (id: string | null) => void = () => {};
let picked = '';
let file = '';

/** Every print goes to the same one until the owner picks another. */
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
  ready(true);
  const id = await new Promise<string | null>((done) => (answer = done));
  box.hidden = true;
  if (id) await attempt(plm.slicer.pick(id));
  return id;
}

function ready(asks: boolean): void {
  open.hidden = !asks;
  show.hidden = asks;
  cancel.textContent = asks ? 'Cancel' : 'Close';
  // The Studio may have asked.
  openOver(box);
}

function tellNone({ kept, file: path }: { kept?: boolean; file?: string }): void {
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
  answer = () => (box.hidden = true);
  ready(false);
  show.hidden = !file;
}

/** Hands a model to the owner's slicer and tells the first-print guide what came of it. */
export async function handOver(request: SlicerRequest): Promise<HandedOver> {
  const { list, pick } = await slicersHere();
  const slicer = list.length > 1 ? (pick ?? (await pickSlicer(list, pick))) : list[0]?.id;
  if (slicer === null) return { ok: false };
  const given = await attempt<SlicerAnswer>(
    plm.slicer.open({ ...request, ...(slicer && { slicer }) }),
    "The slicer couldn't be opened. Try again.",
  );
  const detail = { ok: given.ok, ...(given.ok && { name: given.name }) };
  window.dispatchEvent(new CustomEvent('plm-slicer', { detail }));
  // Perhaps it was taken off this computer: the next try looks again.
  if (!given.ok) void plm.slicer.list(true).catch(() => {});
  if (!given.ok && 'none' in given && given.none) {
    window.dispatchEvent(new CustomEvent('plm-printfile', { detail: { kept: given.kept === true } }));
    tellNone(given);
  }
  const note = 'plates' in given && arrangeWords(given.plates);
  return note ? { ...given, note } : given;
}

/** The plate of each model that comes next. */
const next = new Map<string, number>();

type Wish = 'split' | 'open' | null;
let wished: (wish: Wish) => void = () => {};
const tooLarge = h('div');
const tooLargeBox = dialog({
  id: 'wsTooLarge',
  title: "It doesn't fit on your printer",
  body: tooLarge,
  foot: h(
    'div.row.push',
    onEscape(button('Cancel', () => wished(null))),
    button('Open it anyway', () => wished('open')),
    button('Split to fit', () => wished('split'), 'primary'),
  ),
});

/** `over`: "59 mm too wide for your Prusa MINI". `what`: see whatIsLarge. */
export async function askTooLarge(over: string, what = ''): Promise<Wish> {
  draw(
    tooLarge,
    el(
      'p',
      `${what || 'It is'} ${over}. "Split to fit" cuts ${what ? 'what is too large' : 'it'} into pieces that do fit, with pegs to join them.`,
    ),
  );
  openOver(tooLargeBox);
  const wish = await new Promise<Wish>((done) => (wished = done));
  tooLargeBox.hidden = true;
  return wish;
}

/** What is larger than the owner's plate: whether they want it as it is. */
async function wishFor(over: string, what?: string): Promise<Wish> {
  const known = await attempt(printer.presets());
  return known.ok ? askTooLarge(misfit(over, printerModel(known.last.printer, known.plate)), what) : 'open';
}

/** What has to be set, or is wrong, in the slicer that has just opened it. */
export const thereToo = (needs: readonly SliceNeed[]): string =>
  needs.map((need) => NEED_WORDS[need].there).join(' ');

/** A finished model. One that takes several prints goes plate by plate: a slicer would lay all of them on one. */
export async function openModel(model: ModelFiles, title?: string, what?: string): Promise<HandedOver> {
  const { blend, plates = [] } = model;
  const several = plates.length > 1;
  const n = several ? (next.get(blend) ?? 0) : 0;
  const files = plates[n] ?? model;
  const about = files.stl ? await attempt(printer.about(files.stl)) : null;
  const { needs, over } = about?.ok ? about : { needs: [], over: '' };
  const wish = over && !several ? await wishFor(over, what) : 'open';
  if (wish !== 'open') return { ok: false, split: wish === 'split' };
  const answer = await handOver({
    files: slicerFiles(files),
    title: several ? `${title ?? 'Model'}, plate ${n + 1}` : title,
  });
  if (!answer.ok && !('kept' in answer && answer.kept)) return answer;
  const notes = [answer.note ?? '', thereToo(needs)];
  if (several) {
    const last = n + 1 === plates.length;
    next.set(blend, last ? 0 : n + 1);
    const more = last ? 'That was the last one.' : 'Click again for the next one.';
    notes.unshift(`This is plate ${n + 1} of ${plates.length}. ${more}`);
  }
  return { ...answer, note: notes.filter(Boolean).join(' ') };
}

/** Files that are no model, in the order the caller prefers them. */
export const openFiles = (files: readonly string[], title?: string) => handOver({ files, title });
