import { wontFit } from '../../base/core/lettering.js';
import { PlainError } from '../../base/core/plain_error.js';
import type { FieldValue } from '../../studio/core/channels.js';
import { anySize } from '../../studio/core/values.js';
import { checkText, type BuyerChoice } from '../core/buyer_code.js';
import type { SavedDesign, SavedOffer } from '../core/offer.js';
import type { OfferSource, Setting } from '../core/source.js';
import { wordsOn } from '../core/words.js';
import { fixedValue, refuse } from './offers.js';

/**
 * Begins the settings of a piece with those that the seller has fixed. `set` adds a buyer's choice. Both throw errors
 * whose messages can be shown to the seller.
 */
function startParams({ name, source: made, fixed }: SavedDesign, sources: readonly OfferSource[]) {
  const source =
    sources.find(({ key }) => key === made) ??
    refuse(`"${name}" isn't available in this version of Pelmora.`);
  const params: Record<string, FieldValue> = {};
  function set(key: string, value: unknown): Setting {
    const changed = `"${name}" changed in this version of Pelmora`;
    const field =
      source.fields.find((one) => one.key === key) ?? refuse(`${changed}. Make a new offer for it.`);
    try {
      params[key] = fixedValue(anySize(field), value);
    } catch {
      refuse(`${changed}: "${field.label}" has lost a choice. Make a new offer for it.`);
    }
    return field;
  }
  for (const { key } of source.fields) if (Object.hasOwn(fixed, key)) set(key, fixed[key]);
  return { source, params, set };
}

/**
 * Returns a message for each design that can't be made anymore, because this version of Pelmora lacks the design,
 * one of its settings or an option.
 */
export function lostOf({ designs }: SavedOffer, sources: readonly OfferSource[]): string[] {
  return designs.flatMap((design) => {
    const { font, colors, selects, size, texts, checks } = design;
    try {
      const { set } = startParams(design, sources);
      for (const id of font ? font.ids : []) set(font!.field, id);
      for (const { field, values } of selects) for (const value of values) set(field, value);
      if (size) set(size.field, size.values[0]);
      for (const { field } of colors) set(field, '#000000');
      for (const { field } of [...texts, ...checks]) set(field, '');
      return [];
    } catch (error) {
      if (error instanceof PlainError) return [error.message];
      throw error;
    }
  });
}

/**
 * The settings for making the piece that a buyer has chosen. Throws an error whose message can be shown to the
 * seller.
 */
export function paramsFor(
  offer: SavedOffer,
  choice: BuyerChoice,
  sources: readonly OfferSource[],
): Record<string, FieldValue> {
  const design = offer.designs[choice.d] ?? refuse("That design isn't in the offer.");
  const { source, params, set } = startParams(design, sources);
  const picked = <T>(values: readonly T[], place: number, what: string): T =>
    values[place] ?? refuse(`That ${what} isn't in the offer.`);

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
