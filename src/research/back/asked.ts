import { Buyers } from '../../bizmgr/core/buyer_names.js';
import { myShop } from '../../money/back/api.js';
import { withoutCodes } from '../../personalize/core/buyer_code.js';
import { cutTo, privateText } from '../core/clean.js';
import { ResearchError } from '../core/failure.js';
import { withoutPeople, type Learned, type Typed } from '../core/people.js';
import { MOST_ASKED } from '../core/question.js';
import { READY_LOOKS } from '../core/wants.js';
import type { Lexicon } from '../core/words.js';
import { readLexicon, readWeights } from './lexicon.js';
import { changeTyped } from './own_words.js';

declare const checked: unique symbol;
/**
 * A text that may be sent to a research service. Only asked() creates one. A call of postJSON() with any other text
 * that an owner typed doesn't compile.
 */
export type Asked = string & { readonly [checked]: true };

export interface Question {
  question: string;
  /** Describes the business, such as "web shop: belts (in Leeds)". */
  context?: string;
  /** The longest question that is sent, in characters. */
  most?: number;
}

let lists: { lexicon: Lexicon; learned: Learned } | undefined;
/** Loads the word lists for the first lookup. */
const loadLists = () => (lists ??= { lexicon: readLexicon(), learned: readWeights() });

const SAYS = /\p{L}{2}/u;

/**
 * Returns what kind of text the owner typed into one of Pelmora's own questions. Most are search words, but a text
 * below a ready-made task may also be a place, notes or a letter.
 */
function kindOf(typed: string, question: string): Typed {
  // The owner wrote the whole question, or changed the words of a ready-made task.
  if (typed === question || typed.startsWith('". ')) return 'text';
  const task = question.split(`${typed}". `)[1];
  if (!task) return 'search';
  const [, place] = /^Research [^.:]*\bthe (address|area|neighborhood)\b/.exec(task) ?? [];
  if (place) return place === 'address' ? place : 'area';
  return READY_LOOKS.test(task) && !/\bthe job\b/.test(task) ? 'search' : 'notes';
}

/**
 * Returns the text that a research service gets for a question. Removes names, addresses and contact details of
 * people. Every question has to go through here.
 */
export function asked({ question, context = '', most = MOST_ASKED }: Question): Asked {
  const buyers = new Buyers(
    myShop()
      .orders.list()
      .map(({ buyer }) => buyer),
  );
  const { lexicon, learned } = loadLists();
  const clean = (text: string, kind: Typed) => {
    const isSearch = kind !== 'text' && kind !== 'notes';
    const withoutBuyers = buyers.without(privateText(withoutCodes(text)), '[name]', isSearch);
    const cleaned = withoutPeople(withoutBuyers, lexicon, learned, kind);
    // A search for "vase for [name]" finds less than one for "vase".
    return isSearch
      ? cleaned.replace(/ ?(?:\b(?:by|for|from|of) )?\[(?:name|address)\](?:['’]s)?/g, '').trim()
      : cleaned;
  };
  const about = cutTo(clean(context, 'search'), 80);
  const cleanQuestion = changeTyped(question, (typed) => {
    const kind = kindOf(typed, question);
    // Leaves out the quotation mark, because a name after one looks like the name of a thing.
    const mark = kind !== 'search' && typed.startsWith('"') ? '"' : '';
    const cleaned = mark + clean(typed.slice(mark.length), kind);
    if (SAYS.test(typed) && !SAYS.test(cleaned.replace(/\[\w+\]/g, '')))
      throw new ResearchError(
        'empty',
        'Without names, nothing was left to look up. Try other words, or English.',
      );
    return cleaned;
  });
  return ((about && `For a ${about}: `) + cutTo(cleanQuestion, most)) as Asked;
}
