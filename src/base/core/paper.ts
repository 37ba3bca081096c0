export type Paper = 'A4' | 'Letter';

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
