import type { BusinessProfile } from '../../core/state.js';

export interface AboutField {
  name: Exclude<keyof BusinessProfile, 'type' | 'name' | 'site'>;
  label: string;
  /** Height of a text area. Fields without it have one line. */
  lines?: number;
  most: number;
}

/** The fields of "About your business". Agents read them before every task. */
export const ABOUT_FIELDS: readonly AboutField[] = [
  {
    name: 'about',
    label: 'What you do, where, and for whom',
    lines: 3,
    most: 3000,
  },
  {
    name: 'services',
    label: 'Services or products, with prices or price ranges',
    lines: 4,
    most: 3000,
  },
  {
    name: 'area',
    label: 'Where you work or ship',
    most: 300,
  },
  { name: 'hours', label: 'Hours', most: 300 },
  {
    name: 'contact',
    label: 'How customers book or reach you',
    most: 500,
  },
  {
    name: 'tone',
    label: 'How your messages should sound',
    most: 200,
  },
  {
    name: 'faq',
    label: 'Common questions and your answers',
    lines: 4,
    most: 3000,
  },
  {
    name: 'facts',
    label: 'Price list, policies and key facts',
    lines: 5,
    most: 12_000,
  },
  {
    name: 'avoid',
    label: 'Never say or promise',
    lines: 2,
    most: 1500,
  },
];

export function filledIn(biz: BusinessProfile): number {
  return ABOUT_FIELDS.filter(({ name }) => String(biz[name] ?? '').trim()).length;
}
