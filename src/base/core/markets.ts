/** What each marketplace allows in a listing. */
export interface MarketplaceRule {
  readonly id: 'etsy' | 'tiktok';
  readonly name: string;
  readonly titleMax: number;
  readonly titleMin: number;
  /** The title length that the marketplace recommends. */
  readonly titleTip?: readonly [number, number];
  /** 0: the marketplace has no tags. */
  readonly tags: number;
  readonly tagMax: number;
  readonly descMin: number;
  readonly descMax: number;
  /** Sellers can look up search numbers for a phrase and copy them. */
  readonly insights: boolean;
  /** When these limits were last compared with the pages in `src`. */
  readonly checked: string;
  readonly src: readonly string[];
}

export const RULES: Readonly<Record<'etsy' | 'tiktok', MarketplaceRule>> = Object.freeze({
  etsy: Object.freeze({
    id: 'etsy',
    name: 'Etsy',
    titleMax: 140,
    titleMin: 1,
    tags: 13,
    tagMax: 20,
    descMin: 0,
    descMax: 5000,
    insights: true,
    checked: '22 Oct 2026',
    src: Object.freeze(['https://help.etsy.com (tags)', 'https://help.etsy.com (titles)']),
  }),
  tiktok: Object.freeze({
    id: 'tiktok',
    name: 'TikTok Shop',
    titleMax: 255,
    titleMin: 25,
    titleTip: Object.freeze([40, 150] as const),
    tags: 0,
    tagMax: 0,
    descMin: 81,
    descMax: 5000,
    insights: false,
    checked: '22 Oct 2026',
    src: Object.freeze([
      'https://seller-us.tiktok.com (listing quality)',
      'https://seller-us.tiktok.com (product titles)',
    ]),
  }),
});

/** Returns Etsy's rules if the marketplace is unknown. */
export function rule(place: unknown = 'etsy'): MarketplaceRule {
  return place === 'tiktok' ? RULES.tiktok : RULES.etsy;
}
