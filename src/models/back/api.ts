export { importFolder } from './imports.js';
export { fetchModel, modelUrlOk, type ModelDownload } from './fetch_model.js';
export { titleOf } from './models.js';
export { scheduleClean as cleanPhotosLater } from './photo_cleanup.js';
