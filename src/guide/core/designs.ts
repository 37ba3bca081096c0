/** A round number. The Library has at least this many designs. */
export const DESIGNS = 650;
