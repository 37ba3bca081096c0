export { phones, type PhoneBridge } from './offer.js';

/** Loaded only when it is started: a broken file of the link mustn't take along My shop, which has news for phones. */
export const phoneLink = () => import('./phone.js');
