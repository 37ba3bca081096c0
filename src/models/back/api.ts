export { importFolder } from './imports.js';
export { fetchModel, modelUrlOk, type ModelDownload } from './fetch_model.js';
export { titleOf } from './models.js';
