import { money } from '../../base/core/money.js';

/** What one lookup usually costs, in US dollars. */
export const LOOKUP_USD: number = 0.01;

/** The same as sentences say it, in figures and in words. */
export const LOOKUP_PRICE = `about ${money(LOOKUP_USD)}`;
export const ABOUT_A_CENT = LOOKUP_PRICE.replace(/ 1¢$/, ' a cent');
