import {
  byId,
  firstPart,
  gifts,
  keychain,
  libraryButton,
  settings,
  visible,
  workshopButton,
  type Seen,
} from './see.js';
import type { GuideRun } from './steps.js';

const seenOr = (...elements: (HTMLElement | null)[]) => elements.find(visible) ?? null;

/** What the ring points at; nothing while there is nothing to click. */
export function target({ step }: GuideRun, seen: Seen, tip: HTMLElement): HTMLElement | null {
  const away = !seen.workshop && !seen.slicers;
  switch (step) {
    case 'library':
      return seen.library ? null : libraryButton(tip);
    case 'design':
      if (seen.busy) return seen.workshop ? null : workshopButton(tip);
      if (seen.editing && !seen.workshop) return workshopButton(tip);
      return seen.library ? seenOr(keychain(), gifts()) : libraryButton(tip);
    case 'change':
      if (away) return workshopButton(tip);
      return seen.busy ? null : seenOr(settings(), firstPart());
    case 'print':
      if (away) return workshopButton(tip);
      if (seen.busy) return null;
      if (seen.slicers) return seenOr(byId('wspOpen'));
      return seen.slicerButton ? byId('wsSlicerGrp') : null;
    case 'saved':
      return seenOr(byId('wspShow'));
    case 'printer':
    case 'done':
      return null;
  }
}
