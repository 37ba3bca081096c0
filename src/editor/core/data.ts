/** The folder in the data folder that keeps what isn't saved of open models. */
export const UNSAVED_MODELS = 'unsaved models';
