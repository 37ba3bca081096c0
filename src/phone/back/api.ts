export { offerPhones, phones, type Message, type PhoneBridge } from './offer.js';
export { registerPhones } from './phone.js';
