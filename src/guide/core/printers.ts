/** The free slicer that its maker gives with a printer; none for printers that any slicer serves. */
export function slicerFor(printer: string): string | undefined {
  if (printer.startsWith('bambu')) return 'Bambu Studio';
  return printer === 'mk4' || printer === 'mini' ? 'PrusaSlicer' : undefined;
}

/** A round number that the Library certainly has. */
export const DESIGNS = 650;
