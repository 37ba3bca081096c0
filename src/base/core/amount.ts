/** Units that may follow a number: lengths in millimeters, weights in grams. */
const LENGTHS = { mm: 1, cm: 10, m: 1000, in: 25.4, inch: 25.4, inches: 25.4, '"': 25.4 };
const WEIGHTS = { g: 1, kg: 1000, oz: 28.35, lb: 453.6, lbs: 453.6 };

/** Matches "16 1/4": the sign, the whole number, and both numbers of the fraction. "100/150" are two sizes. */
const FRACTION = /^\s*(-?)(?:(\d+)[\s-]+)?(\d{1,2})\s*[/⁄]\s*(\d{1,2})(?![\d.,/])/;

/**
 * Spaces to ignore, including those between thousands ("1 250"). Any other space between two numbers stays, because
 * they may be two cells of a spreadsheet ("12 15").
 */
const SPACES = /(?<!\d)\s|\s(?!\d)|(?<=^\D*\d{1,3}(?:\s\d{3})*)[^\S\t](?=\d{3}(?!\d))/g;

/** Other ways to write the inch mark. Phones and Word turn 24" into 24”. */
const INCH_MARK = /[″“”]|['’]{2}/g;

/** In "kr. 150" and "Rs. 500", the point ends an abbreviation and doesn't begin decimals. */
const ABBREVIATED = /^[^\d-]*[\p{L}/]\./u;

/** Replaces full-width characters: Japanese and Chinese keyboards type "１２０ｍｍ". */
export const plainDigits = (text: string): string =>
  text.replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));

/**
 * Reads what somebody typed as a number, a price or a length: "1,250.5", "4,50", "$9". Null if it is none. In a field
 * for grams, "1 kg" is 1000; for millimeters, "16 1/4 in" is 412.75; for hours, "1:30" is 1.5, and for minutes 90.
 * `isCoarse` is for prices and whole pieces, which have no thousandths: "1.000" is 1000 there, too.
 */
export function readAmount(typed: string, unit = '', isCoarse = unit === 'pcs'): number | null {
  const text = plainDigits(typed).replace(INCH_MARK, '"');
  if (unit === 'h' || unit === 'min') return time(text, unit);
  const sizes: Partial<Record<string, number>> = unit in LENGTHS ? LENGTHS : unit in WEIGHTS ? WEIGHTS : {};
  const word = /(?:[a-z]+|"|['’′](?!\d))(?=[^a-z"]*$)/i.exec(text)?.[0].toLowerCase() ?? '';
  // An unknown unit, such as feet, gives no number. Taken for millimeters, it would make a wrong piece.
  const size = sizes[word] ?? (sizes === LENGTHS && word ? NaN : sizes[unit]) ?? 1;
  const factor = size / (sizes[unit] ?? 1);
  // "1,250 kg" is 1.25 kg, because nobody has a spool of more than a ton.
  const amount =
    ((sizes === LENGTHS || sizes === WEIGHTS || !unit) && fraction(text)) ||
    plainNumber(text, factor === 1000 ? '' : isCoarse ? '.,' : ',');
  return amount !== null && Number.isFinite(amount * factor) ? amount * factor : null;
}

/**
 * Whether the locale writes 12.5 as "12,5". Spreadsheets there read "12.5" as text or a date, and expect semicolons
 * between cells.
 */
export const hasDecimalComma = (locale: string): boolean => (0.5).toLocaleString(locale).includes(',');

/**
 * Replaces the comma of "3,482" by a point if the locale has a decimal comma, as on a German scale. Otherwise, it would
 * count as a separator of thousands.
 */
export const withDecimalPoint = (text: string, locale: string): string =>
  hasDecimalComma(locale) && /^[^.,]*,[^.,]*$/.test(text) ? text.replace(',', '.') : text;

/**
 * Reads the quantity of a part. "1.000" is a thousand magnets, but "1.125" may be kilos and stays 1.125. Where points
 * separate thousands, as in German, "1.500" is 1500. Fields show decimals with a point there, too, but never end them
 * with 0.
 */
export function readPieces(text: string, locale: string): number | null {
  const decimal = withDecimalPoint(text, locale);
  const hasPoints = (10_000).toLocaleString(locale).includes('.');
  const thousands = hasPoints ? /0\s*$/ : /[.,]000\s*$/;
  return readAmount(decimal, '', decimal === text && thousands.test(text));
}

/**
 * Reads a duration: "1.5", "1:30", "1h 30" or "90 min". A number without a unit is in the field's unit; after another
 * number, it is in the next smaller unit.
 */
function time(typed: string, fieldUnit: 'h' | 'min'): number | null {
  const text = typed.replace(FRACTION, (half) => String(fraction(half)));
  const clock = /\d+(?::\d+)+/.exec(text)?.[0];
  const sizes = fieldUnit === 'h' ? [24, 1, 1 / 60, 1 / 3600] : [1440, 60, 1, 1 / 60];
  let sum: number | null = null;
  let unit = clock || fieldUnit === 'h' ? 0 : 1;
  for (const [, digits, word] of (clock ?? text).toLowerCase().matchAll(/([\d.,]*\d[\d.,]*)\s*([a-z]*)/g)) {
    unit = word ? 'dhms'.indexOf(word[0]!) : unit + 1;
    const size = sizes[unit];
    if (!size) return null;
    sum = (sum ?? 0) + (plainNumber(digits!, '') ?? 0) * size;
  }
  return sum;
}

function fraction(text: string): number {
  // "16¼" has its fraction in a single character.
  const [, minus, whole = 0, above, below] =
    FRACTION.exec(text.replace(/[¼-¾⅐-⅞]/g, (sign) => ` ${sign.normalize('NFKC')}`)) ?? [];
  return below ? (minus ? -1 : 1) * (Number(whole) + Number(above) / Number(below)) : 0;
}

/** `thousands`: characters that separate thousands where they could also begin decimals, as in "1,250". */
function plainNumber(text: string, thousands: string): number | null {
  // An extra point, as in "12..50" or at the end of a copied sentence, doesn't separate thousands.
  const typed = text
    .replace(ABBREVIATED, '')
    .replace(SPACES, '')
    .replace(/['’](?=\d{3}(?!\d))|^[^\d.,-]+|[.,](?=[.,])|\D+$/g, '');
  if (!/^-?[\d.,]*\d[\d.,]*$/.test(typed)) return null;
  const sign = decimalSign(typed, thousands);
  const [whole, part = ''] = sign ? typed.split(sign) : [typed];
  return Number(`${whole!.replace(/[.,]/g, '')}.${part}`);
}

/**
 * Returns the character that begins the decimals, or '' if it only separates thousands, as in "1,250" and "1.250.000".
 */
function decimalSign(typed: string, thousands: string): string {
  const last = typed[Math.max(typed.lastIndexOf('.'), typed.lastIndexOf(','))] ?? '';
  if (!last || typed.split(last).length > 2) return '';
  return thousands.includes(last) && /^-?[1-9]\d{0,2}[.,]\d{3}$/.test(typed) ? '' : last;
}
