import { unmarked } from './md.js';

/** "(check)", "(assumed)", "(price assumed, please confirm)", "(check the price)". Not "(check one)" or "(cash or check)". */
const WHAT = '(?:this|it|price|amount|total|date|cost|rate|quantity|size|measurements?|before sending)';
const MARK = new RegExp(
  `(?<![ \\t])[ \\t]*(?:\\[(?:check|confirm|verify)\\](?!\\()|([*_]{0,2})\\((?:${[
    `(?:please |to |double-)?(?:check|confirm|verify)(?: (?:the |this )?${WHAT}| with (?:the )?owner|[:,] [^()\\n]{1,60})?`,
    '(?:[aà] )?(?:verificar|comprobar|vérifier)|(?:bitte )?prüfen',
    `(?:my |an? )?(?:${WHAT} )?(?:assum(?:ed|ption)|guess(?:ed)?)(?:[:,;]? [^()\\n]{1,60})?`,
  ].join('|')})\\)\\1)`,
  'gi',
);
/** There the mark is all that stands for a value: the owner has yet to fill it in. */
const NO_VALUE = /(?:^|[:|=]|\b(?:at|by|for|from|in|is|of|on|or|to|until))[ \t*_]*$/i;
const PAYMENT = /\b(?:paid|payments?|pay|received|deposit)\b/i;

const FOOTNOTE = /^(?:\\?\*)+[ \t]*(?=[^\n*]*\b(?:assum|check|confirm|verify|guess))[^\n]*$/im;
/** Behind an amount such as "$850" or "$54/ft", also in bold type. One that ends slanted words is none. */
const STAR =
  /(?<=\d(?: ?(?:\/|per )? ?\p{L}{1,8})?|[%)])(?<!(?:(?:^|[\s(|])\*(?=[^\s*])|\*{3})[^*\n]*)\\?\*(?=[ \t]*(?:\||$)|[ \t:;,.)]|\*\*(?!\*))/gmu;

/**
 * Takes the marks for the owner out of a text that is sent on, and lists the lines that had them. A star is one when a
 * footnote says so, which may stand among the owner's notes already.
 */
export function withoutMarks(text: string, notes: string): { work: string; marked: string[] } {
  const marked: string[] = [];
  const footnote = FOOTNOTE.exec(text)?.[0];
  const starred = FOOTNOTE.test(footnote ?? notes) && text.replace(footnote ?? '', '').search(STAR) >= 0;
  let code = false;
  const lines = text.split('\n').flatMap((line) => {
    if (/^[ \t]*(?:```|~~~)/.test(line)) code = !code;
    if (code) return [line];
    if (starred && line === footnote) return [];
    const clean = line.replace(MARK, (mark: string, _stars, at: number) => {
      const before = line.slice(0, at);
      const isPaid = /^\W*check\W*$/i.test(mark) && PAYMENT.test(before);
      return isPaid || NO_VALUE.test(before) ? mark : '';
    });
    const whole = starred ? clean.replace(STAR, '') : clean;
    if (whole !== line) marked.push(told(line));
    return [whole];
  });
  if (starred && footnote) marked.push(told(footnote));
  return { work: lines.join('\n').trim(), marked };
}

/** "[1]", "[2, 3]", and as services with a search of their own write it: "[[1]](…)", "([site](…?utm_source=openai))". */
const SOURCE =
  /(?<=\S)[ \t]?(?:\[\d{1,2}(?:, ?\d{1,2})*\](?!\()|\[\[\d{1,2}\]\]\([^()\s]*\)|\((?:\[[^\]\n]+\]\([^()\s]+[?&]utm_source=openai\)(?:[,;] ?)?)+\))/g;
/** Where a fact comes from is the owner's to know: no customer's letter, post or listing has a "[1]". */
export const withoutSources = (text: string): string => text.replace(SOURCE, '');

/** A line of a list or table, for the owner's own list. */
function told(line: string): string {
  const words = unmarked(line).replace(/^(?:[-|*\\]+|\d+\.)\s*|\s*\|$/g, '');
  return words.replace(/\s*\|\s*/g, ' · ');
}
