import type { DesignDraft, SavedDesign } from './offer.js';
import { LONGEST_WORDS } from './offer_link.js';
import type { PreviewOf } from './order_row.js';
import { assetOf, fieldShown, isTextField, type OfferSource } from './source.js';
import { cleanStr } from './text.js';

/**
 * What stands on a piece, by setting: the buyers' texts first, then the seller's. Whatever neither of them wrote is
 * empty: a design's own texts are samples.
 */
export function wordsOn(
  source: OfferSource,
  { fixed, texts, selects }: Pick<DesignDraft, 'fixed' | 'texts' | 'selects'>,
  typed: readonly string[],
): Record<string, string> {
  const asked = texts.map(({ field }) => field);
  const lists = selects.map(({ field }) => field);
  const others = source.fields.filter((field) => isTextField(field) && !asked.includes(field.key));
  return Object.fromEntries([
    ...asked.map((key, i) => [key, typed[i] ?? '']),
    ...others.map((field) => [
      field.key,
      fieldShown(source, field, fixed, lists) ? String(fixed[field.key] ?? '') : '',
    ]),
  ]);
}

/** The seller's part of them, for pictures. */
export function sellersWords(source: OfferSource, design: Parameters<typeof wordsOn>[1]): string {
  const words = Object.values(wordsOn(source, design, [])).filter(Boolean);
  return cleanStr(words.join(' · '), LONGEST_WORDS);
}

/** "No text: First line, Last line", for a seller who knows the design from its picture; '' where nobody left one out. */
export function unwritten(source: OfferSource, design: Parameters<typeof wordsOn>[1]): string {
  const { fixed, texts, selects } = design;
  const lists = selects.map(({ field }) => field);
  const words = wordsOn(
    source,
    design,
    texts.map(({ label }) => label),
  );
  const empty = source.fields.filter(
    (field) => isTextField(field) && !words[field.key] && fieldShown(source, field, fixed, lists),
  );
  return empty.length > 0 ? `No text: ${empty.map(({ label }) => label).join(', ')}` : '';
}

/** A picture has room for two texts, the first one large. */
export function pictured(typed: readonly string[], sellers = ''): string[] {
  if (!sellers) return [...typed];
  const [first, ...others] = [...typed.filter(Boolean), sellers];
  return others.length > 0 ? [first, others.join(' · ')] : [first];
}

/** The same with what stands for a piece that has no text: its picture, or its name. */
export function shownOn(
  design: Pick<SavedDesign, 'kind' | 'ref' | 'name' | 'ptext'>,
  typed: readonly string[],
): Pick<PreviewOf, 'texts' | 'own'> {
  const texts = pictured(typed, design.ptext);
  return { texts, ...(texts.length === 0 && { own: { name: design.name, picture: assetOf(design) } }) };
}
