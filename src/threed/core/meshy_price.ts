/** US dollars. */
export const CREDIT_USD = 0.02;
/** The price of a model that is assumed if Meshy doesn't report it. */
export const EST_CREDITS = 30;
export const MESHY_USD = EST_CREDITS * CREDIT_USD;
export const MESHY_PRICE = `$${MESHY_USD.toFixed(2)}`;
