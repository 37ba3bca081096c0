/** US dollars. */
export const CREDIT_USD = 0.02;
/** What a model is taken to cost when Meshy doesn't say. */
export const EST_CREDITS = 30;
export const MESHY_USD = EST_CREDITS * CREDIT_USD;
export const MESHY_PRICE = `$${MESHY_USD.toFixed(2)}`;
