import { attempt } from '../../base/page/attempt.js';
import { draw, el, type Drawn } from '../../base/page/draw.js';
import { moveAlong, press } from '../../base/page/kit/drawn.js';
import type { Result } from '../../base/core/result.js';
import { readGlb } from '../core/glb.js';
import { sizeOf } from '../core/place.js';
import { Editing } from './editing.js';
import type { Build } from './frame/builds.js';
import { buildSide } from './frame/build_side.js';
import { foot } from './frame/foot.js';
import { modelsScreen } from './frame/models.js';
import { rail } from './frame/rail.js';
import { top } from './frame/top.js';
import { watchKeys } from './keys.js';
import { leaveMode, mode, MODES, takeMode } from './modes/modes.js';
import { openOwn, whenMade } from './new_models.js';
import { IN_VIEW, PANELS } from './panels.js';
import {
  closePanel,
  hasLibrary,
  LIBRARY,
  openPanel,
  redraw,
  redrawNow,
  say,
  shop,
  whenRedrawn,
  type Shown,
} from './shop.js';
import { Hand } from './view/hand.js';
import type { InView } from './view/stage.js';
import { canShow, gizmo, place, stage } from './view/view.js';

export { openOwn };

const root = document.getElementById('workshop')!;
shop.panels = PANELS;
const has3d = canShow();
const hand = has3d ? new Hand(stage(), () => (shop.editing && !shop.editing.busy ? mode() : {})) : null;
if (hand) watchKeys(root, () => hand, { save });
whenRedrawn(drawAll);
whenMade(async (uid) => {
  const shown = await PLM_MODELS.open(uid);
  if (shown.ok) await edit();
  return shown;
});
plm.t3d.onEditProgress(({ sid, text }) => {
  if (shop.editing?.sid === sid) shop.editing.progress(text);
});
plm.models.onImport(({ text }) => {
  if (shop.waiting) shop.waiting.text = text;
  redraw();
});
window.addEventListener('beforeunload', (event) => {
  if (losing()) event.preventDefault();
});

/** From the front, a little from the right and above. */
const FRONT = [0.5, -0.34] as const;

/** Whether closing the editor now would lose something. */
const losing = () =>
  shop.editing !== null &&
  (shop.editing.unsaved > 0 || (shop.item?.draft === true && shop.editing.parts.length > 0));

function show(): void {
  root.hidden = false;
  redrawNow();
}

export function open(): void {
  show();
  if (!shop.editing && !shop.item && shop.build?.end !== null) shop.screen = 'models';
  redraw();
}

export function openLibrary(): void {
  show();
  if (!hasLibrary()) models();
  else if (shop.panel?.id !== LIBRARY) openPanel(LIBRARY);
}

export function watch(build: Build): void {
  void leaving().then((left) => {
    if (!left) return;
    Object.assign(shop, { screen: 'build', build, item: null, parts: [], spin: true });
    seen = { build, glb: null, ids: [] };
    show();
    if (has3d) stage().fit(undefined, FRONT, false);
  });
}

function hide(): void {
  stage().spinning = false;
  root.hidden = true;
}

function models(): void {
  void leaving().then((left) => {
    if (!left) return;
    if (shop.panel) closePanel();
    shop.screen = 'models';
    say();
  });
}

/** Shows a finished model. */
export async function view(item: Shown): Promise<Result> {
  if (!item.model?.glb) return { ok: false, error: "That model's file is missing." };
  if (!has3d)
    return { ok: false, error: "This computer can't show 3D. Update its graphics driver and try again." };
  show();
  if (shop.editing && shop.item?.uid === item.uid) return { ok: true };
  if (!(await leaving())) return { ok: true };
  const answer = await attempt(plm.t3d.load(item.model.glb), "That model couldn't be opened. Try again.");
  if (!answer.ok) return answer;
  try {
    shop.parts = readGlb(answer.glb);
  } catch {
    return { ok: false, error: "That model file can't be read." };
  }
  Object.assign(shop, { screen: 'view', item, build: null, panel: null, spin: true });
  say();
  redrawNow();
  stage().fit(undefined, FRONT, false);
  return { ok: true };
}

async function edit(): Promise<void> {
  const { item } = shop;
  if (!item?.model || shop.editing) return;
  shop.waiting = { text: 'Opening the editor…' };
  say();
  const answer = await Editing.open(item.model.blend, (edited) => (edited ? say() : redraw()));
  shop.waiting = null;
  if (!answer.ok) return say(answer.error, true);
  Object.assign(shop, { editing: answer.editing, screen: 'edit', mode: 'object', spin: false });
  // With one part there is nothing to ask.
  if (answer.editing.parts.length === 1) answer.editing.choose([answer.editing.parts[0].id]);
  redrawNow();
  // The columns beside the view have come.
  stage().fit(undefined, FRONT, false);
}

async function save(): Promise<void> {
  const { editing, item } = shop;
  if (!editing || !item || editing.busy) return;
  say();
  const answer = await editing.save();
  if (!answer.ok) return say(answer.error, true);
  const { files, faces, size, openEdges, version, preview, glb } = answer;
  const task = item.draft ? nameFor(editing, item.task) : item.task;
  const detail = {
    task,
    oldBlend: editing.path,
    files,
    faces,
    size,
    openEdges,
    version,
    preview: preview ?? undefined,
  };
  window.dispatchEvent(new CustomEvent('plm-model-saved', { detail }));
  ended();
  shop.item = { ...item, task, draft: undefined, version, model: { ...files, faces, size, openEdges } };
  shop.parts = readGlb(glb);
  say(`Saved as version ${version}.`);
}

/** Ten models called "New model" would be hard to tell apart: what is written on it names it, else its largest part. */
function nameFor({ parts }: Editing, given: string): string {
  if (given !== 'New model' || !parts.length) return given;
  const volume = ({ record }: (typeof parts)[number]) => sizeOf(record).reduce((all, side) => all * side, 1);
  const largest = parts.reduce((best, part) => (volume(part) > volume(best) ? part : best));
  return (parts.find(({ record }) => record.kind === 'text') ?? largest).record.name;
}

function ended(): void {
  leaveMode();
  if (shop.panel) closePanel();
  Object.assign(shop, { editing: null, asking: null, screen: 'view', trial: null, moving: null });
}

/** Before something else takes the Workshop: false when the owner would rather go on editing. */
async function leaving(): Promise<boolean> {
  const { editing, item } = shop;
  if (!editing) return true;
  if (editing.busy) {
    say('Wait until this step is done, or stop it.');
    return false;
  }
  if (losing()) {
    show();
    const discard = await new Promise<boolean>((answer) => {
      shop.asking?.(false);
      shop.asking = answer;
      redraw();
    });
    shop.asking = null;
    redraw();
    if (!discard) return false;
  }
  const first = editing.opened.map(({ record, ...part }) => ({ ...part, name: record.name }));
  ended();
  const closed = editing.close();
  if (item?.draft) {
    // The folder can go once the editor has let go of it.
    void closed.then(() => PLM_MODELS.dropDraft(item.uid));
    Object.assign(shop, { item: null, parts: [], screen: 'models' });
  } else shop.parts = first;
  say();
  redrawNow();
  stage().fit(undefined, undefined, false);
  return true;
}

let shown: { parts: unknown; trial: unknown; items: readonly InView[] } = {
  parts: null,
  trial: null,
  items: [],
};
function inView(): readonly InView[] {
  const parts = shop.editing?.parts ?? shop.parts;
  const { trial } = shop;
  if (parts !== shown.parts || trial !== shown.trial) {
    const items = trial
      ? parts.map((part) => (part.id === trial.id ? { ...part, surface: trial.surface } : part))
      : parts;
    shown = { parts, trial, items };
  }
  return shown.items;
}

/** The build's newest part glows until the next one comes. */
let seen: { build: Build | null; glb: Uint8Array | null; ids: string[]; fresh?: string[]; name?: string } = {
  build: null,
  glb: null,
  ids: [],
};
function follow(build: Build): void {
  if (!build.glb || build.glb === seen.glb) return;
  const first = seen.glb === null;
  shop.parts = readGlb(build.glb);
  const ids = shop.parts.map(({ id }) => id);
  const fresh = ids.filter((id) => !seen.ids.includes(id));
  const name = fresh.length === 1 ? shop.parts.find(({ id }) => id === fresh[0])!.name : undefined;
  seen = { build, glb: build.glb, ids, fresh: first && ids.length > 3 ? [] : fresh, name };
  stage().show(inView());
  stage().fit();
}

/** The new part's name stands beside it, however the model turns. */
let freshLabel: HTMLElement | null = null;
if (has3d)
  stage().whenDrawn(() => {
    const box = freshLabel && seen.fresh?.length && stage().box(seen.fresh);
    if (!box) return;
    const { x, y } = stage().pixel([box.high[0], box.high[1], box.high[2]]);
    const right = place.clientWidth - freshLabel!.offsetWidth - 12;
    freshLabel!.style.translate = `${Math.min(right, x + 26)}px ${Math.max(12, y - 34)}px`;
  });

function drawAll(): void {
  if (root.hidden) return;
  const { editing, screen, build, panel } = shop;
  root.classList.toggle('editing', editing !== null);
  root.dataset.screen = screen;
  // First, since its size is shown beside it.
  if (has3d && screen === 'build' && build) follow(build);
  if (has3d && screen !== 'models') stage().show(inView());
  const column = side();
  draw(
    root,
    top({ hide, models, watch }),
    el(
      'div.ws-main',
      { key: 'main', hidden: screen === 'models' || Boolean(panel?.full) },
      editing && rail(),
      el('div.ws-middle', { key: 'middle' }, editing && bar(), viewPart()),
      column && el('aside.ws-side', { key: 'side', id: editing ? 'wsEditPanel' : undefined }, column),
    ),
    screen === 'models' && !panel?.full && el('div.ws-main.scroll', { key: 'models' }, modelsScreen()),
    panel?.full && el('div.ws-main', { key: panel.id }, panel.full()),
    busyCard(),
    foot({ edit, save, close: leaving }),
  );
  if (!has3d || screen === 'models' || panel?.full) return;
  const view3d = stage();
  view3d.mark(
    editing && shop.mode === 'object' ? editing.chosen : [],
    screen === 'build' && !build?.end ? seen.fresh : [],
  );
  const spins = shop.spin && !editing;
  if (spins !== view3d.spinning) {
    view3d.spinning = spins;
    view3d.draw();
  }
  mode().changed?.();
  gizmo().show(editing && !editing.busy && !panel?.side ? (mode().grip?.() ?? null) : null);
}

function bar(): Drawn {
  return el(
    'div.ws-bar',
    { key: 'bar' },
    el(
      'div.ws-modes',
      { role: 'tablist', 'aria-label': 'What to work on', onkeydown: moveAlong },
      MODES.map(({ id, label, title }) =>
        el(
          'button',
          {
            key: id,
            type: 'button',
            role: 'tab',
            title,
            'data-mode': id,
            'aria-selected': String(id === shop.mode),
            tabindex: id === shop.mode ? 0 : -1,
            onclick: () => void takeMode(id),
          },
          label,
        ),
      ),
    ),
    el('hr'),
    el('div.ws-tools', { key: shop.mode }, mode().tools()),
  );
}

function viewPart(): Drawn {
  const { editing, screen, build, spin } = shop;
  const box = has3d && screen !== 'models' && inView().length ? stage().box() : null;
  const size = box && sizeOf(box);
  const busy = editing?.busy ?? shop.waiting;
  const starting = screen === 'build' && !build?.glb && !build?.end;
  return el(
    'div.ws-view',
    { key: 'view' },
    place,
    el(
      'p#wsDims.num',
      { key: 'dims', hidden: !size },
      size && `${size.map((mm) => +mm.toFixed(mm < 10 ? 1 : 0)).join(' × ')} mm`,
    ),
    !has3d && el('p.ws-caption', "This computer can't show 3D. Update its graphics driver and try again."),
    starting && el('p.ws-caption', { key: 'starting' }, 'Starting the 3D engine…'),
    editing &&
      !editing.parts.length &&
      !busy &&
      el(
        'p.ws-caption.empty-plate',
        { key: 'empty' },
        'Your plate is empty. Click Add to put something on it.',
      ),
    screen === 'build' &&
      seen.name &&
      !build?.end &&
      el('p.fresh', { key: 'fresh', ref: (label) => (freshLabel = label) }, `New: ${seen.name}`),
    screen === 'build' &&
      build?.check &&
      el(
        'figure.check',
        { key: 'check' },
        el('img', { src: `data:image/png;base64,${build.check}`, alt: '' }),
        el('figcaption', build.checkLabel ?? "Agent's check"),
      ),
    editing && IN_VIEW.map((part) => part()),
    el(
      'div.ws-camera',
      { key: 'camera' },
      el(
        'label.switch',
        { title: 'Spin the model', hidden: editing !== null },
        el('input#wsSpin', {
          type: 'checkbox',
          role: 'switch',
          checked: spin,
          onchange: () => {
            shop.spin = !spin;
            redraw();
          },
        }),
        el('span', 'Spin'),
      ),
      press('Fit', () => stage().fit(editing?.chosen), '', { id: 'wsFit', title: 'Frame the whole model' }),
    ),
  );
}

/** What goes on now, over whatever is in view: the old model can still be turned. */
function busyCard(): Drawn {
  const { editing, waiting } = shop;
  const busy = editing?.busy ?? waiting;
  const stop = editing?.busy?.stop ? () => editing.stop() : waiting?.stop;
  return el(
    'div#wsBusy.card',
    { key: 'busy', hidden: !busy },
    el('span#wsBusyText.spinner', { role: 'status' }, busy?.text ?? 'Working…'),
    stop && press('Stop', stop, 'small', { id: 'wsStopStep' }),
  );
}

function side(): Drawn {
  const { editing, screen, build, panel } = shop;
  if (screen === 'build' && build) return buildSide(build);
  if (!editing) return null;
  if (panel?.side)
    return [
      el(
        'header.ws-side-head',
        { key: panel.id },
        el('h3', panel.label),
        press('Done', closePanel, 'small', { 'data-escape': '' }),
      ),
      el('div.ws-side-body.scroll', { key: `${panel.id} body` }, panel.side()),
    ];
  return [
    el(
      'div.ws-side-body.scroll',
      { key: shop.mode },
      shop.mode === 'object' &&
        el(
          'section.about',
          { key: 'about' },
          el('h3', 'Edit model'),
          el('p.hint', 'Saving makes a new version. Your original files stay as they are.'),
        ),
      el('fieldset', { disabled: editing.busy !== null }, mode().side()),
    ),
    el('p.hint.keys', { key: 'keys' }, mode().hint),
  ];
}
