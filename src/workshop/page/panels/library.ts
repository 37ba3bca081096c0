import { PLACES } from '../../core/places.js';
import { go, searching } from '../library/browse.js';
import { forgetWaiting } from '../library/place.js';
import { libraryScreen } from '../library/screen.js';
import type { Panel } from '../panel.js';
import { LIBRARY, redrawNow, workshop } from '../state.js';

/** Ready-made designs, parts for a figure, and shapes to start with. */
export const library: Panel = {
  id: LIBRARY,
  label: 'Library',
  title: 'Ready-made designs and parts',
  icon: 'library',
  group: 'in',
  full: libraryScreen,
  opened: () => {
    if (!workshop.editing) void plm.parts.warmUp().catch(() => {});
    redrawNow();
    document.getElementById(PLACES.search)?.focus({ preventScroll: true });
  },
  closed: forgetWaiting,
  escape: () => {
    if (searching()) {
      go({ query: '', within: '' });
      document.getElementById(PLACES.search)?.focus({ preventScroll: true });
    } else return false;
    return true;
  },
};
