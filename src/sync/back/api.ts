export { createSync, type Sync } from './sync.js';
export type { AskAnswer } from './exchange_data.js';
export { elsewhere, whyMissing } from './elsewhere.js';
export { hereIn } from './here.js';
export { reopened } from './reopened.js';
export { heldIn, replaceOffice } from './replacing.js';
