import { findAgain } from './find_again.js';

/**
 * Selects the layers of the page: dialogs and the 3D Workshop's window. An open layer is modal. Page scripts may add
 * layers at any time, and open or close them only by changing `hidden`.
 */
const LAYER_SEL = 'body > .modal, body > .ws';
const FOCUSABLE =
  'input:not([type="hidden"], :disabled), select:not(:disabled), textarea:not(:disabled), button:not(:disabled), a[href]';

const hooked = new WeakSet<HTMLElement>();
let lastTop: HTMLElement | null = null;

function layers(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>(LAYER_SEL)];
}

function isOpen(layer: HTMLElement): boolean {
  return !layer.hidden && layer.isConnected && getComputedStyle(layer).display !== 'none';
}

/**
 * Returns the open layer with the highest z-index. Of several with the same z-index, the last in the page is on top.
 */
export function topLayer(): HTMLElement | null {
  let top: HTMLElement | null = null;
  let best = -Infinity;
  for (const layer of layers()) {
    const level = Number(getComputedStyle(layer).zIndex) || 0;
    if (level < best || !isOpen(layer)) continue;
    top = layer;
    best = level;
  }
  return top;
}

/** For each open layer, the element that had the focus before it opened. */
const cameFrom = new Map<HTMLElement, HTMLElement>();

export function syncInert(): void {
  const top = topLayer();
  const before = document.activeElement;
  // After a click, the Workshop's 3D view receives the keys at once. Somebody who opened it by keyboard needs a focused
  // element to continue from.
  const byKeyboard = top !== null && !cameFrom.has(top) && before?.matches(':focus-visible') === true;
  if (top && !cameFrom.has(top) && before instanceof HTMLElement && !top.contains(before))
    cameFrom.set(top, before);
  const isNew = top !== lastTop;
  lastTop = top;
  document.querySelector<HTMLElement>('#app')!.inert = top !== null;
  for (const layer of layers()) layer.inert = top !== null && layer !== top && isOpen(layer);
  restoreFocus();
  if (isNew && top && (byKeyboard || !top.classList.contains('ws'))) focusInto(top);
}

/** After a dialog has closed, returns the focus to the element that opened it, for people who use the keyboard. */
function restoreFocus(): void {
  for (const [layer, from] of cameFrom) {
    if (isOpen(layer)) continue;
    cameFrom.delete(layer);
    const now = document.activeElement;
    if (now && now !== document.body && !layer.contains(now)) continue;
    const back = findAgain(from) ?? document.querySelector<HTMLElement>('#tabs [aria-selected="true"]');
    back?.focus({ preventScroll: true });
  }
}

/**
 * Moves the focus into a layer after a short wait, because the code that opened the dialog may set the focus itself.
 */
function focusInto(layer: HTMLElement): void {
  if (layer.contains(document.activeElement)) return;
  setTimeout(() => {
    if (layer.contains(document.activeElement) || topLayer() !== layer) return;
    const first = firstIn(layer);
    if (first?.checkVisibility()) first.focus({ preventScroll: true });
  }, 40);
}

/** Returns the element to focus first. In a group of radio buttons, that is the chosen one. */
function firstIn(layer: HTMLElement): HTMLElement | null {
  const first =
    layer.querySelector<HTMLElement>('[autofocus]') ?? layer.querySelector<HTMLElement>(FOCUSABLE);
  if (!(first instanceof HTMLInputElement) || first.type !== 'radio') return first;
  return layer.querySelector<HTMLElement>(`input[name="${CSS.escape(first.name)}"]:checked`) ?? first;
}

/**
 * Updates the layers as soon as `hidden` changes. It can't wait for the next frame: code that closes a dialog may focus
 * a field behind it in its next line.
 */
function hook(layer: HTMLElement): void {
  if (hooked.has(layer)) return;
  hooked.add(layer);
  Object.defineProperty(layer, 'hidden', {
    configurable: true,
    get: () => layer.hasAttribute('hidden'),
    set: (hide: boolean) => {
      layer.toggleAttribute('hidden', Boolean(hide));
      syncInert();
    },
  });
}

export function watchLayers(): void {
  let frame = 0;
  const later = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      layers().forEach(hook);
      syncInert();
    });
  };
  new MutationObserver((changes) => {
    const ofLayers = changes.some(({ type, target }) =>
      type === 'childList' ? target === document.body : (target as Element).matches(LAYER_SEL),
    );
    if (ofLayers) later();
  }).observe(document.body, {
    childList: true,
    subtree: true,
    attributes: true,
    attributeFilter: ['hidden'],
  });
  layers().forEach(hook);
  syncInert();
}
