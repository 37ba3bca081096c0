import type { JobExtra } from '../../office/core/job.js';
import type { BusinessProfile, BusinessType, Schedule } from '../../office/core/state.js';

import { cutTo } from './clean.js';
import { productsIn } from './wants.js';

interface Topic {
  key: string;
  label: string;
  /** Looked up every week. */
  questions: string[];
  /** If set, only these types of business can choose the topic. */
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

/**
 * The id of the weekly report's schedule. It is the same on all synced computers, so that only one of them writes the
 * report.
 */
export const REPORT_UID = 'weekly-report';

export function isReport(schedule: Schedule): schedule is WeeklyReport {
  return schedule.research?.kind === 'weekly';
}

/** Returns the first topic if the saved one is unknown: it may come from another version of Pelmora. */
function topicOf({ topic }: Pick<WeeklyReport['research'], 'topic'>): Topic {
  return TOPICS.find(({ key }) => key === topic) ?? TOPICS[0]!;
}

export function reportLabel(about: WeeklyReport['research']): string {
  return about.topic === 'custom' ? (about.custom ?? '').trim().slice(0, 120) : topicOf(about).label;
}

export function reportTask(about: WeeklyReport['research']): string {
  return `Weekly research report: ${reportLabel(about)}`;
}

/** Returns what is looked up for the report. `ownProducts` are those that the owner sells. */
export function reportQuestions(
  about: Pick<WeeklyReport['research'], 'topic' | 'custom'>,
  ownProducts: string,
): string[] {
  const products = cutTo(ownProducts, 130) || 'products like mine';
  const seller = ownProducts && `, for a seller of ${cutTo(ownProducts, 70)}`;
  return about.topic === 'custom'
    ? [
        `${cutTo((about.custom ?? '').trim(), 160)}${seller}: what is new in the last weeks, with dates, numbers and prices?`,
      ]
    : topicOf(about).questions.map((question) => question.replace('{products}', () => products));
}

/** Returns what the weekly report adds to its task, or undefined for any other schedule. */
export function reportExtra(
  schedule: Schedule,
  biz?: BusinessProfile,
  best: readonly string[] = [],
): JobExtra | undefined {
  if (!isReport(schedule)) return undefined;
  const { research } = schedule;
  const ownProducts = best.slice(0, 4).join(', ') || productsIn(biz?.services);
  return {
    research: true,
    report: true,
    rsQuestions: reportQuestions(research, ownProducts),
    prompt: `${reportTask(research)}. Write a short report: what's new this week, the top findings with numbers and prices, and 3 practical ideas for my business. Set prices you found beside mine.`,
  };
}
