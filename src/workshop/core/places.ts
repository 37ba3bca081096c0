/**
 * Ids of the elements that the first-print guide points at or watches. The code that draws them takes the ids from here
 * too.
 */
export const PLACES = {
  window: 'workshop',
  openWindow: 'wsBtn',
  busy: 'wsBusy',
  edit: 'wsEdit',
  helper: 'wsHelperBtn',

  openLibrary: 'libTopBtn',
  libraryOnTop: 'wsTopLib',
  libraryOnRail: 'wsLibBtn',
  library: 'wsLib',
  closeLibrary: 'wlClose',
  search: 'wlQ',
  clearSearch: 'wlClear',
  shelves: 'wlTabs',
  designs: 'wlGrid',

  parts: 'wsParts',
  settings: 'wsProps',
  objectMode: 'wsObjectMode',
  closePanel: 'wsClosePanel',
  keepEditing: 'wsKeep',

  openSlicer: 'wsSlicerBtn',
  slicerGroup: 'wsSlicerGrp',
  slicers: 'wsSlicerPick',
  noSlicer: 'wspNone',
  useSlicer: 'wspOpen',
  showFile: 'wspShow',
  closeSlicers: 'wspCancel',
} as const;
export type Place = (typeof PLACES)[keyof typeof PLACES];

/** The shelf that the Library opens with. It has the designs that the guide suggests. */
export const FIRST_SHELF = 'p:gifts';
