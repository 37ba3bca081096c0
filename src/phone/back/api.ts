export { phones, type PhoneBridge } from './offer.js';

/**
 * Imported only when the phone link starts. My shop uses this file to send messages to phones, and must work even if
 * the phone link can't be loaded.
 */
export const phoneLink = () => import('./phone.js');
