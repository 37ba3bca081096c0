/** What may stand behind a number, by the field's own unit. */
const LENGTHS = { mm: 1, cm: 10, m: 1000, in: 25.4, inch: 25.4, inches: 25.4, '"': 25.4, '″': 25.4 };
const WEIGHTS = { g: 1, kg: 1000, oz: 28.35, lb: 453.6, lbs: 453.6 };

/** "16 1/4": what stands before the fraction, and its two numbers. */
const FRACTION = /^\s*(-?)(?:(\d+)[\s-]+)?(\d+)\s*[/⁄]\s*(\d+)(?![\d.,/])/;

/** Not those between two numbers: cells of a spreadsheet are no thousands of each other. */
const SPACES = /(?<!\d)\s|\s(?!\d)|(?<=^\D*\d{1,3}(?:\s\d{3})*)[^\S\t](?=\d{3}(?!\d))/g;

/** "kr. 150", "Rs. 500": this point begins no decimals. */
const ABBREVIATED = /^[^\d-]*[\p{L}/]\./u;

/** Japanese and Chinese keyboards type "１２０ｍｍ": the usual signs, each as wide as one of their own. */
export const plainDigits = (text: string): string =>
  text.replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));

/**
 * What somebody typed as a number, a price or a length: "1,250.5", "4,50", "$9". Null when it is none. In a field for
 * grams, "1 kg" is 1000; in one for millimeters, "16 1/4 in" is 412.75; in one for hours, "1:30" is 1.5, and in one for minutes 90.
 * `isCoarse`: nobody means thousandths, as of a price or of whole pieces, so that "1.000" is 1000, too.
 */
export function readAmount(typed: string, unit = '', isCoarse = unit === 'pcs'): number | null {
  const text = plainDigits(typed);
  if (unit === 'h' || unit === 'min') return time(text, unit);
  const units: Partial<Record<string, number>> = unit in LENGTHS ? LENGTHS : unit in WEIGHTS ? WEIGHTS : {};
  const word = /(?:[a-z]+|["″])(?=[^a-z"″]*$)/i.exec(text)?.[0].toLowerCase() ?? '';
  // Feet that were taken for millimeters would be a wrong piece.
  const own = units[word] ?? (units === LENGTHS && word ? NaN : units[unit]) ?? 1;
  const factor = own / (units[unit] ?? 1);
  const amount =
    ((units === LENGTHS || !unit) && fraction(text)) ||
    plain(text, factor === 1000 ? '' : isCoarse ? '.,' : ',');
  return amount !== null && Number.isFinite(amount * factor) ? amount * factor : null;
}

/** Whether 12.5 is written "12,5". Spreadsheets there take "12.5" for a word or a date, and part cells at semicolons. */
export const hasDecimalComma = (locale: string): boolean => (0.5).toLocaleString(locale).includes(',');

/** Magnets by the thousand, or a part that is counted in kilos: "1.000" is 1000, and "1.125" isn't. */
export const readPieces = (text: string): number | null => readAmount(text, '', /[.,]000\s*$/.test(text));

/** "1.5", "1:30", "1h 30" or "90 min". A number without a word is in the field's unit, and after another one in the next smaller. */
function time(typed: string, own: 'h' | 'min'): number | null {
  const text = typed.replace(FRACTION, (half) => String(fraction(half)));
  const clock = /\d+(?::\d+)+/.exec(text)?.[0];
  const sizes = own === 'h' ? [24, 1, 1 / 60, 1 / 3600] : [1440, 60, 1, 1 / 60];
  let sum: number | null = null;
  let unit = clock || own === 'h' ? 0 : 1;
  for (const [, digits, word] of (clock ?? text).toLowerCase().matchAll(/([\d.,]*\d[\d.,]*)\s*([a-z]*)/g)) {
    unit = word ? 'dhms'.indexOf(word[0]!) : unit + 1;
    const size = sizes[unit];
    if (!size) return null;
    sum = (sum ?? 0) + (plain(digits!, '') ?? 0) * size;
  }
  return sum;
}

function fraction(text: string): number {
  // "16¼" is written with one sign.
  const [, minus, whole = 0, above, below] =
    FRACTION.exec(text.replace(/[¼-¾⅐-⅞]/g, (sign) => ` ${sign.normalize('NFKC')}`)) ?? [];
  return below ? (minus ? -1 : 1) * (Number(whole) + Number(above) / Number(below)) : 0;
}

/** `thousands`: the signs that may set thousands apart where they could also begin the decimals. */
function plain(text: string, thousands: string): number | null {
  // A point too many, as in "12..50" or at the end of a copied sentence, sets no thousands apart.
  const typed = text
    .replace(ABBREVIATED, '')
    .replace(SPACES, '')
    .replace(/['’](?=\d{3}(?!\d))|^[^\d.,-]+|[.,](?=[.,])|\D+$/g, '');
  if (!/^-?[\d.,]*\d[\d.,]*$/.test(typed)) return null;
  // Nobody has a spool of 1,250 kg: those are grams.
  const sign = decimalSign(typed, thousands);
  const [whole, part = ''] = sign ? typed.split(sign) : [typed];
  return Number(`${whole!.replace(/[.,]/g, '')}.${part}`);
}

/** The last sign, unless it only sets thousands apart: "1,250" and "1.250.000". */
function decimalSign(typed: string, thousands: string): string {
  const last = typed[Math.max(typed.lastIndexOf('.'), typed.lastIndexOf(','))] ?? '';
  if (!last || typed.split(last).length > 2) return '';
  return thousands.includes(last) && /^-?[1-9]\d{0,2}[.,]\d{3}$/.test(typed) ? '' : last;
}
