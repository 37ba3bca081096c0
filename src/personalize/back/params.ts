import { wontFit } from '../../base/core/lettering.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { checkText, type BuyerChoice } from '../core/buyer_code.js';
import type { SavedOffer } from '../core/offer.js';
import type { OfferSource, Setting } from '../core/source.js';
import { wordsOn } from '../core/words.js';
import { fixedValue, refuse } from './offers.js';

/** The settings that make the piece a buyer chose; throws a sentence for the seller. */
export function paramsFor(
  offer: SavedOffer,
  choice: BuyerChoice,
  sources: readonly OfferSource[],
): Record<string, FieldValue> {
  const design = offer.designs[choice.d] ?? refuse("That design isn't in the offer.");
  const source =
    sources.find(({ key }) => key === design.source) ??
    refuse(`"${design.name}" isn't available in this version of Pelmora.`);

  const params: Record<string, FieldValue> = {};
  function set(key: string, value: unknown): Setting {
    const field =
      source.fields.find((one) => one.key === key) ??
      refuse(`"${design.name}" changed in this version of Pelmora. Make a new offer for it.`);
    params[key] = fixedValue(field, value);
    return field;
  }
  const picked = <T>(values: readonly T[], place: number, what: string): T =>
    values[place] ?? refuse(`That ${what} isn't in the offer.`);

  for (const [key, value] of Object.entries(design.fixed)) set(key, value);
  const { font, colors, selects, size, checks } = design;
  if (font) set(font.field, picked(font.ids, choice.font, 'font'));
  colors.forEach(({ field, opts }, i) =>
    set(field, picked(offer.palette, picked(opts, choice.colors[i], 'color'), 'color').hex),
  );
  selects.forEach(({ field, values }, i) => set(field, picked(values, choice.selects[i], 'option')));
  if (size) set(size.field, picked(size.values, choice.size, 'size'));
  const typed = design.texts.map((box, i) => {
    const checked = checkText(choice.texts[i], box);
    return checked.ok ? checked.text : refuse("The text isn't allowed.");
  });
  for (const [key, words] of Object.entries(wordsOn(source, design, typed))) {
    const field = set(key, words);
    const why = wontFit(words, field);
    if (why) refuse(`"${field.label}": ${why}`);
  }
  checks.forEach(({ field }, i) => set(field, choice.checks[i] === true));
  return params;
}
