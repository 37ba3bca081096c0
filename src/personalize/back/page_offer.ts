import type { SavedDesign, SavedOffer } from '../core/offer.js';
import { checkOffer, linkFor, type PageDesign, type PageOffer } from '../core/offer_link.js';
import { LIM } from '../core/tables.js';

/**
 * Converts a saved offer to what its link contains. Fixed colors become choices with a single option, so that the
 * buyer's preview shows them.
 */
export function pageOffer(offer: SavedOffer): PageOffer {
  const palette = offer.palette.map(({ hex, name }) => ({ hex, name }));
  const placeOf = (hex: string): number => {
    const place = palette.findIndex((color) => color.hex === hex);
    if (place >= 0 || palette.length >= LIM.palette) return place;
    return palette.push({ hex, name: '' }) - 1;
  };
  const design = (saved: SavedDesign): PageDesign => {
    const { shape, name, font, pfont, colors, pcolors, selects, size, texts, checks } = saved;
    const fixed = pcolors
      .slice(0, LIM.colors - colors.length)
      .map(({ role, hex }) => ({
        label: role === 'text' ? 'Text color' : 'Color',
        role,
        opts: [placeOf(hex)],
      }))
      .filter(({ opts }) => opts[0] >= 0);
    return {
      shape,
      name,
      fonts: font?.ids ?? (pfont ? [pfont] : []),
      colors: [...colors.map(({ label, role, opts }) => ({ label, role, opts })), ...fixed],
      selects: selects.map(({ label, labels }) => ({ label, opts: labels })),
      sizes: size?.labels ?? [],
      texts: texts.map(({ label, max, req }) => ({ label, max, req })),
      checks: checks.map(({ label }) => label),
    };
  };
  return checkOffer({ v: 1, id: offer.id, title: offer.title, palette, designs: offer.designs.map(design) });
}

export function linkOf(offer: SavedOffer, site: string): string {
  return linkFor(
    pageOffer(offer),
    `${site}/p`,
    offer.designs.map(({ ptext = '' }) => ptext),
  );
}
