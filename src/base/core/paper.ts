/** Millimetres, upright, and what it is called in a list. */
export const PAPERS = {
  A4: { name: 'A4', size: [210, 297] },
  Letter: { name: 'US Letter', size: [215.9, 279.4] },
} as const;
export type Paper = keyof typeof PAPERS;

export const isPaper = (value: unknown): value is Paper =>
  typeof value === 'string' && Object.hasOwn(PAPERS, value);

/** The Americas from Canada to Chile, and the Philippines; everybody else has A4 in the printer. */
const LETTER = /^(US|CA|MX|PR|PH|CL|CO|CR|DO|GT|NI|PA|SV|VE)$/;

/** What lies in the printer of somebody with this locale, such as "en-US". */
export function usualPaper(locale: string): Paper {
  try {
    return LETTER.test(new Intl.Locale(locale).maximize().region ?? '') ? 'Letter' : 'A4';
  } catch {
    return 'A4';
  }
}
