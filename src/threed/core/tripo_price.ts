/** US dollars. */
export const TRIPO_CREDIT_USD = 0.01;
/** What a sculpted part is taken to cost when Tripo doesn't say. */
export const USUAL_CREDITS = 20;
/** What must be left of the budget for one. */
export const TRIPO_USD = 40 * TRIPO_CREDIT_USD;
export const TRIPO_PRICE = `$${(USUAL_CREDITS * TRIPO_CREDIT_USD).toFixed(2)}–$${TRIPO_USD.toFixed(2)}`;
