import { BEGINS_WITH_MAKE } from './known.js';

type Span = readonly [from: number, to: number];

/** "a used Honda CR-V", "the 2019 Ford Transit", "eine Vespa Primavera": several capitals after an article or a year. */
const CAPITALS =
  /(?<![\p{L}\d])(?:([Aa]n?|[Tt]he|[Ee]ine?[nmr]?|[Uu]n[ae]?|[Uu]ma)(?: (?:new|used|old|vintage|refurbished|second-?hand|neue[nr]?|gebrauchte[nr]?))?(?: ((?:19|20)\d\d))?|((?:19|20)\d\d|(?<=\b(?:do|are) )\d+)) (\p{Lu}[\p{L}\d'’-]*(?: (?:\p{Lu}[\p{L}\d'’-]*|\d+\p{L}*))+)/gu;
/** "What does a", "the price of a", "cheaper than a" */
const ASKED_OF =
  /(?:^|\s)(?:does|do|can|will|would|should|(?:much|what|long|big|heavy) is|costs?|buys?|sells?|rents?|than|fits?|(?:prices?|rates?|value|wait) (?:of|for)|cuesta|vale|co[uû]te|kostet) $|(?:^|[.?!]\s+)is $/i;

/** Where products and places stand that are written like people. */
export function thingsIn(text: string, mayBeName: (word: string) => boolean): Span[] {
  return [...text.matchAll(CAPITALS)].flatMap(
    ({ 0: all, 1: article = '', 2: year, 3: pieces, 4: name = '', index }) => {
      const to = index + all.length;
      const before = text.slice(0, index);
      const isOne = year !== undefined || pieces !== undefined || /^[aeu]/i.test(article);
      const isThing =
        BEGINS_WITH_MAKE.test(name) ||
        (isOne && ASKED_OF.test(before)) ||
        !name.toLowerCase().split(' ').some(mayBeName);
      return isThing ? [[to - name.length, to]] : [];
    },
  );
}
