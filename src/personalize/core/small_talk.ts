import { unescText } from './text.js';

/**
 * Words in a buyer's message that say nothing about the piece, such as thanks, greetings and delivery wishes. "qx"
 * stands for a buyer code.
 */
const TALK = new Set(
  `qx a about adorable adore advance am amazing an and anniversary any appreciate appreciated are arrive arrives arriving
  asap at awesome babe bday beaucoup beautiful bedankt been best bien birthday bless blessed business buying by can
  cannot cant care careful carefully christmas collect collects come comes crazy customer cute cutest dank danke
  dankeschön day days dear deliver delivered delivery discount do doing doorbell earliest easter et evening ever
  everyone everything everywhere excited expedite fan fantastic fast favorite for forever forward fragile friends get
  gets getting gift gifts give go god going good gorgeous gracias grateful grazie great grüße halloween happy have having he
  hello here hey hi him holidays hoping how hun hurry i idea if im in is it its ive just kind kindly kindness leaving
  liebe look looking looks lovely luck making me merci merry mille morning moving much muchas my na need needed needs
  nice night none nope nothing obsessed of ok omg order ordered ordering our package packaging packed page party perfect
  perfectly please pls possible possibly present pretty quick quickly quite really receive receiving rush safe safely
  schön schöne securely see service she ship shipped shipping shop should shower so soon sooner stay staying stuff
  sturdy such super support supporting sure sweet talented thank thankful thanks thanksgiving thankyou that the their
  them there these they think this thoughtful thrilled thx tiktok time to today ty tysm u und until vacation very via
  vielen wanting was way we wedding week weekend were when wish wonderful woohoo work works would wrap wrapped xmas yay
  yet you your`.split(/\s+/),
);
const PEOPLE =
  '(?:grand)?(?:mom|ma|mother|dad|pa|father|son|daughter|kids)|mum|parents|sister|brother|wife|husband|boyfriend|girlfriend|friend|niece|nephew|aunt|uncle|cousin|teacher|boss|coworker|family|dog|cat';
const DAY =
  '(?:mon|tues|wednes|thurs|fri|satur|sun)day|(?:jan|feb|mar|apr|may|june?|july?|aug|sep|oct|nov|dec)[a-z]* \\d+(?:st|nd|rd|th)?|week|(?:christmas|xmas)(?: eve)?|tomorrow|\\d+(?:st|nd|rd|th|[/.]\\d+)';
const PLACE = '(?:(?:front|back|side|garage) )?(?:door|porch|garage|mailbox|doorman|neighbou?r|desk)';
/**
 * Small talk whose words may also describe a piece when they stand alone. "No receipt" is small talk, for example,
 * but "no heart" isn't, so "no" can't be in TALK.
 */
const PHRASES = new RegExp(
  `\\b(?:(?:my|our|his|her) (?:best |little |big )?(?:(?:${PEOPLE})(?:['’]?s)?\\b ?)+|(?:by|before|until|on|for) (?:(?:next|this|the) )*(?:(?:${DAY})\\b ?)+|(?:leave|deliver)(?: it| them| this|(?: the)? package)? (?:at|on|with|by|in|to) (?:(?:the|my) )?${PLACE}|(?:(?:no|not|without|don['’]?t|include|put|any|a|the|gift) )+(?:price|receipt|invoice)s?(?: tag| inside)*|(?:love[sd]?(?! you\\b)|n/a|bubble wrap|don['’]?t bend|ring (?:the |my )?(?:door)?bell|(?:mail|send) (?:it|them|this)|danke dir|can(?:no|['’]?)t wait|as soon as|a surprise|(?:baby|bridal) shower|small (?:business(?:es)?|shops?)|(?:for|by|before) (?:his|her) (?:birthday|bday)|last year|first time|your help|no (?:rush|hurry)|(?:saw|found) (?:this|it|you) on|(?:will|may|hope) (?:be|have|i|it|love|she|he|the|they|this|to|you)|new year|many thanks|thanks (?:again|a lot)|take your time|(?:my )?code(?: is)?:? *qx))\\b`,
  'gi',
);
/**
 * A single letter that the buyer wants printed, as in "A please" and "I need an M". Also "Ty", which is a name as
 * well as short for "thank you".
 */
const INITIAL = /(?:^|↵)\W*[a-zA-Z]\W*(?:please|pls)?\W*(?:$|↵)|[a-z] [A-HJ-Z]\b(?!['’/])|\bTy\b/;

export const wordsOf = (text: string): string[] =>
  text
    .replace(/([aeiouy])\1{2,}/g, '$1')
    .toLowerCase()
    .replace(/['’]/g, '')
    .match(/\d+ ?[x×]\b|[x×] ?\d+|[\p{L}\p{N}][\p{L}\p{M}\p{N}]*|[-=]>|[→*]/gu) ?? [];

/** Replaces each code in the text by "qx", also where its dashes have become spaces or line breaks. */
export const withoutCodes = (text: string, codes: readonly string[]): string =>
  codes.reduce((left, code) => {
    const bare = left.replaceAll(code, ' qx ');
    if (!/qx ?[\dil|]/i.test(bare)) return bare;
    return bare.replace(new RegExp(code.match(/[a-z\d]/gi)!.join('[^a-z\\d]*'), 'gi'), ' qx ');
  }, text);

export const namesIn = (codes: readonly string[]): ReadonlySet<string> => {
  const texts = codes.flatMap((code) => code.split('-').slice(3, -1));
  return new Set(texts.flatMap((text) => wordsOf(unescText(text) ?? text)));
};

/** Returns the parts of a buyer's message that may be about the piece: everything but its codes and small talk. */
export function saidIn(text: string, codes: readonly string[]): string {
  // In "Leo: QX1-TYE5-0-Leo-CE 2x", the name only repeats the code's text, and "2x" is a quantity.
  const inCodes = namesIn(codes);
  const isTalk = (part: string): boolean => {
    if (INITIAL.test(part)) return false;
    const all = wordsOf(part.replaceAll(' ↵ ', ' ').replace(PHRASES, ''));
    const isCount = (word: string) => all.includes('qx') && /^(?:\d+ ?[x×]|[x×] ?\d+)$/.test(word);
    return all.every((word) => TALK.has(word) || inCodes.has(word) || isCount(word));
  };
  // `parts` alternates between text (even indexes) and the punctuation that separates it.
  const parts = withoutCodes(text, codes).split(/([.!?;·\n()]+|,(?!\d))/);
  return parts
    .map((part, i) => {
      if (i % 2 === 0) return isTalk(part) ? '' : part;
      // Keeps the periods inside "12.05.2024" and "J.R. Lee", because they belong to the text on the piece.
      const isInside = /^[.!?]+$/.test(part) && !isTalk(parts[i - 1]!) && !isTalk(parts[i + 1]!);
      return isInside ? part : '\n';
    })
    .join('')
    .replaceAll(' qx ', '…')
    .split('\n')
    .map((part) => part.replace(/^[\s↵]+|[\s↵]+$/g, ''))
    .filter(Boolean)
    .join(', ');
}
