/** A process that ends with this code wants to be started again by whoever started it. */
export const RESTART_CODE = 88;
