import { hexOf } from '../../personalize/core/named_colors.js';
import type { StandingCode } from '../../personalize/core/order_row.js';

const words = (all: string) => all.split(/\s+/);

/** Thanks, wishes, presents and the way to the buyer need these words, and a piece needs others. "qx" stands for a code. */
const TALK = new Set(
  words(`qx a about adorable adore advance am amazing an and anniversary any appreciate appreciated are arrive arrives arriving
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
  yet you your`),
);
const PEOPLE =
  '(?:grand)?(?:mom|ma|mother|dad|pa|father|son|daughter|kids)|mum|parents|sister|brother|wife|husband|boyfriend|girlfriend|friend|niece|nephew|aunt|uncle|cousin|teacher|boss|coworker|family|dog|cat';
const DAY =
  '(?:mon|tues|wednes|thurs|fri|satur|sun)day|(?:jan|feb|mar|apr|may|june?|july?|aug|sep|oct|nov|dec)[a-z]* \\d+(?:st|nd|rd|th)?|week|(?:christmas|xmas)(?: eve)?|tomorrow|\\d+(?:st|nd|rd|th|[/.]\\d+)';
const PLACE = '(?:(?:front|back|side|garage) )?(?:door|porch|garage|mailbox|doorman|neighbou?r|desk)';
/** Phrases whose single words could mean a piece: "no receipt" doesn't, and "no heart" does. */
const PHRASES = new RegExp(
  `\\b(?:(?:my|our|his|her) (?:best |little |big )?(?:(?:${PEOPLE})(?:['’]?s)?\\b ?)+|(?:by|before|until|on|for) (?:(?:next|this|the) )*(?:(?:${DAY})\\b ?)+|(?:leave|deliver)(?: it| them| this|(?: the)? package)? (?:at|on|with|by|in|to) (?:(?:the|my) )?${PLACE}|(?:(?:no|not|without|don['’]?t|include|put|any|a|the|gift) )+(?:price|receipt|invoice)s?(?: tag| inside)*|(?:love[sd]?(?! you\\b)|n/a|bubble wrap|don['’]?t bend|ring (?:the |my )?(?:door)?bell|(?:mail|send) (?:it|them|this)|danke dir|can(?:no|['’]?)t wait|as soon as|a surprise|(?:baby|bridal) shower|small (?:business(?:es)?|shops?)|(?:for|by|before) (?:his|her) (?:birthday|bday)|last year|first time|your help|no (?:rush|hurry)|(?:saw|found) (?:this|it|you) on|(?:will|may|hope) (?:be|have|i|it|love|she|he|the|they|this|to|you)|new year|many thanks|thanks (?:again|a lot)|take your time|(?:my )?code(?: is)?:? *qx))\\b`,
  'gi',
);
/** "A please", "I need an M": a letter to print; or a name that is a word of thanks, too. */
const INITIAL = /^\W*[a-zA-Z]\W*(?:please|pls)?\W*$|[a-z] [A-HJ-Z]\b(?!['’/])|\bTy\b/;
/** They choose a filament, and no other piece. */
const COLORS = new Set(
  words(`black white gray grey silver gold copper bronze red pink yellow beige brown tan green teal turquoise blue navy
  purple burgundy natural cream ivory clear transparent silk matte glossy metallic`),
);
/** These do beside a color, or where one was to be chosen: "Rose" and "Lavender" may be two flowers. */
const SHADES = new Set(
  words(`light dark pastel neon sky forest royal hot baby marble wood galaxy rainbow rose orange olive mint sage violet
  lilac lavender coral peach`),
);

const wordsOf = (text: string): string[] =>
  text
    .replace(/([aeiouy])\1{2,}/g, '$1')
    .toLowerCase()
    .replace(/['’]/g, '')
    .match(/\d+ ?[x×]\b|[x×] ?\d+|[\p{L}\p{N}][\p{L}\p{M}\p{N}]*|[-=]>|[→*]/gu) ?? [];

/** The text with "qx" for each of its codes, however they are spaced. */
const withoutCodes = (text: string, codes: readonly string[]): string =>
  codes.reduce((left, code) => {
    const bare = left.replaceAll(code, ' qx ');
    if (!/qx ?[\dil|]/i.test(bare)) return bare;
    return bare.replace(new RegExp(code.match(/[a-z\d]/gi)!.join('[^a-z\\d]*'), 'gi'), ' qx ');
  }, text);

const namesIn = (codes: readonly string[]): ReadonlySet<string> =>
  new Set(codes.flatMap((code) => wordsOf(code.split('-').slice(3, -1).join(' ').replaceAll('_', ' '))));

/** What a text says beyond its codes and small talk: it may mean another piece. */
export function saidIn(text: string, codes: readonly string[]): string {
  // A code may stand beside its name, and "2x" counts it.
  const inCodes = namesIn(codes);
  const isTalk = (part: string): boolean => {
    if (INITIAL.test(part)) return false;
    const all = wordsOf(part.replace(PHRASES, ''));
    const isCount = (word: string) => all.includes('qx') && /^(?:\d+ ?[x×]|[x×] ?\d+)$/.test(word);
    return all.every((word) => TALK.has(word) || inCodes.has(word) || isCount(word));
  };
  // Every other one is what parts them.
  const parts = withoutCodes(text, codes).split(/([.!?;·\n()]+|,(?!\d))/);
  return parts
    .map((part, i) => {
      if (i % 2 === 0) return isTalk(part) ? '' : part;
      // "12.05.2024" and "J.R. Lee" go onto the piece as they were written.
      const isInside = /^[.!?]+$/.test(part) && !isTalk(parts[i - 1]!) && !isTalk(parts[i + 1]!);
      return isInside ? part : '\n';
    })
    .join('')
    .replaceAll(' qx ', '…')
    .split('\n')
    .map((part) => part.trim())
    .filter(Boolean)
    .join(', ');
}

/** What the buyer chose for an item, which makes it another kind, its color aside; and what else was typed there. */
export function choiceIn(variations: string, codes: readonly string[]): { chosen: string; typed: string } {
  const text = withoutCodes(variations.replace(/not requested on this item\.?/i, ''), codes);
  const choices = choicesIn(text);
  const typed = text.slice(choices.length).replace(/^,?person[^:]*:/i, '');
  // "Thank you" beside a code is small talk; alone, it is to stand on the piece.
  const names = namesIn(codes);
  const left = wordsOf(typed).filter((word) => word !== 'and' && !names.has(word));
  const isBlank = left.length === 0 && !/\p{Extended_Pictographic}|\p{Regional_Indicator}/u.test(typed);
  const isNothing = isBlank || ['none', 'n a', 'nothing'].includes(left.join(' '));
  return {
    chosen: choices.split(',').map(otherThanColor).filter(Boolean).toSorted().join(', '),
    typed: /qx/.test(typed) ? saidIn(typed, codes) : isNothing ? '' : typed.trim(),
  };
}

/** The colors that the buyer chose for an item; none where none were to be chosen. */
export const colorsIn = (variations: string): string[] =>
  choicesIn(variations)
    .split(',')
    .filter((one) => /colou?r[^:]*:/i.test(one) || isColor(one) || isOfColors(one))
    .map(valueOf);

/** TikTok writes "10 cm"; at Etsy "Chain:45 cm" is no size of the piece, nor is "Pack size:4" or "Collar size:Small". */
const SIZE =
  /^(?!chain|collar|font|pack|set)[^:]*\bsizes?\b|^(?:grö(?:ß|ss)e|taille|tamaño|talla|taglia|dimensioni|misura|maat|formaat) ?:|^(?:width|height|length|diameter|dimensions)\b|^(?!(?:chain|collar|font)(?: size| length)?:).*\b(?:mini|small|medium|large|x+[sl])\b|^[sml]$|^[^:]*\d ?(?:[mc]m\b|in(?:ch|$)|["″”])/i;

/** Etsy has few colors to choose from: who wants an offer's navy takes blue there, unless the offer has a blue, too. */
const SHADE_OF = /primary colou?r\W+(?:beige ivory|blue navy|green (?:mint|teal)|red burgundy)$/i;

/** The design of an item's code, with what its buyer chose otherwise in the listing: "Large" there may be "48 mm" here. */
export function designFor(
  variations: string,
  { design, size = '', colors = [], palette = [] }: StandingCode,
  isKind = false,
): string {
  const choices = choicesIn(variations).split(',');
  const sized = choices.find((one) => SIZE.test(one.trim()));
  const colored = choices.find(isColorOfAll) ?? '';
  const color = valueOf(colored);
  const wordsIn = (text: string) => ` ${wordsOf(text).join(' ')} `;
  const isSized = sized !== undefined && wordsIn(valueOf(sized)) !== wordsIn(size);
  // "Navy blue" is navy, and "Matte grey" gray.
  const isAlike = (one: string) =>
    wordsIn(one).includes(wordsIn(color)) ||
    wordsIn(color).includes(wordsIn(one)) ||
    (hexOf(one) ?? one) === hexOf(color);
  const isChosen = (one: string) =>
    isAlike(one) || (SHADE_OF.test(`${colored} ${one}`) && !palette.some(isAlike));
  // The others are those of its letters.
  const [main] = colors;
  const isOther = color !== '' && main !== undefined && !isChosen(main);
  // Some listings ask for the color of the letters. Who has made such a kind once is asked about no further pair of colors.
  const other = isKind && colors.some(isChosen) ? 'in its letters' : `${main} instead of ${color}`;
  return [design, isSized && size, isOther && other].filter(Boolean).join(', ');
}

/** "Primary color:Red", not "Ring color:Gold", nor "Color:Custom". TikTok's "Gold" may be of anything. */
const isColorOfAll = (choice: string): boolean =>
  /^\W*(?:(?:primary|main|base) )?colou?r\W*:/i.test(choice) &&
  wordsOf(valueOf(choice)).some((word) => COLORS.has(word));

/** Etsy writes them first: "Size:Small,Primary color:Teal,Personalization:…"; TikTok has no options' names. */
const choicesIn = (text: string): string => /^.*?(?=(?:^|,)person+ali[sz][^:,]*:|qx|$)/is.exec(text)![0];
const valueOf = (choice: string): string => choice.replace(/^[^:]*:/, '').trim();
const isOfColors = (value: string): boolean =>
  value !== '' && wordsOf(value).every((word) => COLORS.has(word) || SHADES.has(word));

function isColor(choice: string): boolean {
  const value = valueOf(choice);
  const isAsked = choice.includes(':')
    ? /(?:colou?r|finish|filament)[^:]*:/i.test(choice)
    : wordsOf(value).some((word) => COLORS.has(word));
  return isAsked && isOfColors(value);
}

function otherThanColor(choice: string): string {
  const value = valueOf(choice);
  if (isColor(choice) || value === 'Default') return '';
  // "Fruit:Orange" is another piece, also where there is an orange filament.
  return isOfColors(value) ? choice.trim() : value;
}
