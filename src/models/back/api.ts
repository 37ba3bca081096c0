export { coloredBeside } from './colored_beside.js';
export { changedPieces, newerPlate, newerVersion, notePieces } from './found.js';
export { checkStlFile } from './import3d.js';
export { importFolder } from './importing.js';
export { fetchModel, modelUrlOk } from './fetch_model.js';
export { copyName, modelFolder, shownTitle, titleOf } from './title.js';
export { scheduleClean as cleanPhotosLater } from './photo_cleanup.js';
export {
  addFiles,
  modelNames,
  piecesBeside,
  writeModel,
  writeShape,
  type Ask,
  type ModelNames,
  type Solids,
  type WrittenModel,
} from './model_files.js';
