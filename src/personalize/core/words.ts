import type { DesignDraft, SavedDesign } from './offer.js';
import { LONGEST_WORDS } from './offer_link.js';
import type { PreviewOf } from './order_row.js';
import { assetOf, fieldShown, isTextField, type OfferSource } from './source.js';
import { cleanStr } from './text.js';

/**
 * The texts on a piece by the key of their setting: the buyer's first, then the seller's. Texts that neither of them
 * wrote are empty, because a design's default texts are only samples.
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

/** The seller's texts on a piece in one line, for the preview: "MOM · 2024". */
export function sellersWords(source: OfferSource, design: Parameters<typeof wordsOn>[1]): string {
  const words = Object.values(wordsOn(source, design, [])).filter(Boolean);
  return cleanStr(words.join(' · '), LONGEST_WORDS);
}

/**
 * Tells the seller which texts of a design are still empty, e.g. "No text: First line, Last line". The design's
 * picture shows samples there. Returns an empty string if no text is missing.
 */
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

/**
 * Merges the buyer's and the seller's texts into at most two, because a preview has room for one large and one small
 * line.
 */
export function pictured(typed: readonly string[], sellers = ''): string[] {
  if (!sellers) return [...typed];
  const [first, ...others] = [...typed.filter(Boolean), sellers];
  return others.length > 0 ? [first, others.join(' · ')] : [first];
}

/** What the preview shows on a piece: its texts, or if it has none, the design's picture or name. */
export function shownOn(
  design: Pick<SavedDesign, 'kind' | 'ref' | 'name' | 'ptext'>,
  typed: readonly string[],
): Pick<PreviewOf, 'texts' | 'own'> {
  const texts = pictured(typed, design.ptext);
  return { texts, ...(texts.length === 0 && { own: { name: design.name, picture: assetOf(design) } }) };
}
