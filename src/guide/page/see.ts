import { FIRST_SHELF, PLACES, type Place } from '../../workshop/core/places.js';
import type { Box } from './place.js';

/** The Library design that the guide suggests. */
const DESIGN = 'name_keychain';

/**
 * What is on the screen now. The guide reads it from the page's elements, so that no other part of the page has to
 * report to the guide.
 */
export interface Seen {
  workshop: boolean;
  /** A model is open in the editor, even if the Workshop is hidden. */
  editing: boolean;
  busy: boolean;
  library: boolean;
  keychain: boolean;
  parts: number;
  /** The editor's build plate is empty. */
  empty: boolean;
  settings: boolean;
  textField: boolean;
  /** The box is open that asks which slicer to use, or says that there is none. */
  slicers: boolean;
  noSlicer: boolean;
  /** The text of the button that opens the slicer. Empty if the button isn't displayed. */
  slicerButton: string;
  /** The text of the button that leads back to the open design. Empty if there is no such button. */
  back: string;
}

export const TEXT_IN = '.wl-params :is(input[type=text], input:not([type]), textarea)';

export const byId = (id: Place): HTMLElement | null => document.getElementById(id);

/** Whether the element is displayed, even if the owner has to scroll to it. */
export function present(element: HTMLElement | null): element is HTMLElement {
  return element?.checkVisibility({ visibilityProperty: true }) === true && element.offsetHeight > 0;
}

/**
 * Returns the part of the element that is in view, or null if it was scrolled away. The guide must not point at
 * something that can't be seen.
 */
export function visiblePart(element: HTMLElement): Box | null {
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
  element !== null && visiblePart(element) !== null;

const shown = (id: Place) => visible(byId(id));
const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const PARTS = `#${PLACES.parts} button`;

export const keychain = () => find(`#${PLACES.designs} [data-id="${DESIGN}"]`);
const searching = () => byId(PLACES.search)?.matches(':not(:placeholder-shown)') === true;
/** The tab of the Library shelf with the keychains. Null while the owner searches, because they know what they want. */
export const giftsTab = () => (searching() ? null : find(`#${PLACES.shelves} [data-tab="${FIRST_SHELF}"]`));
export const firstPart = () => find(PARTS);
export const settings = () => find(`#${PLACES.settings} .wl-params`);

/** The button that leads back to the design and its settings: from a question, the Library, a panel or another mode. */
export const wayBack = () =>
  [
    byId(PLACES.keepEditing),
    byId(PLACES.closeLibrary),
    byId(PLACES.closePanel),
    find(`#${PLACES.objectMode}[aria-selected=false]`),
  ].find(present) ?? null;

/** Roughly where the open model is on the screen. The Workshop shows it in the middle of its view. */
export function modelBox(): Box | undefined {
  const view = find(`#${PLACES.window}.editing canvas`);
  if (!visible(view)) return undefined;
  const { left, top, width, height } = view.getBoundingClientRect();
  return { left: left + 0.1 * width, top: top + 0.3 * height, width: 0.8 * width, height: 0.45 * height };
}

/** The top of the Workshop's bottom bar. The tip must stay above it, because the owner needs its buttons next. */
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
    // While the owner is asked which slicer to use, the Workshop looks busy but only waits for the answer.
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

/** Whether the element can be clicked: nothing covers it except the tip. */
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
      .find((button) => reachable(button, tip)) ?? null
  );
}

export function workshopButton(tip: HTMLElement): HTMLElement | null {
  const button = byId(PLACES.openWindow);
  return reachable(button, tip) ? button : null;
}

/**
 * Opens the Library shelf with the keychain. The owner's search is kept, unless it found nothing or `wantsKeychain`
 * is true.
 */
export function openGiftsShelf(wantsKeychain = false): void {
  if (wantsKeychain || !byId(PLACES.designs)) byId(PLACES.clearSearch)?.click();
  if (shown(PLACES.library) && !visible(keychain())) giftsTab()?.click();
}
