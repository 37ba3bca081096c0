/** Where the Workshop's "Fit my printer" list has the same printer, so that both pickers agree. */
export const PREP_INDEX: Readonly<Record<string, number>> = Object.freeze({
  bambu_a1: 0,
  bambu_p1s: 0,
  bambu_x1c: 0,
  bambu_p1p: 0,
  bambu_a1m: 1,
  bambu_h2d: 2,
  bambu_h2dp: 2,
  mk4: 3,
  mini: 4,
  ender3: 5,
  k1: 5,
  bambu_p2s: 9,
  bambu_h2s: 10,
  bambu_h2c: 11,
  bambu_x2d: 12,
  bambu_a2l: 13,
});

/** The free slicer that its maker gives with a printer; none for printers that any slicer serves. */
export function slicerFor(printer: string): string | undefined {
  if (printer.startsWith('bambu')) return 'Bambu Studio';
  return printer === 'mk4' || printer === 'mini' ? 'PrusaSlicer' : undefined;
}

/** "Prusa MK4" for "Prusa MK4 / MK3S". */
export const shortName = (name: string): string => name.split(' (')[0].split(' / ')[0];

/** A round number that the Library certainly has. */
export const DESIGNS = 650;
