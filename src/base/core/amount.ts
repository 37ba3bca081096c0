/** What may stand behind a number, by the field's own unit. */
const UNITS: Partial<Record<string, Partial<Record<string, number>>>> = {
  g: { kg: 1000, oz: 28.35, lb: 453.6, lbs: 453.6 },
  mm: { mm: 1, cm: 10, m: 1000, in: 25.4, inch: 25.4, inches: 25.4, '"': 25.4, '″': 25.4 },
};

/**
 * What somebody typed as a number, a price or a length: "1,250.5", "4,50", "$9". Null when it is none. In a field for
 * grams, "1 kg" is 1000; in one for millimeters, "1/2 in" is 12.7. `isCoarse`: nobody means thousandths, as of a price or of
 * whole pieces, so that "1.000" is 1000, too.
 */
export function readAmount(text: string, unit = '', isCoarse = unit === 'pcs'): number | null {
  const [, above = text, below = '1'] = (unit === 'mm' && /^\s*(\d+)\s*\/\s*(\d+)/.exec(text)) || [];
  const typed = above.replace(/[\s\u00a0'’]|^[^\d.,-]+|[^\d.,]+$/g, '');
  if (!/^-?[\d.,]*\d[\d.,]*$/.test(typed)) return null;
  const word = /(?:[a-z]+|["″])(?=[^a-z"″]*$)/i.exec(text)?.[0].toLowerCase() ?? '';
  // Feet that were taken for millimeters would be a wrong piece.
  const own = UNITS[unit]?.[word] ?? (unit === 'mm' && word ? NaN : 1);
  // Nobody has a spool of 1,250 kg: those are grams.
  const sign = decimalSign(typed, own === 1000 ? '' : isCoarse ? '.,' : ',');
  const [whole, part = ''] = sign ? typed.split(sign) : [typed];
  const amount = Number(`${whole.replace(/[.,]/g, '')}.${part}`) / Number(below);
  return Number.isFinite(amount * own) ? amount * own : null;
}

/** The last sign, unless it only sets thousands apart: "1,250" and "1.250.000". */
function decimalSign(typed: string, thousands: string): string {
  const last = typed[Math.max(typed.lastIndexOf('.'), typed.lastIndexOf(','))] ?? '';
  if (!last || typed.split(last).length > 2) return '';
  return thousands.includes(last) && /^-?[1-9]\d{0,2}[.,]\d{3}$/.test(typed) ? '' : last;
}
