const GRAMS: Partial<Record<string, number>> = { kg: 1000, oz: 28.35, lb: 453.6, lbs: 453.6 };

/**
 * What somebody typed as a number or a price: "1,250.5", "4,50", "$9". Null when it is none. In a field for grams, "1 kg"
 * is 1000. Of "pcs" there are only whole ones: "1.000" is 1000, too.
 */
export function readAmount(text: string, unit = ''): number | null {
  const typed = text.replace(/[\s\u00a0'’]|^[^\d.,-]+|[^\d.,]+$/g, '');
  if (!/^-?[\d.,]*\d[\d.,]*$/.test(typed)) return null;
  const sign = decimalSign(typed, unit === 'pcs' ? '.,' : ',');
  const [whole, part = ''] = sign ? typed.split(sign) : [typed];
  const amount = Number(`${whole.replace(/[.,]/g, '')}.${part}`);
  const own = unit === 'g' ? (GRAMS[/[a-z]+(?=\W*$)/i.exec(text)?.[0].toLowerCase() ?? ''] ?? 1) : 1;
  return Number.isFinite(amount) ? amount * own : null;
}

/** The last sign, unless it only sets thousands apart: "1,250" and "1.250.000". */
function decimalSign(typed: string, thousands: string): string {
  const last = typed[Math.max(typed.lastIndexOf('.'), typed.lastIndexOf(','))] ?? '';
  if (!last || typed.split(last).length > 2) return '';
  return thousands.includes(last) && /^-?[1-9]\d{0,2}[.,]\d{3}$/.test(typed) ? '' : last;
}
