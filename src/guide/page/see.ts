import { DESIGN } from './steps.js';

/** What is on the screen now; the guide follows the owner by looking, and asks no other part of the page. */
export interface Seen {
  workshop: boolean;
  /** A model is open in the editor, also while the Workshop is hidden. */
  editing: boolean;
  busy: boolean;
  busyWords: string;
  library: boolean;
  keychain: boolean;
  parts: number;
  settings: boolean;
  textField: boolean;
  /** The box that asks for the slicer, or says that there is none. */
  slicers: boolean;
  noSlicer: boolean;
  /** What the button that opens the slicer says; empty when it can't be seen. */
  slicerButton: string;
}

const GIFTS = 'p:gifts';
export const TEXT_IN = '.wl-params :is(input[type=text], input:not([type]), textarea)';

export const byId = (id: string): HTMLElement | null => document.getElementById(id);

export function visible(element: HTMLElement | null): element is HTMLElement {
  if (!element?.checkVisibility({ visibilityProperty: true })) return false;
  const { width, height, bottom, right, top, left } = element.getBoundingClientRect();
  return width > 0 && height > 0 && bottom > 0 && right > 0 && top < innerHeight && left < innerWidth;
}

const shown = (id: string) => visible(byId(id));
const find = (selector: string) => document.querySelector<HTMLElement>(selector);

export const keychain = () => find(`#wlGrid [data-id="${DESIGN}"]`);
export const gifts = () => find(`#wlTabs [data-tab="${GIFTS}"]`);
export const firstPart = () => find('#wsParts button');
export const settings = () => find('#wsProps .wl-params');

export function look(): Seen {
  const workshop = byId('workshop');
  const slicer = byId('wsSlicerBtn');
  return {
    workshop: workshop !== null && !workshop.hidden,
    editing: workshop?.classList.contains('editing') === true,
    busy: byId('wsBusy')?.hidden === false,
    busyWords: byId('wsBusyText')?.textContent ?? '',
    library: shown('wsLib'),
    keychain: visible(keychain()),
    parts: document.querySelectorAll('#wsParts button').length,
    settings: visible(settings()),
    textField: visible(find(TEXT_IN)),
    slicers: shown('wsSlicerPick'),
    noSlicer: shown('wspNone'),
    slicerButton: visible(slicer) ? slicer.textContent.trim() : '',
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
  return ['libTopBtn', 'wsTopLib', 'wsLibBtn'].map(byId).find((one) => reachable(one, tip)) ?? null;
}

export function workshopButton(tip: HTMLElement): HTMLElement | null {
  const button = byId('wsBtn');
  return reachable(button, tip) ? button : null;
}

/** The Gifts shelf, with the keychain in sight; what the owner searches for stays. */
export function turnToGifts(): void {
  if (!shown('wsLib') || byId('wlQ')?.matches(':not(:placeholder-shown)')) return;
  if (!visible(keychain())) gifts()?.click();
  setTimeout(() => keychain()?.scrollIntoView({ block: 'nearest' }), 120);
}
