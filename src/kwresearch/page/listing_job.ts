import { calls } from '../../base/page/bridge.js';
import type { Failure } from '../../base/core/result.js';
import type { OfficeApi } from '../../office/core/context.js';
import { askAgent, neighbours } from '../../office/page/api.js';
import { askedFor } from '../../research/core/asked.js';
import type { LookupFailure, ResearchCalls } from '../../research/core/channels.js';
import { foundBefore, remember, type Market, type Sold } from './found_markets.js';
import { listingPrompt, parseListing, type Listing, type RankedPhrase } from '../core/kwrules.js';

type Office = Pick<
  OfficeApi,
  'S' | 'budgetLeft' | 'provOf' | 'systemPrompt' | 'countSpend' | 'mayBill' | 'overBudget'
>;

/**
 * Looks up what sellers charge for a product and what buyers want. An earlier result is used at no cost, unless
 * `again` is set. Without `mayLook`, nothing new is looked up. `cost` is also set after a failure.
 */
export async function checkMarket(
  office: Office,
  agent: string,
  what: Sold & { jobId: string },
  again = false,
  mayLook = true,
): Promise<(Market & { ok: true; cost: number }) | LookupFailure> {
  const known = again ? undefined : foundBefore(what);
  if (known) return { ok: true, cost: 0, ...known };
  const { research } = neighbours;
  if (!mayLook || !research?.available()) return { ok: false, reason: 'off', cost: 0 };
  const asked = {
    jobId: what.jobId,
    product: what.product,
    place: what.place,
    ...askedFor(office, agent),
  };
  const found = await research.pays(() => calls<ResearchCalls>('research').market(asked), agent, what.jobId);
  return found.ok ? { ok: true, cost: found.cost, ...remember(what, found) } : found;
}

export interface Written {
  listing: Listing;
  /** What was changed to fit the marketplace. */
  fixes: string[];
  inTok: number;
  outTok: number;
  cost: number;
}

/** Has an agent write the listing. `notes` come from `checkMarket`. Without them the listing has no price. */
export async function writeListing(
  office: Office,
  agent: string,
  what: {
    jobId: string;
    product: string;
    place: string;
    ranked: readonly RankedPhrase[];
    notes: string;
    facts?: string;
  },
): Promise<(Written & { ok: true }) | (Failure & { cost: number })> {
  const { jobId, place, ranked, notes } = what;
  const checked = notes !== '';
  const prompt = listingPrompt({ ...what, checked });
  const rules = prompt.system + (checked ? (neighbours.research?.RS_SYS ?? '') : '');
  const answer = await askAgent(office, agent, { jobId, rules, task: prompt.task });
  if (!answer.ok) return answer;
  const read = parseListing(answer.text, { place, ranked, notes });
  const { inTok, outTok, cost } = answer;
  if (!read.ok) return { ...read, cost };
  return { ok: true, listing: read.listing, fixes: read.fixes, inTok, outTok, cost };
}
