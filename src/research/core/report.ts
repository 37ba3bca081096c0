import type { JobExtra } from '../../office/core/job.js';
import type { BusinessProfile, BusinessType, Schedule } from '../../office/core/state.js';

import { cutTo } from './clean.js';
import { productsIn } from './wants.js';

interface Topic {
  key: string;
  label: string;
  /** Looked up every week. */
  questions: string[];
  /** Only these businesses are offered it. */
  types?: BusinessType[];
}

/** What the weekly report can be about, in the order of the list. */
export const TOPICS: Topic[] = [
  {
    key: 'trending',
    label: 'Trending 3D prints to sell',
    types: ['printing3d'],
    questions: [
      'Which 3D printed products that would go with {products} are selling well on Etsy and other marketplaces right now, and at what price?',
      'What new viral or popular 3D prints are people talking about this month that a small shop may design itself?',
    ],
  },
  {
    key: 'prices',
    label: 'Competitor prices for my products',
    types: ['printing3d', 'ecommerce'],
    questions: [
      'What do sellers currently charge on Etsy, Amazon and other marketplaces for each of these: {products}? A low, typical and high price for each.',
      'Have prices, fees or material costs changed lately for sellers of {products}?',
    ],
  },
  {
    key: 'materials',
    label: 'New materials and printers',
    types: ['printing3d'],
    questions: [
      'What new 3D printing filaments, resins and materials came out recently and what are they good for?',
      'Which new 3D printers or printer updates were announced recently, with prices?',
    ],
  },
  {
    key: 'trade',
    label: 'News and prices in my trade',
    types: ['contractor', 'realestate', 'agency'],
    questions: [
      'What is new this month for businesses like mine: demand, costs, rules and tools?',
      'What do businesses like mine currently charge, and have prices changed recently?',
    ],
  },
  { key: 'custom', label: 'Something else', questions: [] },
];

export function topicsFor(type: BusinessType): Topic[] {
  return TOPICS.filter(({ types }) => types?.includes(type) ?? true);
}

export type WeeklyReport = Schedule & { research: NonNullable<Schedule['research']> };

/** The same on every synced computer: two of them must not each bring a report. */
export const REPORT_UID = 'weekly-report';

export function isReport(schedule: Schedule): schedule is WeeklyReport {
  return schedule.research?.kind === 'weekly';
}

/** The first topic also stands for one that only another version knows. */
function topicOf({ topic }: Pick<WeeklyReport['research'], 'topic'>): Topic {
  return TOPICS.find(({ key }) => key === topic) ?? TOPICS[0]!;
}

export function reportLabel(about: WeeklyReport['research']): string {
  return about.topic === 'custom' ? (about.custom ?? '').trim().slice(0, 120) : topicOf(about).label;
}

export function reportTask(about: WeeklyReport['research']): string {
  return `Weekly research report: ${reportLabel(about)}`;
}

/** What is looked up for it, for a seller of these products. */
export function reportQuestions(
  about: Pick<WeeklyReport['research'], 'topic' | 'custom'>,
  own: string,
): string[] {
  const products = cutTo(own, 130) || 'products like mine';
  const seller = own && `, for a seller of ${cutTo(own, 70)}`;
  return about.topic === 'custom'
    ? [
        `${cutTo((about.custom ?? '').trim(), 160)}${seller}: what is new in the last weeks, with dates, numbers and prices?`,
      ]
    : topicOf(about).questions.map((question) => question.replace('{products}', () => products));
}

/** What a run of the report adds to its task; nothing for any other schedule. */
export function reportExtra(
  schedule: Schedule,
  biz?: BusinessProfile,
  best: readonly string[] = [],
): JobExtra | undefined {
  if (!isReport(schedule)) return undefined;
  const { research } = schedule;
  const own = best.slice(0, 4).join(', ') || productsIn(biz?.services);
  return {
    research: true,
    report: true,
    rsQuestions: reportQuestions(research, own),
    prompt: `${reportTask(research)}. Write a short report: what's new this week, the top findings with numbers and prices, and 3 practical ideas for my business. Set prices you found beside mine.`,
  };
}
