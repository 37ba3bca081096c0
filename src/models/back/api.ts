export { coloredBeside } from './colored_beside.js';
export { importFolder } from './imports.js';
export { fetchModel, modelUrlOk } from './fetch_model.js';
export { titleOf } from './models.js';
export { scheduleClean as cleanPhotosLater } from './photo_cleanup.js';
