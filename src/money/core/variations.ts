import { hexOf } from '../../personalize/core/named_colors.js';
import type { StandingCode } from '../../personalize/core/order_row.js';
import { namesIn, saidIn, withoutCodes, wordsOf } from '../../personalize/core/small_talk.js';

/*
 * Reads an item's `variations`: the text in which a marketplace puts what the buyer chose and typed.
 * - Etsy: "Size:Small,Primary color:Teal,Personalization:Ava". The choices always come first.
 * - TikTok: "Teal, Small". The names of the options are missing.
 */

const words = (all: string) => all.split(/\s+/);

/** These words always mean a filament. Choosing one doesn't change the shape of a piece. */
const COLORS = new Set(
  words(`black white gray grey silver gold copper bronze red pink yellow beige brown tan green teal turquoise blue navy
  purple burgundy natural cream ivory clear transparent silk matte glossy metallic
  weiß schwarz grau silber rot gelb braun grün blau`),
);
/** The colors that `choicesForMatch` keeps. Add every new color here, too, or items would lose their products. */
const KEPT_IN_MATCH = new Set(words('weiß schwarz grau silber rot gelb braun grün blau rosa lila'));
/**
 * These words mean a filament only next to one of `COLORS`, or if the option asks for a color. Without that, "Rose"
 * and "Lavender" may be two flowers.
 */
const SHADES = new Set(
  words(`light dark pastel neon sky forest royal hot baby marble wood galaxy rainbow rose orange olive mint sage violet
  lilac lavender coral peach rosa lila`),
);

/**
 * Returns a text in a form that can be compared: "Black & Gold" and "black and gold" give the same. The spaces around
 * it let `includes` find whole words only.
 */
export const comparable = (text: string): string =>
  ` ${wordsOf(text)
    .filter((word) => word !== 'and')
    .join(' ')} `;

/**
 * Returns the choices that change what is made, such as "Set of 3", and the words that the buyer typed. Colors are
 * left out of `chosen`. Codes and small talk are left out of `typed`.
 */
export function parseVariations(
  variations: string,
  codes: readonly string[],
): { chosen: string; typed: string } {
  const text = withoutNotes(variations, codes);
  const choices = choicesIn(text);
  const typed = text.slice(choices.length).replace(/^,?person[^:]*:/i, '');
  const names = namesIn(codes);
  const typedWords = wordsOf(typed).filter((word) => word !== 'and' && !names.has(word));
  const isBlank = typedWords.length === 0 && !/\p{Extended_Pictographic}|\p{Regional_Indicator}/u.test(typed);
  const isNothing = isBlank || ['none', 'n a', 'nothing'].includes(typedWords.join(' '));
  return {
    chosen: choices.split(SEPARATOR).map(withoutColor).filter(Boolean).toSorted().join(', '),
    // "Thank you" next to a code is small talk. Without a code, it may be the text for the piece.
    typed: /qx/.test(typed) ? saidIn(typed, codes) : isNothing ? '' : typed.trim(),
  };
}

/**
 * Returns the buyer's choices as they are saved in a product's `match`: "10 cm, Grau", and "5 cm, 7" for "7,5 cm". Unlike
 * `chosen`, this text must never change, or items would lose the products that sellers have picked for them.
 */
export function choicesForMatch(variations: string, codes: readonly string[]): string {
  const remembered = (choice: string) => {
    const value = valueOf(choice);
    if (wordsOf(value).some((word) => KEPT_IN_MATCH.has(word))) return value;
    return /farbe[^:]*:/i.test(choice) && isOnlyColors(value) ? choice.trim() : withoutColor(choice);
  };
  const choices = choicesIn(withoutNotes(variations, codes)).split(',');
  return choices.map(remembered).filter(Boolean).toSorted().join(', ');
}

/** Returns the colors that the buyer chose for an item, the main color first. */
export function chosenColorsIn(variations: string): string[] {
  const placeOf = (choice: string) =>
    MAIN_COLOR.test(choice) ? 0 : LETTERS.test(choice) ? 2 : UNPRINTED.test(choice) ? 3 : 1;
  const choices = choicesIn(variations)
    .split(SEPARATOR)
    .filter(
      (choice) =>
        /(?:colou?r|farbe|couleur|kleur|kolor)[^:]*:/i.test(choice) ||
        isColor(choice) ||
        isOnlyColors(choice),
    )
    .toSorted((a, b) => placeOf(a) - placeOf(b));
  return choices.every((choice) => UNPRINTED.test(choice)) ? [] : choices.map(valueOf);
}

/** "Letter color:Gold" or "Secondary color:Gold" is for a sign's letters. But a cake topper may have nothing else. */
export const LETTERS =
  /\b(?:letter(?:ing)?|text|name|font|initial|secondary)s? colou?r[^:]*:|(?:schrift|text|buchstaben|namens?|sekundär)farbe[^:]*:/i;

/**
 * "Hardware color:Gold" is about the metal ring of a keychain, and not about its filament. "Ring color:Gold" may be
 * about a printed ring.
 */
const UNPRINTED =
  /\b(?:key ?ring|(?<!key )chain|cord|ribbon|tassel|clasp|hardware|led)s? ?(?:colou?r|farbe)[^:]*:/i;

/**
 * A choice of the piece's size. TikTok writes only "10 cm". Etsy's "Chain:45 cm", "Pack size:4" and "Collar
 * size:Small" are about something else.
 */
const SIZE =
  /^(?!chain|collar|font|pack|set)[^:]*\bsizes?\b|^(?:grö(?:ß|ss)e|taille|tamaño|talla|taglia|dimensioni|misura|maat|formaat) ?:|^(?:width|height|length|diameter|dimensions)\b|^(?!(?:chain|collar|font)(?: size| length)?:).*\b(?:mini|small|medium|large|x+[sl])\b|^[sml]$|^[^:]*\d ?(?:[mc]m\b|in(?:ch|$)|["″”])/i;

/**
 * An Etsy choice followed by a color of an offer that it may stand for. Etsy has few colors to choose from, so a
 * buyer who wants the offer's navy chooses "Blue" there.
 */
const ETSY_COLOR_FOR = /primary colou?r\W+(?:beige ivory|blue navy|green (?:mint|teal)|red burgundy)$/i;

/**
 * Returns the name of a code's design, and how the buyer's choices in the listing differ from the code: "Sign, 48 mm"
 * if they chose "Large" there, or "Sign, Red instead of Teal". The seller is asked about each such name once.
 *
 * `isForAllColors`: some listings ask for the color of the letters, and not of the piece. Then all pairs of colors
 * get the same name, so that the seller isn't asked about each pair.
 */
export function designFor(
  variations: string,
  { design, size = '', colors = [], palette = [] }: StandingCode,
  isForAllColors = false,
): string {
  const choices = choicesIn(variations).split(SEPARATOR);
  const sizeChoice = choices.find((choice) => SIZE.test(choice.trim()));
  const colorChoice = choices.find(isMainColor) ?? '';
  const color = valueOf(colorChoice);
  const isOtherSize = sizeChoice !== undefined && comparable(valueOf(sizeChoice)) !== comparable(size);
  // "Navy blue" is the same as navy, "Matte grey" the same as gray, and "Dunkelblau" may be chosen as "Blau".
  const isAlike = (name: string) =>
    comparable(name).includes(comparable(color).trimStart()) ||
    comparable(color).includes(comparable(name)) ||
    (hexOf(name) ?? name) === hexOf(color);
  const isChosen = (name: string) =>
    isAlike(name) || (ETSY_COLOR_FOR.test(`${colorChoice} ${name}`) && !palette.some(isAlike));
  // The other colors of a code are those of its letters.
  const [main] = colors;
  const isOtherColor = color !== '' && main !== undefined && !isChosen(main);
  const colorNote =
    isForAllColors && colors.some(isChosen) ? 'in its letters' : `${main} instead of ${color}`;
  return [design, isOtherSize && size, isOtherColor && colorNote].filter(Boolean).join(', ');
}

const MAIN_COLOR = /^\W*(?:(?:primary|main|base) )?(?:colou?r|farbe|couleur|kleur)\W*:/i;
/**
 * Whether a choice names the color of the whole piece. "Primary color:Red" does. "Ring color:Gold" and "Color:Custom"
 * don't, and neither does TikTok's "Gold", which may be about any part.
 */
const isMainColor = (choice: string): boolean =>
  MAIN_COLOR.test(choice) && wordsOf(valueOf(choice)).some((word) => COLORS.has(word));

const withoutNotes = (variations: string, codes: readonly string[]): string =>
  withoutCodes(variations.replace(/not requested on this item\.?/i, ''), codes);

/** Returns the part of the text before the buyer's own words and codes. */
const choicesIn = (text: string): string => /^.*?(?=(?:^|,)person+ali[sz][^:,]*:|qx|$)/is.exec(text)![0];
/**
 * Matches the comma between two choices, as in "Letters:4,2nd color:Red", but not the decimal comma in "Größe:7,5 cm".
 */
const SEPARATOR = /(?<!\d),|,(?!\d[^,:]*(?:,|$))/;
const valueOf = (choice: string): string => choice.replace(/^[^:]*:/, '').trim();
const isOnlyColors = (value: string): boolean =>
  value !== '' && wordsOf(value).every((word) => COLORS.has(word) || SHADES.has(word));

function isColor(choice: string): boolean {
  const value = valueOf(choice);
  const isColorOption = choice.includes(':')
    ? /(?:colou?r|farbe|finish|filament)[^:]*:/i.test(choice)
    : wordsOf(value).some((word) => COLORS.has(word));
  return isColorOption && isOnlyColors(value);
}

/** Returns what a choice says about the shape of the piece, or an empty string if it only names a color. */
function withoutColor(choice: string): string {
  const value = valueOf(choice);
  if (isColor(choice) || value === 'Default') return '';
  // "Fruit:Orange" keeps its option's name. "Orange" alone would be taken for the filament of that name.
  return isOnlyColors(value) ? choice.trim() : value;
}
