import './guide.css';
import { calls, on } from '../../base/page/bridge.js';
import { draw } from '../../base/page/draw.js';
import { PROVIDERS } from '../../ai/core/providers.js';
import type { EngineState } from '../../engine/core/channels.js';
import type { OfficeApi } from '../../office/core/context.js';
import { neighbours } from '../../office/page/api.js';
import { PRINTER_PROGRESS, type PrinterCalls } from '../../printer/core/channels.js';
import { OTHER, PRINTERS } from '../../printer/core/tables.js';
import { PLACES, type Place } from '../../workshop/core/places.js';
import { makeOffer } from './offer.js';
import { besideRing, ringAround, type Box } from './place.js';
import {
  byId,
  footTop,
  keychain,
  look,
  modelBox,
  present,
  visiblePart,
  settings,
  TEXT_IN,
  openGiftsShelf,
  visible,
  wayBack,
  type Seen,
} from './see.js';
import { follow, STEPS, type GuideRun, type Step } from './steps.js';
import { target } from './target.js';
import { showTip, tipParts, type Actions, type Known } from './tip.js';

const TICK_MS = 200;
const SOON_MS = 30_000;

export type Guide = ReturnType<typeof makeGuide>;

/**
 * Leads a newcomer to their first print by pointing at the real buttons. The tip is the speech bubble with the
 * instructions, and the ring marks what to click. The guide never blocks anything. It keeps checking what is on the
 * screen, and follows the owner wherever they go.
 */
export function makeGuide(office: Pick<OfficeApi, 'S' | 'KS' | 'save' | 'track' | 'openSettings'>) {
  const { S, save, track } = office;
  const printer = calls<PrinterCalls>('printer');
  const offer = makeOffer(S, save, () => start());
  const { tip, ring } = tipParts();

  let run: GuideRun | null = null;
  let known: Known | null = null;
  let engine: EngineState = { state: 'idle' };
  let timer = 0;
  let paused = false;
  let focusedBefore: Element | null = null;

  plm.t3d.onEngine((state) => (engine = state));

  async function setUpEngine(): Promise<void> {
    const { found, engine: state } = await plm.t3d.status();
    engine = found ? { state: 'ready' } : state;
    if (found || ['downloading', 'checking', 'unpacking'].includes(state.state)) return;
    if ((await plm.t3d.engineSetup()).ok) engine = { state: 'ready' };
  }

  async function start(): Promise<void> {
    removeGuide();
    offer.hide();
    const thisRun: GuideRun = (run = {
      step: 'printer',
      printer: '',
      plate: PRINTERS[OTHER].bed,
      changed: false,
      entered: false,
      opened: '',
      kept: false,
      lost: false,
      since: Date.now(),
      busySince: 0,
      before: { editing: false, parts: 0 },
    });
    focusedBefore = document.activeElement;
    track('guide:start');
    document.body.classList.add('ob-running');
    void setUpEngine().catch(() => {});
    // The owner may have picked a printer elsewhere in the meantime.
    const answer = await printer.presets().catch(() => null);
    if (answer?.ok) known = answer;
    // The guide was ended or started again while the printers were loading.
    if (run !== thisRun) return;
    if (known) thisRun.plate = known.plate;
    if (known?.saved) thisRun.printer = known.last.printer;
    go('printer');
    timer = window.setInterval(tick, TICK_MS);
  }

  function go(step: Step): void {
    if (!run) return;
    const seen = look();
    Object.assign(run, { step, since: Date.now(), busySince: 0 });
    if (step === 'library' || step === 'design') run.before = { editing: seen.editing, parts: seen.parts };
    if (step === 'design') openGiftsShelf();
    if (step === 'change') Object.assign(run, { changed: false, entered: false, lost: false });
    tick();
    const thisRun = run;
    setTimeout(() => run === thisRun && thisRun.step === step && !paused && focusIn(), 60);
  }

  function focusIn(): void {
    const field = run?.step === 'change' ? document.querySelector<HTMLInputElement>(TEXT_IN) : null;
    if (visible(field)) {
      field.focus();
      field.select();
      return;
    }
    // Never focus "Skip guide", or the next Enter would end the guide.
    const first = ['#obPrinter', '.ob-acts .primary', '.ob-acts button']
      .map((selector) => tip.querySelector<HTMLElement>(selector))
      .find(visible);
    (first ?? tip).focus({ preventScroll: true });
  }

  /** Focuses "Next" once the design shows what the owner has typed, so that another Enter goes on. */
  function focusNextButton(seen: Seen): void {
    if (!run?.entered || seen.busy) return;
    run.entered = false;
    const at = document.activeElement;
    if (at === document.body || settings()?.contains(at))
      tip.querySelector<HTMLElement>('.ob-acts .primary')?.focus({ preventScroll: true });
  }

  function tick(): void {
    if (!run) return;
    const seen = look();
    const now = Date.now();
    run.busySince = seen.busy ? run.busySince || now : 0;
    const next = follow(run, seen, now);
    if (next !== run.step) {
      if (next === 'design' && run.step !== 'library') run.lost = true;
      go(next);
      return;
    }
    paint(seen, now);
  }

  function paint(seen: Seen, now: number): void {
    if (!run) return;
    const at = target(run, seen, tip);
    if (document.querySelector('.ob-target') !== at) mark(at);
    paused = blocked(at);
    tip.hidden = paused;
    if (paused) return void (ring.hidden = true);
    const { KS } = office;
    const hasKey = PROVIDERS.some((provider) => KS[provider]);
    const designer = Object.values(S.team).find((agent) => agent.t3d)?.name;
    const focused = document.activeElement;
    draw(tip, showTip({ run, seen, now, known, engine, hasKey, designer, actions }));
    // If the focused button was removed, `draw` has focused the nearest one. That must not be "Skip guide".
    if (document.activeElement !== focused && document.activeElement?.id === 'obSkip') tip.focus();
    focusNextButton(seen);
    const box = at && visiblePart(at);
    ring.hidden = !box;
    place(at, box);
  }

  function mark(at: HTMLElement | null): void {
    for (const old of document.querySelectorAll('.ob-target')) old.classList.remove('ob-target');
    at?.classList.add('ob-target');
    at?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  /** Whether a dialog is open that the guide doesn't point into. The guide is hidden until the owner closes it. */
  function blocked(at: HTMLElement | null): boolean {
    return [...document.querySelectorAll<HTMLElement>('body > .modal')].some(
      (box) => visible(box) && !(at && box.contains(at)),
    );
  }

  function place(at: HTMLElement | null, box: Box | null): void {
    const { innerWidth: wide } = window;
    const high = at?.closest('.ws-foot, .modal') || run?.step === 'done' ? innerHeight : footTop();
    tip.classList.toggle('wide', run?.step === 'done');
    const size = { width: tip.offsetWidth, height: tip.offsetHeight };
    if (!at || !box) {
      const middle = run?.step === 'printer' || run?.step === 'done';
      const top = middle ? (high - size.height) / 2 : high - size.height - 12;
      delete tip.dataset.side;
      move(tip, { left: Math.round((wide - size.width) / 2), top: Math.max(8, Math.round(top)) });
      return;
    }
    const around = ringAround(box, wide, innerHeight);
    const { side, ...spot } = besideRing(around, size, wide, high, {
      around: at.closest(`#${PLACES.slicers}`)?.querySelector('.modal-box')?.getBoundingClientRect(),
      model: modelBox(),
    });
    move(ring, around);
    move(tip, spot);
    tip.dataset.side = side;
    const upright = side === 'left' || side === 'right';
    const [middle, long] = upright
      ? [around.top + around.height / 2 - spot.top, size.height]
      : [around.left + around.width / 2 - spot.left, size.width];
    tip.style.setProperty('--arrow', `${Math.max(16, Math.min(long - 16, middle))}px`);
  }

  /** Removes the guide from the screen without saving anything. */
  function removeGuide(): void {
    clearInterval(timer);
    run = null;
    paused = false;
    tip.hidden = ring.hidden = true;
    mark(null);
    document.body.classList.remove('ob-running');
  }

  function end(finished: boolean): void {
    if (!run) return;
    const { step, kept } = run;
    // Once the print file is made, the guide counts as finished, even if the owner skips the rest.
    const done = finished || step === 'saved' || step === 'done';
    removeGuide();
    const before = S.settings.guide?.state;
    S.settings.guide = { state: done || before === 'done' ? 'done' : 'skipped', at: Date.now() };
    save();
    track(done ? 'guide:done' : `guide:skip:${step}`);
    if (step === 'saved' && kept) offer.toast('Your print file is in Documents > Pelmora > Print files.');
    else if (!done)
      offer.toast('Guide closed. Settings > 3D Workshop has it whenever you want to try again.');
    if (
      focusedBefore instanceof HTMLElement &&
      focusedBefore.isConnected &&
      !tip.contains(focusedBefore) &&
      focusedBefore.checkVisibility()
    )
      focusedBefore.focus({ preventScroll: true });
  }

  const click = (id: Place) => byId(id)?.click();

  function openLibrary(): void {
    const inside = look().workshop
      ? [PLACES.libraryOnTop, PLACES.libraryOnRail].map(byId).find(visible)
      : null;
    (inside ?? byId(PLACES.openLibrary))?.click();
  }

  const doStep: Partial<Record<Step, (seen: Seen) => void>> = {
    library: openLibrary,
    design(seen) {
      if (!seen.library) openLibrary();
      const thisRun = run;
      clickSoon(() => {
        if (run !== thisRun || run?.step !== 'design' || look().busy) return null;
        // The owner has clicked "Use the Name keychain", so this may clear what they typed into the Library's search.
        if (!present(keychain())) openGiftsShelf(true);
        return keychain();
      });
    },
    print(seen) {
      if (seen.slicers) return click(PLACES.useSlicer);
      if (seen.workshop && !seen.slicerButton) return wayBack()?.click();
      return click(seen.workshop ? PLACES.openSlicer : PLACES.openWindow);
    },
  };

  const actions: Actions = {
    next() {
      if (!run) return;
      const { step, plate } = run;
      if (step === 'printer' && run.printer && run.printer !== 'none')
        void printer.remember(run.printer, run.printer === OTHER ? plate : undefined).catch(() => {});
      const { slicers, editing, empty } = look();
      if (step === 'saved' && slicers) click(PLACES.closeSlicers);
      // If a design is already on the build plate, the owner needn't pick another one.
      go(step === 'printer' && editing && !empty ? 'change' : stepAfter(step));
    },
    doIt() {
      const seen = look();
      if (run && !seen.busy) doStep[run.step]?.(seen);
    },
    skip: () => end(false),
    finish: () => end(true),
    helper() {
      end(true);
      if (!look().workshop) click(PLACES.openWindow);
      clickSoon(() => {
        const { editing, busy } = look();
        // The helper works on an open model. After saving, the model is only displayed, so open it.
        if (!editing && !busy) click(PLACES.edit);
        return byId(PLACES.helper);
      });
    },
    studio() {
      end(true);
      void neighbours.studio?.open({});
    },
    agents() {
      end(true);
      const window = byId(PLACES.window);
      if (window) window.hidden = true;
      PLM_MODELS.designer();
    },
    key() {
      end(true);
      void office.openSettings();
    },
    pick(id) {
      if (run) run.printer = id;
    },
    measure(plate) {
      if (run) run.plate = plate;
    },
  };

  addEventListener('resize', tick);
  // `input` counts too, because a design changes while the owner types. So do clicks, because its colors are buttons.
  const changed = ({ target: at }: Event) => {
    if (run?.step === 'change' && settings()?.contains(at as Node)) run.changed = true;
  };
  document.addEventListener('input', changed);
  document.addEventListener('change', changed);
  document.addEventListener('click', (event) => {
    if ((event.target as Element).closest('button')) changed(event);
  });
  document.addEventListener(
    'keydown',
    ({ key, target: at }) => {
      if (key === 'Enter' && run?.step === 'change' && settings()?.contains(at as Node)) run.entered = true;
    },
    true,
  );
  on(PRINTER_PROGRESS, (progress) => {
    if (progress.what === 'send' && progress.pct === 100) offer.hideAfterPrint();
  });
  addEventListener('plm-slicer', ({ detail }) => {
    if (detail.ok) offer.hideAfterPrint();
    if (!detail.ok || (run?.step !== 'print' && run?.step !== 'saved')) return;
    run.opened = detail.name || 'your slicer';
    go('done');
  });
  addEventListener('plm-printfile', ({ detail }) => {
    if (run) run.kept = detail.kept;
  });
  // Runs in the capture phase, before the Workshop handles the key. Escape ends the guide and must not close anything
  // else.
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented || !run) return;
      if (blocked(target(run, look(), tip))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      end(false);
    },
    true,
  );

  return { start, offer: () => offer.show(), running: () => run !== null };
}

function stepAfter(step: Step): Step {
  const at = STEPS.findIndex((other) => other === step);
  return (at >= 0 && STEPS[at + 1]) || 'done';
}

/** Clicks the element as soon as it is displayed. The Library and the 3D engine take a while to load. */
function clickSoon(find: () => HTMLElement | null): void {
  const end = Date.now() + SOON_MS;
  const timer = setInterval(() => {
    const found = find();
    if (present(found)) found.click();
    else if (Date.now() < end) return;
    clearInterval(timer);
  }, TICK_MS);
}

function move(
  element: HTMLElement,
  box: { left: number; top: number; width?: number; height?: number },
): void {
  for (const [side, px] of Object.entries(box)) element.style.setProperty(side, `${px}px`);
}
