/** Sizes in millimeters, upright, and the names that lists show. */
export const PAPERS = {
  A4: { name: 'A4', size: [210, 297] },
  Letter: { name: 'US Letter', size: [215.9, 279.4] },
} as const;
export type Paper = keyof typeof PAPERS;

export const isPaper = (value: unknown): value is Paper =>
  typeof value === 'string' && Object.hasOwn(PAPERS, value);

/** Countries that use Letter: the Americas from Canada to Chile, and the Philippines. All others use A4. */
const LETTER = /^(US|CA|MX|PR|PH|CL|CO|CR|DO|GT|NI|PA|SV|VE)$/;

/** The usual paper for a locale such as "en-US". */
export function usualPaper(locale: string): Paper {
  try {
    return LETTER.test(new Intl.Locale(locale).maximize().region ?? '') ? 'Letter' : 'A4';
  } catch {
    return 'A4';
  }
}
