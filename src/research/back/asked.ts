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
/** A text that may go to a research service. Only `asked` makes one, and `postJSON` takes no other text of an owner's. */
export type Asked = string & { readonly [checked]: true };

export interface Question {
  question: string;
  /** The kind of business that asks. */
  context?: string;
  /** The longest question sent. */
  most?: number;
}

let known: { lexicon: Lexicon; learned: Learned } | undefined;
/** Read when something is first looked up. */
const read = () => (known ??= { lexicon: readLexicon(), learned: readWeights() });

const SAYS = /\p{L}{2}/u;

/** What stands among Pelmora's own words was typed to be searched, but for the notes and letters below ready-made tasks. */
function kindOf(typed: string, question: string): Typed {
  // A ready-made task that its owner changed is theirs.
  if (typed === question || typed.startsWith('". ')) return 'text';
  const task = question.split(`${typed}". `)[1];
  if (!task) return 'search';
  const [, place] = /^Research [^.:]*\bthe (address|area|neighborhood)\b/.exec(task) ?? [];
  if (place) return place === 'address' ? place : 'area';
  return READY_LOOKS.test(task) && !/\bthe job\b/.test(task) ? 'search' : 'notes';
}

/** Everything that a research service is asked passes here, and leaves behind who it is about, where they live and how they are reached. */
export function asked({ question, context = '', most = MOST_ASKED }: Question): Asked {
  const buyers = new Buyers(
    myShop()
      .orders.list()
      .map(({ buyer }) => buyer),
  );
  const { lexicon, learned } = read();
  const clean = (text: string, kind: Typed) => {
    const isSearch = kind !== 'text' && kind !== 'notes';
    const known = buyers.without(privateText(withoutCodes(text)), '[name]', isSearch);
    const left = withoutPeople(known, lexicon, learned, kind);
    // A search for "vase for [name]" finds less than one for "vase".
    return isSearch
      ? left.replace(/ ?(?:\b(?:by|for|from|of) )?\[(?:name|address)\](?:['’]s)?/g, '').trim()
      : left;
  };
  const about = cutTo(clean(context, 'search'), 80);
  const what = changeTyped(question, (typed) => {
    const kind = kindOf(typed, question);
    // Right behind a quotation mark somebody looks like a thing.
    const mark = kind !== 'search' && typed.startsWith('"') ? '"' : '';
    const left = mark + clean(typed.slice(mark.length), kind);
    if (SAYS.test(typed) && !SAYS.test(left.replace(/\[\w+\]/g, '')))
      throw new ResearchError(
        'empty',
        'Without names, nothing was left to look up. Try other words, or English.',
      );
    return left;
  });
  return ((about && `For a ${about}: `) + cutTo(what, most)) as Asked;
}
