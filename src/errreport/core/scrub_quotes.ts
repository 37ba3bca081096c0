const PLACEHOLDER = /^<[a-z]{1,10}>$/;
const IDENTIFIER = /^[A-Za-z_$][\w$]{0,40}$/;
/** Texts before a quoted name that comes from our code, not from the owner's work. */
const NAME_FOLLOWS =
  /(?:\((?:reading|setting) |has no attribute |(?:No module named|name|module|keyword argument|argument|attribute) )$/;
const NAME_BEFORE = /^(?: object| has no attribute| is not defined| is not a function)/;

const SINGLE = /(?<![\p{L}\p{N}])'((?:[^'\n]|'(?=\p{L})){1,2000})'(?![\p{L}\p{N}])/gu;
/** German quotes come first, because their closing mark is the opening mark in English. */
const PAIRS = ['„“', '„”', '‚‘', '""', '``', '“”', '‘’', '«»', '»«'].map(([open, close]) => ({
  open: open!,
  close: close!,
  // Text between two quotations isn't quoted itself.
  pattern: new RegExp(`(?<!<text>)${open}([^${open}${close}\\n]+)${close}`, 'g'),
}));
/** A quotation without its end, because the text was cut off. */
const OPEN_ENDED = /(["'`“‘«„‚»])[^"'`”’»“‘«\n]{300,}$/gm;

/** Removes quoted text, because the owner may have written it. Names from our own code are kept. */
export function scrubQuotes(text: string): string {
  const left = text.replace(SINGLE, (all: string, inside: string, at: number, whole: string) => {
    const before = whole.slice(Math.max(0, at - 40), at);
    const after = whole.slice(at + all.length, at + all.length + 24);
    const isOurs =
      PLACEHOLDER.test(inside) ||
      (IDENTIFIER.test(inside) && (NAME_FOLLOWS.test(before) || NAME_BEFORE.test(after))) ||
      (/^[^\p{L}\p{N}\s]$/u.test(inside) && before.endsWith('Unexpected token '));
    return isOurs ? all : "'<text>'";
  });
  return PAIRS.reduce(
    (rest, { open, close, pattern }) =>
      rest.replace(pattern, (all: string, inside: string) =>
        PLACEHOLDER.test(inside) ? all : `${open}<text>${close}`,
      ),
    left,
  ).replace(OPEN_ENDED, '$1<text>');
}
