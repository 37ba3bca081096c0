/**
 * The page's scripts, in the order the page runs them. Each is an entry of its own that may publish a page
 * global; what several of them import is built once as a shared module. A script later in the list may
 * read the globals of those before it.
 */
export const PAGE_SCRIPTS = [
  'office/page/data',
  // Features that the office knows from its first drawing on. Every new one stands here.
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
  // These reach into the page that the office has made.
  'sync/page/sync',
  'office/page/tools/tools_menu',
];
