/** The ids of what the first-print guide points at or follows. Who draws one of them takes its id from here, too. */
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

/** Where the Library begins, and has what the guide suggests. */
export const FIRST_SHELF = 'p:gifts';
