/**
 * The page's scripts, in the order in which they run. Each may publish globals, which the scripts after it can read.
 * Modules that several scripts import are built once and shared.
 */
export const PAGE_SCRIPTS = [
  'office/page/data',
  // The office uses these features as soon as it is first drawn, so they have to run before office/page/app.
  'research/page/research',
  'guide/page/guide',
  'phone/page/phone',
  'bizmgr/page/bizmgr',
  'kwresearch/page/kwresearch',
  'office/page/app',
  'workshop/page/workshop',
  'photos3d/page/photos3d',
  'studio/page/studio',
  'cutlib/page/cutlib',
  'photo/page/photo_ui',
  'personalize/page/personalize',
  'watch/page/watch',
  'money/page/money',
  // These need elements that office/page/app has created.
  'sync/page/sync',
  'office/page/tools/tools_menu',
];
