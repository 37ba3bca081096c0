import { NAMES_THAT_ARE_WORDS } from '../../bizmgr/core/buyer_names.js';
import { GONE, withoutAddresses } from './addresses.js';
import {
  ADDRESSED,
  AFTER_ADDRESS,
  AFTER_NAME,
  AFTER_SENT_TO,
  AND,
  ANY_ONE,
  ARTICLE,
  ASKS_WHICH,
  BEFORE_COSTS,
  BETWEEN_NAMES,
  COMPARED,
  COSTS,
  DOES,
  DOES_FROM_THERE,
  FIRM,
  FIRMS,
  FOR,
  IN_STATE,
  IS,
  JOINED,
  KIN,
  LANDSCAPE,
  MAKE_AFTER,
  MRS,
  OWNS,
  PLACE_AFTER,
  PRICED,
  PUBLIC,
  SENTENCE,
  SENT_TO,
  TITLE,
  WORKED_ON,
} from './clues.js';
import { KNOWN, NAMES_BY_CAPITAL, SURNAMES, TRADE } from './known.js';
import { thingsIn } from './things.js';

/** Both know words in small letters. */
export interface Lexicon {
  /** Of English. */
  isWord: (word: string) => boolean;
  names: ReadonlySet<string>;
}

/**
 * How a text is read. `english`: a word that the dictionary lacks is taken for a name. `capitals`: of other languages no
 * dictionary is at hand, but a capital inside a sentence stands for a name. `titles`: German and products' names have
 * capitals anywhere, so only known names go, and what stands for somebody.
 */
type Reading = 'english' | 'capitals' | 'titles';

interface Word {
  text: string;
  from: number;
  to: number;
  /** It has a capital. */
  big: boolean;
  begins: boolean;
  /** It belongs to a place that isn't known by name. */
  place: boolean;
  /** A place, a make or a number: it stays, whatever stands beside it. */
  sure: boolean;
  gone: boolean;
  /** "Joy Summers": it begins a whole name. */
  isWhole: boolean;
  /** "Mrs. Lee", "client Lee" */
  titled: boolean;
  /** Somebody is surely called so. */
  listed: boolean;
}

/** The text with "[name]" for everybody in it, and "[address]" for where they live. */
export function withoutPeople(given: string, lexicon: Lexicon, ofProducts = false): string {
  // Typed with Caps Lock on.
  const text = withoutAddresses(/\p{Ll}/u.test(given) ? given : given.toLowerCase(), ofProducts);
  const reading = ofProducts ? 'titles' : readingOf(text, lexicon);
  const words = judged(text, lexicon, reading, ofProducts);
  for (let i = words.length - 1; i > 0; i--) firstName(words[i - 1]!, words[i]!, text);
  for (let i = 2; i < words.length; i++)
    if (AND.test(words[i - 1]!.text)) both(words[i - 2]!, words[i]!, reading);
  for (let i = 1; i < words.length; i++) lastName(words[i - 1]!, words[i]!, text, reading);
  const names = new Set(words.filter(({ gone, big }) => gone && big).map((word) => word.text));
  let left = text;
  for (const { text: word, from, to, sure, gone } of words)
    if (gone || (!sure && names.has(word)))
      left = left.slice(0, from) + GONE.name.repeat(to - from) + left.slice(to);
  return left.replace(/\0+(?:[ .,&'’-]*\0+)*/g, '[name]').replace(/\x01+(?:[ ,]*\x01+)*/g, '[address]');
}

const ENGLISH = /\b(?:the|is|what|how|for|does|do|of|and|to|are|which|can|my|our|it|in|with|on|i|we)\b/gi;
const GERMAN =
  /(?<!\p{L})(?:der|die|das|und|ist|eine?[rmns]?|für|mit|was|wie|welche[rs]?|kostet|von|im|den|dem|nicht|auf|bei|in|zu|sind|gibt|wird|heraus|möchte|wissen|oder|nach|zum|zur|aus|wo|wer|wann|viel|viele|teuer|es|ich|man|darf|kann|muss|soll|ohne|als|beim?|am)(?!\p{L})/giu;
const OTHERS =
  /(?<!\p{L})(?:el|la|los|las|del?|para|por|con|una?|en|cu[aá]nto|qu[eé]|es|le|les|des|du|pour|est|quels?|quelles?|combien|sur|dans|à|um|uma|em|do|da|quanto|custa|costa|di|per|il|su|si|een|het|voor|wat|kost|ile|w|na|och|för|på)(?!\p{L})/giu;

function readingOf(text: string, { isWord }: Lexicon): Reading {
  const small = text.match(/(?<!\p{L})\p{Ll}{2,}/gu) ?? [];
  const known = small.filter((word) => isWord(word) || TRADE.has(word)).length;
  const [english, german, others] = [ENGLISH, GERMAN, OTHERS].map(
    (some) => text.match(some)?.length ?? 0,
  ) as [number, number, number];
  if (english >= Math.max(german, others) && (small.length < 4 || known * 2 > small.length)) return 'english';
  return german > 0 && german >= others ? 'titles' : 'capitals';
}

/** Nothing tells a name there. */
const OTHER_ALPHABET = /(?!\p{Script=Latin}|\p{Script=Common})\p{L}/u;

/** "buttercream", "minisplit": new words are made of old ones. So are last names, but those have capitals. */
const isMadeOf = (word: string, isWord: Lexicon['isWord']): boolean =>
  Array.from({ length: Math.max(0, word.length - 7) }, (_, i) => i + 4).some(
    (end) => isWord(word.slice(end)) && isWord(word.slice(0, end)),
  );

/** Tells of each word by itself whether it is somebody's name. */
function judged(text: string, { isWord, names }: Lexicon, reading: Reading, ofProducts: boolean): Word[] {
  const known = [...text.matchAll(KNOWN)].map(({ 0: name, index }) => [index, index + name.length] as const);
  const mayBeName = (word: string) =>
    names.has(word) ||
    NAMES_THAT_ARE_WORDS.has(word) ||
    NAMES_BY_CAPITAL.has(word) ||
    SURNAMES.has(word) ||
    TITLE.test(`${word} `);
  const things = thingsIn(text, mayBeName);
  const isThing = (from: number, to: number) => things.some(([start, end]) => start <= from && to <= end);
  const isKnown = (from: number, to: number) => known.some(([start, end]) => start <= from && to <= end);
  const isPlain = (word: string) =>
    word.length < 2 ||
    TRADE.has(word) ||
    (!names.has(word) && !OTHER_ALPHABET.test(word) && (reading !== 'english' || isWord(word)));
  const aboutFirms = FIRMS.test(text);

  /** "Joy Summers", "Ford Miller", "near Martina Stein", not "near Cherry Hill": two capitals that only somebody has. */
  const isWholeName = (from: number, to: number, small: string, isStranger: boolean): boolean => {
    const last = /^ (\p{Lu}[\p{L}\p{M}]+)/u.exec(text.slice(to))?.[1];
    const end = to + 1 + (last?.length ?? 0);
    const before = text.slice(0, from);
    if (last === undefined || isThing(from, end)) return false;
    if (/(?:^| )in $/i.test(before) || (/ (?:near|around) $/i.test(before) && LANDSCAPE.test(last)))
      return false;
    if (PUBLIC.test(text.slice(to)) || (aboutFirms && FIRM.test(text.slice(to)))) return false;
    const next = last.toLowerCase();
    if (isKnown(from, to))
      return (
        (mayBeName(next) || OWNS.test(text.slice(end))) &&
        known.some(([start, stop]) => start === from && stop === to)
      );
    return isStranger || mayBeName(next) || (!ofProducts && (names.has(small) || IS.test(text.slice(end))));
  };

  const words: Word[] = [];
  for (const { 0: found, index: from } of text.matchAll(/[\p{L}\p{M}\d]+(?:[-’'][\p{L}\p{M}\d]+)*/gu)) {
    const word = found.replace(/(?:(?<!ca|wo)n['’]t|['’](?:t|s|re|ve|ll|d|m)?)$/i, '');
    const to = from + word.length;
    const before = text.slice(0, from);
    const after = text.slice(to);
    const small = word.toLowerCase();
    const big = /(?:^|-)\p{Lu}/u.test(word);
    const begins = SENTENCE.test(before);
    // "the Smiths", "the Frost family"
    const isFamily = / the $/i.test(before) && names.has(small.replace(/s$/, ''));
    const isName =
      !TRADE.has(small) &&
      (isFamily ||
        names.has(small) ||
        (big && NAMES_BY_CAPITAL.has(small)) ||
        (NAMES_THAT_ARE_WORDS.has(small) && (big || !ANY_ONE.test(before))));
    const plain = small
      .split(/[-’']/)
      .every((part) => isPlain(part) || (!big && !names.has(part) && isMadeOf(part, isWord)));
    // "Anfrage von Xaver Ohnesorg"
    const isStranger = reading === 'titles' && !ofProducts && FOR.test(before) && !isWord(small);
    // "for joy summers", "iris winter missed"
    const next = /^ (\p{Ll}+)/u.exec(after)?.[1] ?? '';
    const isMeant =
      [FOR, ADDRESSED, TITLE].some((one) => one.test(before)) ||
      [IS, OWNS].some((one) => one.test(after.slice(1 + next.length)));
    const isWhole = big
      ? (isName || isStranger) && isWholeName(from, to, small, isStranger)
      : isName && SURNAMES.has(next) && isMeant;
    // "San Antonio and their prices", "Dr. Martens"
    const isPart = known.some(([start, end]) => start < from && to <= end);
    const acts =
      DOES.test(after) ||
      (isName && DOES_FROM_THERE.test(after)) ||
      (!isPart && KIN.test(after)) ||
      ADDRESSED.test(before) ||
      (begins && isName && IS.test(after));
    const isWorkedFor =
      (!plain || SURNAMES.has(small)) && big && / the $/i.test(before) && WORKED_ON.test(after);
    const titled =
      !isPart && TITLE.test(before) && !/^\d/.test(word) && (big || isName || SURNAMES.has(small) || !plain);
    const isAfterMrs =
      !ofProducts &&
      !isPart &&
      MRS.test(before) &&
      !/^\d/.test(word) &&
      !AFTER_NAME.test(word) &&
      !BETWEEN_NAMES.test(word) &&
      !DOES.test(` ${text.slice(from)}`);
    const last = words.at(-1);
    const isNext = last !== undefined && text.slice(last.to, from) === ' ';
    // "Men's Haircut", "the Buyer's Agent paid"
    const isAnybody = big && (word === 'I' || (isWord(small) && !isName && !SURNAMES.has(small)));
    const isSentTo = isName && SENT_TO.test(before) && AFTER_SENT_TO.test(after);
    const person = isWorkedFor || (!isAnybody && (acts || isSentTo || OWNS.test(after)));

    const place =
      !isKnown(from, to) &&
      ((PLACE_AFTER.test(before) && !/^\d/.test(word) && (big || !isName) && !OWNS.test(after)) ||
        (big &&
          !person &&
          (AFTER_ADDRESS.test(before) ? !isName || IN_STATE.test(after) : !isName && IN_STATE.test(after))) ||
        PUBLIC.test(after) ||
        // "in Fort Collins"
        (isNext && last.place && last.big && big && !person));
    const isMake = () => {
      if (big && aboutFirms && FIRM.test(after)) return true;
      // "Compare Stanley and Yeti"
      const beside = /^ (?:and|or|&|vs\.?|versus) /.exec(after)?.[0].length ?? 0;
      if (big && /^ v(?:ersu)?s\b/.test(after)) return true;
      if (big && beside && ASKS_WHICH.test(text))
        if (known.some(([start]) => start === to + beside) || / is $/i.test(` ${before}`)) return true;
      if (big && !person && !names.has(small) && COMPARED.test(before)) return true;
      if (isName || person) return false;
      // "a Rheem tankless heater", "Ender 3"
      if (isNext && last.sure && last.big && !isKnown(last.from, last.to)) return true;
      if (MAKE_AFTER.test(before) && !/^ \p{Lu}\p{Ll}/u.test(after)) return true;
      const isAsked = BEFORE_COSTS.test(before) && COSTS.test(after);
      return big && (JOINED.test(word) || isAsked);
    };
    // "La Poste", "el Corte Inglés": nobody has an article there.
    const isFirm = big && (ARTICLE.test(`${word} `) || (!names.has(small) && ARTICLE.test(before)));
    // "Welcher Kleber", "ein Koch"
    const isOneOfMany = /(?:^|\s)(?:welche[rnms]?|k?eine?[rnms]?) $/i.test(before);
    // "el IVA"
    const isAcronym =
      /^\p{Lu}{2,5}s?$/u.test(word) &&
      (!isName || /(?:^|\s)(?:the|an?|el|la|le|der|die|das) $/i.test(before));
    // "April wants", "Summer asked"
    const sure =
      !titled &&
      !isAfterMrs &&
      !isWhole &&
      !(acts && isName) &&
      (isKnown(from, to) ||
        isThing(from, to) ||
        /\d/.test(word) ||
        isAcronym ||
        isFirm ||
        isOneOfMany ||
        place ||
        isMake());

    const isService = PRICED.test(before) && !SURNAMES.has(small);
    const isCalledSo = {
      english:
        isName ||
        person ||
        (FOR.test(before) && !isService) ||
        (SURNAMES.has(small) && !/^ \p{Lu}/u.test(after)),
      titles: person || (isName && FOR.test(before)),
      capitals: true,
    }[reading];
    // "grant wood's porch"
    const isLastName =
      isNext && !big && NAMES_THAT_ARE_WORDS.has(last.text) && !ANY_ONE.test(text.slice(0, last.from));
    const gone =
      !sure &&
      (titled ||
        isAfterMrs ||
        isWhole ||
        !plain ||
        (big && !begins && isCalledSo) ||
        isFamily ||
        (person && (isName || isLastName)) ||
        (acts && isName));
    words.push({
      text: word,
      from,
      to,
      big,
      begins,
      place,
      sure,
      gone,
      isWhole,
      titled,
      listed: names.has(small),
    });
  }
  return words;
}

const beside = (one: Word, next: Word, text: string) => /^[ .&-]{1,3}$/.test(text.slice(one.to, next.from));

/** "Hope Walker", "grace kim": what stands before a name and may be one. */
function firstName(word: Word, next: Word, text: string): void {
  const isAName = NAMES_THAT_ARE_WORDS.has(word.text.toLowerCase());
  // "April Jones"
  if (!next.gone || word.gone || (word.sure && !isAName) || !beside(word, next, text)) return;
  word.gone = (word.big && !word.begins) || isAName;
}

/** "with Autumn and Reed Castillo", "Marlow and Finch" */
function both(one: Word, other: Word, reading: Reading): void {
  if (!one.gone && !other.gone) return;
  for (const word of [one, other]) {
    const small = word.text.toLowerCase();
    const isName = NAMES_THAT_ARE_WORDS.has(small) || SURNAMES.has(small);
    word.gone ||= word.big && !word.begins && (isName || (!word.sure && reading !== 'titles'));
  }
}

/** "svea holm", "Beatrix van den Berg" */
function lastName(before: Word, word: Word, text: string, reading: Reading): void {
  // "Emily London", "emma french"
  const isLast = before.isWhole || (before.listed && SURNAMES.has(word.text.toLowerCase()));
  if (!before.gone || word.gone || (word.sure && !isLast) || !beside(before, word, text)) return;
  // "Ask Dale Pruitt. What do homes sell for?"
  word.gone =
    (word.big && !word.begins) ||
    BETWEEN_NAMES.test(word.text) ||
    (reading === 'english' &&
      (before.listed || before.titled || before.isWhole) &&
      !before.big &&
      !AFTER_NAME.test(word.text));
}
