export const CHECK = 'Check the license on the page.';

interface Licence {
  /** The license, such as "CC BY-SA", or an empty string. */
  code: string;
  note: string;
  /** Whether prints may be sold. Missing if only the model's page can tell. */
  sell?: boolean;
}

/**
 * Returns what a model's page says about selling prints. When in doubt, the strictest reading counts. Owners read
 * "You may sell prints" only if the site itself names exactly one license, and that license allows it.
 */
export function licence(words: string, { fromAI = false } = {}): Licence {
  const text = words.slice(0, 2000);
  const codes = codesIn(text);
  if (fromAI || !codes.length) return { code: '', note: CHECK };
  if (codes.length > 1) return { code: 'Mixed licenses', note: CHECK };
  const [code] = codes;
  if (NEGATED.test(text)) return { code: '', note: CHECK };
  if (NON_COMMERCIAL.test(text) || code === PERSONAL)
    return {
      code: /NC|Personal/.test(code) ? code : '',
      note: `Not for selling prints. ${CHECK}`,
      sell: false,
    };
  if (NO_DERIVATIVES.test(text)) return { code, note: CHECK };
  if (code === 'CC0')
    return {
      code: 'CC0 (public domain)',
      note: 'Free to print for yourself. You may sell prints.',
      sell: true,
    };
  if (code === 'CC BY' || code === 'CC BY-SA')
    return {
      code,
      note: 'Free to print for yourself. You may sell prints (credit the designer).',
      sell: true,
    };
  return { code, note: CHECK };
}

const PERSONAL = 'Personal use';
const NON_COMMERCIAL =
  /\bnc\b|non[ -]?commercial|not for commercial|not for sale|not for selling|no commercial/i;
const NO_DERIVATIVES = /\bnd\b|noderiv|no[ -]deriv/i;
const NEGATED = /\bnot\b|no longer|all rights reserved|©|\(c\)|copyright|proprietary/i;

function codesIn(text: string): string[] {
  const codes = new Set<string>();
  if (/\b(?:cc[ -]?(?:0|zero)|public[ -]domain)\b/i.test(text)) codes.add('CC0');
  const short = /\b(?:creative commons|cc)[\s-]*by((?:[\s-]*(?:nc|sa|nd)){0,2})\b/gi;
  for (const [, parts] of text.matchAll(short))
    codes.add(codeOf(/nc/i.test(parts), /nd/i.test(parts), /sa/i.test(parts)));
  if (/creative commons[\s\-–:]*attribution/i.test(text))
    codes.add(
      codeOf(/non[ -]?commercial/i.test(text), /noderiv|no deriv/i.test(text), /share[ -]?alike/i.test(text)),
    );
  if (/standard digital file licen[sc]e|personal[ -]use|private use|for personal/i.test(text))
    codes.add(PERSONAL);
  return [...codes];
}

function codeOf(nonCommercial: boolean, noDerivatives: boolean, shareAlike: boolean): string {
  return `CC BY${nonCommercial ? '-NC' : ''}${noDerivatives ? '-ND' : ''}${shareAlike ? '-SA' : ''}`;
}
