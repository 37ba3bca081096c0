import { FIRST_SHELF, PLACES, type Place } from '../../workshop/core/places.js';
import type { Box } from './place.js';

/** The Library design that the guide suggests. */
const DESIGN = 'name_keychain';

/** What is on the screen now; the guide follows the owner by looking, and asks no other part of the page. */
export interface Seen {
  workshop: boolean;
  /** A model is open in the editor, also while the Workshop is hidden. */
  editing: boolean;
  busy: boolean;
  library: boolean;
  keychain: boolean;
  parts: number;
  /** Nothing stands on the editor's plate. */
  empty: boolean;
  settings: boolean;
  textField: boolean;
  /** The box that asks for the slicer, or says that there is none. */
  slicers: boolean;
  noSlicer: boolean;
  /** What the button that opens the slicer says; empty when it can't be seen. */
  slicerButton: string;
  /** What leads back to the open design from another part of the Workshop says this. */
  back: string;
}

export const TEXT_IN = '.wl-params :is(input[type=text], input:not([type]), textarea)';

export const byId = (id: Place): HTMLElement | null => document.getElementById(id);

/** It is there, though perhaps one has to scroll to it. */
export function present(element: HTMLElement | null): element is HTMLElement {
  return element?.checkVisibility({ visibilityProperty: true }) === true && element.offsetHeight > 0;
}

/** What can be seen of it: lists scroll, and what they hide must not be pointed at. */
export function seenPart(element: HTMLElement): Box | null {
  if (!present(element)) return null;
  let { left, top, right, bottom } = element.getBoundingClientRect();
  const within = (box: DOMRectReadOnly) => {
    left = Math.max(left, box.left);
    top = Math.max(top, box.top);
    right = Math.min(right, box.right);
    bottom = Math.min(bottom, box.bottom);
  };
  within(new DOMRect(0, 0, innerWidth, innerHeight));
  for (let around = element.parentElement; around; around = around.parentElement)
    if (getComputedStyle(around).overflow !== 'visible') within(around.getBoundingClientRect());
  const [width, height] = [right - left, bottom - top];
  return width > 8 && height > 8 ? { left, top, width, height } : null;
}

export const visible = (element: HTMLElement | null): element is HTMLElement =>
  element !== null && seenPart(element) !== null;

const shown = (id: Place) => visible(byId(id));
const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const PARTS = `#${PLACES.parts} button`;

export const keychain = () => find(`#${PLACES.designs} [data-id="${DESIGN}"]`);
const searching = () => byId(PLACES.search)?.matches(':not(:placeholder-shown)') === true;
/** The shelf with the keychains. Whoever searches sees what they want, and has no use for it. */
export const gifts = () => (searching() ? null : find(`#${PLACES.shelves} [data-tab="${FIRST_SHELF}"]`));
export const firstPart = () => find(PARTS);
export const settings = () => find(`#${PLACES.settings} .wl-params`);

/** From a question, the Library, a panel or another mode to the design and its settings. */
export const wayBack = () =>
  [
    byId(PLACES.keepEditing),
    byId(PLACES.closeLibrary),
    byId(PLACES.closePanel),
    find(`#${PLACES.objectMode}[aria-selected=false]`),
  ].find(present) ?? null;

/** About where the open model is: the Workshop shows it in the middle of its view. */
export function modelBox(): Box | undefined {
  const view = find(`#${PLACES.window}.editing canvas`);
  if (!visible(view)) return undefined;
  const { left, top, width, height } = view.getBoundingClientRect();
  return { left: left + 0.1 * width, top: top + 0.3 * height, width: 0.8 * width, height: 0.45 * height };
}

/** The Workshop's last line has the buttons that one needs next. */
export function footTop(): number {
  const foot = find(`#${PLACES.window} .ws-foot`);
  return visible(foot) ? foot.getBoundingClientRect().top : innerHeight;
}

export function look(): Seen {
  const workshop = byId(PLACES.window);
  const slicer = byId(PLACES.openSlicer);
  const slicers = shown(PLACES.slicers);
  return {
    workshop: workshop !== null && !workshop.hidden,
    editing: workshop?.classList.contains('editing') === true,
    // Behind the question which slicer to use, the Workshop only waits for its answer.
    busy: byId(PLACES.busy)?.hidden === false && !slicers,
    library: shown(PLACES.library),
    keychain: present(keychain()),
    parts: document.querySelectorAll(PARTS).length,
    empty: find(`#${PLACES.window} .empty-plate`) !== null,
    settings: present(settings()),
    textField: present(find(TEXT_IN)),
    slicers,
    noSlicer: shown(PLACES.noSlicer),
    slicerButton: present(slicer) ? slicer.textContent.trim() : '',
    back: wayBack()?.textContent.trim() ?? '',
  };
}

/** Can be clicked where it is: nothing lies over it but the tip. */
function reachable(element: HTMLElement | null, tip: HTMLElement): element is HTMLElement {
  if (!visible(element)) return false;
  const { left, top, width, height } = element.getBoundingClientRect();
  const hit = document.elementFromPoint(left + width / 2, top + height / 2);
  return hit !== null && (element.contains(hit) || tip.contains(hit));
}

export function libraryButton(tip: HTMLElement): HTMLElement | null {
  return (
    [PLACES.openLibrary, PLACES.libraryOnTop, PLACES.libraryOnRail]
      .map(byId)
      .find((one) => reachable(one, tip)) ?? null
  );
}

export function workshopButton(tip: HTMLElement): HTMLElement | null {
  const button = byId(PLACES.openWindow);
  return reachable(button, tip) ? button : null;
}

/** The shelf with the keychain; what the owner searches for stays, unless nothing was found or they want the keychain. */
export function turnToGifts(wanted = false): void {
  if (wanted || !byId(PLACES.designs)) byId(PLACES.clearSearch)?.click();
  if (shown(PLACES.library) && !visible(keychain())) gifts()?.click();
}
