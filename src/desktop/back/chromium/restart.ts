/** Whoever started this process starts it again when it ends with this code. */
export const RESTART_CODE = 88;
