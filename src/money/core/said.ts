import { hexOf } from '../../personalize/core/named_colors.js';
import type { StandingCode } from '../../personalize/core/order_row.js';
import { namesIn, saidIn, withoutCodes, wordsOf } from '../../personalize/core/small_talk.js';

const words = (all: string) => all.split(/\s+/);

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

/** To compare what is called alike: "Black & Gold" is "black and gold". */
export const wordsIn = (text: string): string =>
  ` ${wordsOf(text)
    .filter((word) => word !== 'and')
    .join(' ')} `;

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

/** The colors that the buyer chose for an item, that of all of it first; none where none were to be chosen. */
export const colorsIn = (variations: string): string[] =>
  choicesIn(variations)
    .split(',')
    .filter((one) => /(?:colou?r|farbe|couleur|kleur)[^:]*:/i.test(one) || isColor(one) || isOfColors(one))
    .toSorted((a, b) => Number(OF_ALL.test(b)) - Number(OF_ALL.test(a)))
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

const OF_ALL = /^\W*(?:(?:primary|main|base) )?(?:colou?r|farbe|couleur|kleur)\W*:/i;
/** "Primary color:Red", not "Ring color:Gold", nor "Color:Custom". TikTok's "Gold" may be of anything. */
const isColorOfAll = (choice: string): boolean =>
  OF_ALL.test(choice) && wordsOf(valueOf(choice)).some((word) => COLORS.has(word));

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
