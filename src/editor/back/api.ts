export { editorLeft, sessionOf } from './open_sessions.js';
export type { EditSession } from './session.js';
export {
  outDir,
  MadeFiles,
  modelNow,
  onModel,
  partIdOf,
  partIds,
  plainName,
  titleOf,
  type ModelNow,
} from './extras.js';
export { fileSlug } from './handoff_files.js';
export { anyUnsaved } from './unsaved.js';
export { detectSlicers, slicersOf } from './slicers.js';
