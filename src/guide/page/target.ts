import { PLACES } from '../../workshop/core/places.js';
import {
  byId,
  firstPart,
  giftsTab,
  keychain,
  libraryButton,
  present,
  settings,
  wayBack,
  workshopButton,
  type Seen,
} from './see.js';
import type { GuideRun } from './steps.js';

const first = (...elements: (HTMLElement | null)[]) => elements.find(present) ?? null;

/** Returns the element that the ring marks, or null if there is nothing to click. */
export function target({ step }: GuideRun, seen: Seen, tip: HTMLElement): HTMLElement | null {
  const away = !seen.workshop && !seen.slicers;
  switch (step) {
    case 'library':
      return seen.library ? null : libraryButton(tip);
    case 'design':
      if (seen.busy) return seen.workshop ? null : workshopButton(tip);
      return seen.library ? first(keychain(), giftsTab()) : libraryButton(tip);
    case 'change':
      if (away) return workshopButton(tip);
      return seen.busy ? null : first(settings(), firstPart(), wayBack());
    case 'print':
      if (away) return workshopButton(tip);
      if (seen.busy) return null;
      if (seen.slicers) return first(byId(PLACES.useSlicer));
      return first(byId(PLACES.slicerGroup), wayBack());
    case 'saved':
      return first(byId(PLACES.showFile));
    case 'printer':
    case 'done':
      return null;
  }
}
