import { calls } from '../../base/page/bridge.js';
import type { ManagerCalls } from '../../bizmgr/core/channels.js';
import type { OfficeApi } from '../../office/core/context.js';
import { addSpend } from '../../office/core/spend.js';
import type { LookupFailure, ResearchCalls, ResearchChange, ResearchStatus } from '../core/channels.js';
import { LOOKUP_USD } from '../core/price.js';
import { isReport } from '../core/report.js';

export const back = calls<ResearchCalls>('research');

/** The answer of a call, also when the back end could not be reached. */
export function reach<T>(call: Promise<T>): Promise<T | LookupFailure> {
  return call.catch(() => ({
    ok: false,
    reason: 'failed',
    error: "I couldn't look this up right now.",
    cost: 0,
  }));
}

interface Spent {
  cost?: number;
  lookups?: number;
}

/** Live Research as the back end last told it, for everything on this page. */
export class Live {
  /** My shop's best sellers: the weekly report is about them. */
  best: string[] = [];
  status: ResearchStatus = {
    ok: true,
    on: false,
    useGemini: false,
    perTask: 2,
    perDay: 20,
    usedToday: 0,
    key: false,
    gemini: false,
    via: null,
    hinted: false,
  };

  constructor(readonly office: OfficeApi) {}

  get available(): boolean {
    return this.status.via !== null;
  }

  async refresh(): Promise<ResearchStatus> {
    if (this.office.S.schedules.some(isReport)) void this.findBest();
    this.take(await reach(back.status()));
    return this.status;
  }

  /** It goes through the whole shop book, so only the report asks for it. */
  async findBest(): Promise<void> {
    const answer = await calls<ManagerCalls>('bizmgr')
      .best()
      .catch(() => null);
    if (answer) this.best = answer.ok ? answer.best : [];
  }

  /** Empty, or the sentence that says why nothing was changed. */
  async change(change: ResearchChange): Promise<string> {
    const answer = await reach(back.config(change));
    this.take(answer);
    return answer.ok ? '' : (answer.error ?? '');
  }

  private take(answer: ResearchStatus | LookupFailure): void {
    if (!answer.ok) return;
    const { via } = this.status;
    this.status = answer;
    // The weekly report's card says whether it can look anything up.
    if (answer.via !== via) this.office.changed('schedules');
  }

  /** What a search for models tells about the office. */
  spending(agentId: string | undefined): { left: number; model: string } {
    const { office } = this;
    return {
      left: agentId ? office.budgetLeft(agentId) : 0,
      model: office.S.settings.model.gemini ?? '',
    };
  }

  /** Waits for what a call looks up. What it may cost is noted before, and what it did cost is counted after. */
  async pays<T extends Spent>(
    call: () => Promise<T>,
    agentId?: string,
    jobId?: string,
  ): Promise<T | LookupFailure> {
    const billed = this.office.mayBill(agentId ?? '', this.status.perTask * LOOKUP_USD, jobId);
    const answer = await reach(call());
    this.count(answer, agentId);
    billed();
    return answer;
  }

  /** Also when they were stopped or failed. */
  private count({ cost = 0, lookups = 0 }: Spent, agentId?: string): void {
    if (!(cost > 0) && !lookups) return;
    const { office } = this;
    office.rollMonth();
    addSpend(office.S, { cost, agent: agentId, counter: 'rs', calls: lookups });
    office.save();
    office.changed('meter');
  }
}
