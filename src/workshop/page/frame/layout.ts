import { modelSize } from '../../../base/core/model_size.js';
import { sysText } from '../../../base/core/system_words.js';
import { draw, el, type Drawn } from '../../../base/page/draw.js';
import { moveAlong } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { PLACES } from '../../core/places.js';
import { idsWithWorn } from '../actions.js';
import { partsThatCount } from '../../core/parts.js';
import { readGlb } from '../../core/glb.js';
import { sizeOf } from '../../core/geometry.js';
import { mode, MODES, openMode } from '../modes/modes.js';
import { litParts } from '../library/lit.js';
import { add } from '../panels/add.js';
import { IN_VIEW } from '../panels.js';
import { closePanel, hasLibrary, LIBRARY, openPanel, redraw, workshop } from '../state.js';
import type { InView } from '../view/stage.js';
import { canShow, gizmo, viewElement, stage } from '../view/view.js';
import type { Build } from './build.js';
import { buildSide } from './build_side.js';
import { foot, type FootWays } from './foot.js';
import { modelsScreen } from './models.js';
import { rail } from './rail.js';
import { top, type TopWays } from './top.js';

/** Draws the whole window after every change. Only the elements that differ are replaced. */

let shown: { parts: unknown; preview: unknown; items: readonly InView[] } = {
  parts: null,
  preview: null,
  items: [],
};
function inView(): readonly InView[] {
  const { editing, preview } = workshop;
  const now = editing
    ? workshop.mode === 'object'
      ? litParts(editing.parts)
      : editing.parts
    : workshop.parts;
  const parts = workshop.posePreview ?? now;
  if (parts !== shown.parts || preview !== shown.preview) {
    const items = preview
      ? parts.map((part) => (part.id === preview.id ? { ...part, surface: preview.surface } : part))
      : parts;
    shown = { parts, preview, items };
  }
  return shown.items;
}

/** What the view last showed of a running build. The newest parts (`fresh`) are outlined until the next ones come. */
interface ShownBuild {
  build: Build | null;
  glb: Uint8Array | null;
  ids: string[];
  ended?: boolean;
  fresh?: string[];
  name?: string;
}
let shownBuild: ShownBuild = { build: null, glb: null, ids: [] };
function showProgress(build: Build): void {
  if (build !== shownBuild.build) shownBuild = { build, glb: null, ids: [] };
  if (build.end && !shownBuild.ended) {
    shownBuild.ended = true;
    if (!stage().byHand) stage().fit();
  }
  // The view is empty when the owner comes back to the build.
  if (!build.glb || (build.glb === shownBuild.glb && workshop.parts.length)) return;
  const first = shownBuild.glb === null;
  workshop.parts = readGlb(build.glb);
  const ids = workshop.parts.map(({ id }) => id);
  const fresh = ids.filter((id) => !shownBuild.ids.includes(id));
  const name = fresh.length === 1 ? workshop.parts.find(({ id }) => id === fresh[0])!.name : undefined;
  shownBuild = { build, glb: build.glb, ids, fresh: first && ids.length > 3 ? [] : fresh, name };
  stage().show(inView());
  if (first || !stage().byHand) stage().fit();
}

/** Keeps the new part's name beside the part, however the model turns. */
let freshLabel: HTMLElement | null = null;
if (canShow())
  stage().whenDrawn(() => {
    const box = freshLabel && shownBuild.fresh?.length && stage().box(shownBuild.fresh);
    if (!box) return;
    const { x, y } = stage().pixel([box.high[0], box.high[1], box.high[2]]);
    const right = viewElement.clientWidth - freshLabel!.offsetWidth - 12;
    freshLabel!.style.translate = `${Math.min(right, x + 26)}px ${Math.max(12, y - 34)}px`;
  });

/**
 * While a button in the side panel is pressed, only the view is redrawn. The press ends the typing in a field, and the
 * new value can add lines above the button. They would move it away from the pointer, and the click would be lost.
 */
let pressTimer = 0;
function releaseButton(): void {
  if (!pressTimer) return;
  clearTimeout(pressTimer);
  pressTimer = 0;
  redraw();
}
addEventListener(
  'pointerdown',
  ({ target }) => {
    if (target instanceof Element && target.closest('.ws-side :is(button, summary, label.check)'))
      pressTimer = window.setTimeout(releaseButton, 3000);
  },
  true,
);
for (const end of ['pointerup', 'pointercancel']) addEventListener(end, releaseButton, true);

interface Ways extends FootWays, TopWays {}

export function drawWindow(root: HTMLElement, ways: Ways): void {
  if (root.hidden) return;
  const { editing, screen, build, panel } = workshop;
  root.classList.toggle('editing', editing !== null);
  root.dataset.screen = screen;
  const spins = workshop.spin && !editing && screen !== 'models';
  if (canShow() && spins !== stage().spinning) {
    stage().spinning = spins;
    stage().draw();
  }
  // Has to come first, because the elements below show the size of the build.
  if (canShow() && screen === 'build' && build) showProgress(build);
  if (canShow() && screen !== 'models') stage().show(inView());
  if (pressTimer) return;
  const column = side();
  draw(
    root,
    top(ways),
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
    // Panels that fill the window have a footer of their own.
    (workshop.answerDiscard || (!panel?.full && (screen !== 'models' || workshop.news))) && foot(ways),
  );
  if (!canShow() || screen === 'models' || panel?.full) return;
  const view3d = stage();
  view3d.mark(
    editing && workshop.mode === 'object' ? idsWithWorn(editing.chosen) : [],
    screen === 'build' && !build?.end ? shownBuild.fresh : [],
  );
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
            id: id === 'object' ? PLACES.objectMode : undefined,
            'data-mode': id,
            'aria-selected': String(id === workshop.mode),
            tabindex: id === workshop.mode ? 0 : -1,
            onclick: () => void openMode(id),
          },
          label,
        ),
      ),
    ),
    el('hr'),
    el(
      'div.ws-tools',
      {
        key: workshop.mode,
        role: 'tabpanel',
        'aria-label': MODES.find(({ id }) => id === workshop.mode)?.label,
      },
      mode().tools(),
    ),
  );
}

function viewPart(): Drawn {
  const { editing, screen, build, spin } = workshop;
  const counted = editing && !workshop.posePreview && partsThatCount(editing.parts);
  const box =
    canShow() && screen !== 'models' && inView().length
      ? stage().box(counted ? counted.map(({ id }) => id) : undefined)
      : null;
  const size = box && sizeOf(box);
  const busy = editing?.busy ?? workshop.waiting;
  const starting = screen === 'build' && !build?.glb && !build?.end;
  return el(
    'div.ws-view',
    { key: 'view' },
    viewElement,
    el('p#wsDims.num', { key: 'dims', hidden: !size }, size && modelSize(size)),
    !canShow() &&
      el('p.ws-caption', sysText`This PC can't show 3D. Update its graphics driver and try again.`),
    starting && el('p.ws-caption', { key: 'starting' }, 'Starting the 3D engine…'),
    editing &&
      !editing.parts.length &&
      !busy &&
      el(
        'div.ws-caption.empty-plate',
        { key: 'empty' },
        el('p', 'Your plate is empty. Put something on it:'),
        press('Add a shape or text', () => openPanel(add.id)),
        hasLibrary() && press('Pick a design', () => openPanel(LIBRARY)),
      ),
    screen === 'build' &&
      shownBuild.name &&
      !build?.end &&
      el('p.fresh', { key: 'fresh', ref: (label) => (freshLabel = label) }, `New: ${shownBuild.name}`),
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
            workshop.spin = !spin;
            redraw();
          },
        }),
        el('span', 'Spin'),
      ),
      press('Fit', () => stage().fit(), '', {
        id: 'wsFit',
        title: editing ? 'Frame the whole model (F: only what is chosen)' : 'Frame the whole model',
      }),
    ),
  );
}

/** What is going on now, shown over the view. Meanwhile, the owner can still turn the old model. */
function busyCard(): Drawn {
  const { editing, waiting } = workshop;
  const busy = editing?.busy ?? waiting;
  const stop = editing?.busy?.stop ? () => editing.stop() : waiting?.stop;
  return el(
    `div#${PLACES.busy}.card`,
    { key: 'busy', hidden: !busy },
    el('span#wsBusyText.spinner', { role: 'status' }, busy?.text ?? 'Working…'),
    stop && press('Stop', stop, 'small', { id: 'wsStopStep' }),
  );
}

function side(): Drawn {
  const { editing, screen, build, panel } = workshop;
  if (screen === 'build' && build) return buildSide(build);
  if (!editing && screen !== 'view') return null;
  if (panel?.side)
    return [
      el(
        'header.ws-side-head',
        { key: panel.id },
        el('h3', panel.heading ?? panel.label),
        press('Done', closePanel, 'small', {
          id: editing ? PLACES.closePanel : undefined,
          'data-escape': '',
        }),
      ),
      el('div.ws-side-body.scroll', { key: `${panel.id} body` }, panel.side()),
    ];
  if (!editing) return null;
  return [
    el(
      'div.ws-side-body.scroll',
      { key: workshop.mode },
      workshop.mode === 'object' &&
        el(
          'section.about',
          { key: 'about' },
          el('h3', 'Edit model'),
          el(
            'p.hint',
            'Saving makes a new version. Your original files stay as they are: "Open my own 3D file" opens any of them again.',
          ),
        ),
      el('fieldset', { disabled: editing.locked }, mode().side()),
    ),
    el('p.hint.keys', { key: 'keys' }, mode().hint),
  ];
}
