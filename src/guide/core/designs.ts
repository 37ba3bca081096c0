/** A round number that the Library certainly has. */
export const DESIGNS = 650;
