/** US dollars. */
export const TRIPO_CREDIT_USD = 0.01;
/** The price of a sculpted part that is assumed if Tripo doesn't report it. */
export const USUAL_CREDITS = 20;
/** How much of the budget must be left to order a part, in US dollars. */
export const TRIPO_USD = 40 * TRIPO_CREDIT_USD;
export const TRIPO_PRICE = `$${(USUAL_CREDITS * TRIPO_CREDIT_USD).toFixed(2)}–$${TRIPO_USD.toFixed(2)}`;
