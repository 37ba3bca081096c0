import { fields, list, text } from '../../base/core/read.js';
import type { ResearchSource } from '../../office/core/job.js';
import type { InboxItem } from '../../office/core/state.js';
import type { PlanJob } from './plan.js';
import type { StockLine } from './shop_data.js';

/**
 * A suggested job in a saved plan. `state` is never "running": only the office knows its running and queued jobs, and
 * these end when the page closes.
 */
export interface PlannedJob extends PlanJob {
  state: 'todo' | 'sent' | 'done' | 'error';
  error?: string;
  /** The name of the agent who got it. */
  to?: string;
  /** The print file that was made for an order. */
  file?: { stl: string };
  /** Whether the order was moved to the next column of My shop's board. */
  moved?: boolean;
}

/** The `biz` field of an Inbox item with a plan. */
export interface BizPlan {
  type: 'plan';
  /** The plan answers a question by the owner, so it doesn't show orders, stock and trends. */
  isAnswer?: true;
  summary: string;
  jobs: PlannedJob[];
  /** Whether My shop has any data. If not, the plan explains how to add orders. */
  money: boolean;
  orders: { n: number; ready: number };
  low: StockLine[];
  trend: { text: string; sources: ResearchSource[] } | null;
  /** Live Research wasn't available. */
  rsOff: boolean;
  /** What was changed in the AI's plan, and what else the owner should know. */
  notes: string[];
}

export function planOf(item: Pick<InboxItem, 'biz'> | undefined): BizPlan | null {
  return item?.biz?.type === 'plan' ? (item.biz as unknown as BizPlan) : null;
}

export function jobIn(
  item: Pick<InboxItem, 'biz'> | undefined,
  id: string | undefined,
): PlannedJob | undefined {
  return list(planOf(item)?.jobs).find((job) => text(fields(job).id) === id) as PlannedJob | undefined;
}

export const leftText = ({ left, unit }: StockLine): string =>
  left === null ? '' : `${left}${unit && unit !== 'pcs' ? ` ${unit}` : ''} left`;

/** The plan as plain text, for copying, for searches and for the phone. */
export function planText(task: string, plan: BizPlan): string {
  const { orders, low, jobs, isAnswer } = plan;
  const ready = orders.ready ? ` (${orders.ready} with a personalization code ready to make)` : '';
  const shop = [
    '',
    plan.money
      ? `New orders: ${orders.n}${ready}`
      : 'New orders: add your orders in Tools › My shop to see them here.',
    ...(low.length
      ? [`Low stock: ${low.map((line) => `${line.name} (${leftText(line) || '? left'})`).join(', ')}`]
      : []),
    ...(plan.trend ? ['', "What's trending (from the web):", plan.trend.text] : []),
  ];
  return [
    task,
    '',
    plan.summary,
    ...(isAnswer ? [] : shop),
    ...(isAnswer && !jobs.length ? [] : ['', isAnswer ? 'What I can do:' : "Today's jobs:"]),
    ...jobs.map(({ title, why }, i) => `${i + 1}. ${title}${why ? ` - ${why}` : ''}`),
    ...(isAnswer || jobs.length ? [] : ['- Nothing urgent today.']),
  ].join('\n');
}
