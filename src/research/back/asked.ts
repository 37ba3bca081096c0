import { readFileSync } from 'node:fs';
import englishWords from 'word-list';
import { Buyers } from '../../bizmgr/core/buyer_names.js';
import { shop } from '../../money/back/api.js';
import { withoutCodes } from '../../personalize/core/buyer_code.js';
import { cutTo, privateText } from '../core/clean.js';
import { ResearchError } from '../core/failure.js';
import { withoutPeople, type Lexicon } from '../core/people.js';

declare const checked: unique symbol;
/** A text that may go to a research service. Only `asked` makes one, and `postJSON` takes no other text of an owner's. */
export type Asked = string & { readonly [checked]: true };

export interface Question {
  question: string;
  /** The kind of business that asks. */
  context?: string;
  /** The longest question sent. */
  most?: number;
  /** It is about products, whose names are written like those of people. */
  products?: boolean;
}

/** Looks a word up in a sorted list. A set of them all would hold everything up for a moment, and stay in memory. */
function inLines(list: string): (word: string) => boolean {
  const lines = `${list.trim()}\n`;
  return (word) => {
    let from = 0;
    let to = lines.length;
    while (from < to) {
      const start = lines.lastIndexOf('\n', ((from + to) >> 1) - 1) + 1;
      const end = lines.indexOf('\n', start);
      const line = lines.slice(start, end);
      if (line === word) return true;
      if (line < word) from = end + 1;
      else to = start;
    }
    return false;
  };
}

let lexicon: Lexicon | undefined;
/** Read when something is first looked up. */
const read = (): Lexicon =>
  (lexicon ??= {
    isWord: inLines(readFileSync(englishWords, 'latin1')),
    names: new Set(
      readFileSync(new URL('./names.txt', import.meta.url), 'utf8')
        .replace(/^#.*$/gm, '')
        .split(/\s+/),
    ),
  });

/** Everything that a research service is asked passes here, and leaves behind who it is about, where they live and how they are reached. */
export function asked({ question, context = '', most = 300, products }: Question): Asked {
  const buyers = new Buyers(
    shop()
      .orders.list()
      .map(({ buyer }) => buyer),
  );
  const clean = (text: string, ofProducts?: boolean) => {
    const left = withoutPeople(buyers.without(privateText(withoutCodes(text)), '[name]'), read(), ofProducts);
    // A search for "vase for [name]" finds less than one for "vase".
    return ofProducts
      ? left.replace(/ ?(?:\b(?:by|for|from|of) )?\[(?:name|address)\](?:['’]s)?/g, '').trim()
      : left;
  };
  const about = cutTo(clean(context, true), 80);
  const what = cutTo(clean(question, products), most);
  if (!/\p{L}{2}/u.test(what.replace(/\[\w+\]/g, '')))
    throw new ResearchError(
      'empty',
      'Without names, nothing was left to look up. Try other words, or English.',
    );
  return (about ? `For a ${about}: ${what}` : what) as Asked;
}
