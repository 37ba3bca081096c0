import { money } from '../../base/core/money.js';

/** What one lookup usually costs, in US dollars. */
export const LOOKUP_USD: number = 0.01;

/** The price for sentences: "about 1¢", and in words "about a cent". */
export const LOOKUP_PRICE = `about ${money(LOOKUP_USD)}`;
export const ABOUT_A_CENT = LOOKUP_PRICE.replace(/ 1¢$/, ' a cent');
