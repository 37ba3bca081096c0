/** What each marketplace charges, unless the seller has typed other numbers. */
export const FEE_DEFAULTS = {
  etsy: {
    listing: 0.2,
    transaction: 6.5,
    processingPct: 3,
    processingFixed: 0.25,
    offsitePct: 15,
    offsiteBigPct: 12,
    offsiteCap: 100,
    conversionPct: 2.5,
    bigShop: false,
    convert: false,
    checked: '2026-10-22',
    note: "Based on Etsy's published fees (checked Oct 22, 2026). See https://www.etsy.com/legal/fees for today's numbers.",
  },
  tiktok: {
    referralPct: 8,
    fixed: 0,
    checked: '2026-10-22',
    note: 'TikTok Shop US was reported to raise its referral fee from 6% to 8% on Aug 4, 2026. Confirm your rate in Seller Center (it can differ by category).',
  },
  other: {
    pct: 0,
    fixed: 0,
    checked: '',
    note: 'For sales outside Etsy and TikTok Shop: your card reader or website fee, if any.',
  },
};

export type FeeTables = typeof FEE_DEFAULTS;

for (const table of Object.values(FEE_DEFAULTS)) Object.freeze(table);
Object.freeze(FEE_DEFAULTS);
