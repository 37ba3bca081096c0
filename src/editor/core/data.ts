/** The folder for unsaved changes of open models. It lies in the data folder. */
export const UNSAVED_MODELS = 'unsaved models';
