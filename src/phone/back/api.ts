export { phones, type PhoneBridge } from './offer.js';
export { registerPhones } from './phone.js';
