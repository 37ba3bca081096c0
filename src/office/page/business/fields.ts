import type { BusinessProfile } from '../../core/state.js';

export interface AboutField {
  name: Exclude<keyof BusinessProfile, 'type' | 'name' | 'site'>;
  label: string;
  /** Lines of a text area; one-line fields have none. */
  lines?: number;
  most: number;
  example: string;
}

/** The business as its agents read it before every task. The examples are of a home renovation business. */
export const ABOUT_FIELDS: readonly AboutField[] = [
  {
    name: 'about',
    label: 'What you do, where, and for whom',
    lines: 3,
    most: 3000,
    example:
      'Kitchen and bathroom remodels for homeowners in and around Springfield. Family-run since 2009, licensed and insured.',
  },
  {
    name: 'services',
    label: 'Services or products, with prices or price ranges',
    lines: 4,
    most: 3000,
    example:
      'Bathroom remodel: $12,000–$25,000\nKitchen remodel: $25,000–$60,000\nTile work: $18–$30 per sq ft\nFree estimates',
  },
  {
    name: 'area',
    label: 'Where you work or ship',
    most: 300,
    example: 'Springfield and 25 miles around',
  },
  { name: 'hours', label: 'Hours', most: 300, example: 'Mon–Fri 8–5, Saturday by appointment' },
  {
    name: 'contact',
    label: 'How customers book or reach you',
    most: 500,
    example: 'Call or text (555) 010-0142, or book at brightline.example/estimate',
  },
  {
    name: 'tone',
    label: 'How your messages should sound',
    most: 200,
    example: 'Friendly and plain, no jargon, short sentences',
  },
  {
    name: 'faq',
    label: 'Common questions and your answers',
    lines: 4,
    most: 3000,
    example: 'How long does a bathroom take? About 3 weeks.\nDo you pull the permits? Yes, it is included.',
  },
  {
    name: 'facts',
    label: 'Price list, policies and key facts',
    lines: 5,
    most: 12_000,
    example:
      'Deposit: 20% to book, balance when done.\nWarranty: 2 years on labor.\nWe clean up every day before we leave.',
  },
  {
    name: 'avoid',
    label: 'Never say or promise',
    lines: 2,
    most: 1500,
    example: 'Exact finish dates, discounts, or prices before we have seen the job',
  },
];

export function filledIn(biz: BusinessProfile): number {
  return ABOUT_FIELDS.filter(({ name }) => String(biz[name] ?? '').trim()).length;
}
